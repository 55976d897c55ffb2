/** Where what belongs to a chip opens. */
export const BELOW_CHIP = { align: 'end', sideOffset: 8, collisionPadding: 12 } as const
