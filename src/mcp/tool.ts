import type { z } from 'zod'
import type { Block } from './blocks.ts'

export interface StudioTool<Input extends z.ZodObject = z.ZodObject> {
  /** The studio's refusals name tools, and its usage statistics count them: keep a name once it is out. */
  name: string
  title: string
  /** What it makes, what that costs, how long it takes and what comes next. */
  description: string
  /** `spends` covers everything that is billed, whatever else it does. */
  effect: 'reads' | 'changes' | 'spends' | 'deletes'
  /**
   * Strict, also in the objects within: a member with a wrong name would be left out in silence, and something else be
   * done than was asked for.
   */
  input: Input
  /** Where the result shows when the work takes longer than an assistant waits. */
  resultIn?: string
  run: (input: z.infer<Input>) => Promise<Block[]>
}

/** Gives `run` the types of `input`. */
export function defineTool<Input extends z.ZodObject>(tool: StudioTool<Input>): StudioTool {
  return tool
}
