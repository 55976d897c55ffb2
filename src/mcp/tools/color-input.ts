import { z } from 'zod'

/** Of three or six digits. The studio leaves out what is no colour, and would build a brand without it. */
export const hexColor = z
  .string()
  .regex(/^#?(?:[0-9a-fA-F]{3}|[0-9a-fA-F]{6})$/, {
    error: ({ input }) => `"${String(input)}" is no colour: write it as #RRGGBB.`,
  })
  .transform((hex) => hex.replace(/^#?(.)(.)(.)$/, '#$1$1$2$2$3$3'))
