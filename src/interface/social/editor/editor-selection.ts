/** What the settings beside the canvas are about. */
export type EditorSelection = { kind: 'layer'; id: string } | { kind: 'background' } | null
