/** The system has no program to show a dialog with. Message boxes are then drawn in the window. */
export class NoSystemDialogs extends Error {}
