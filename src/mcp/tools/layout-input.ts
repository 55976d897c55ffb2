/*
 * Checks a layout that an assistant has written before it goes to the studio. postLayout asks for
 * at least one layer with a type and lets other members through; unknownMembers then walks the
 * whole value and names those that MEMBERS doesn't list, so that a misspelling comes back as an
 * error.
 */
import { z } from 'zod'
import type { SocialTemplate } from '#shared/social/social-template.ts'

/**
 * Collects the member names at every depth into one union: { layers: { x: number }[] } gives
 * "layers" | "x". Arrays count by their entries, and -? keeps optional members from adding
 * undefined. Through it the compiler demands that MEMBERS lists exactly the names in
 * SocialTemplate.
 */
type MembersIn<Value> = Value extends readonly (infer Entry)[]
  ? MembersIn<Entry>
  : Value extends object
    ? { [Name in keyof Value & string]-?: Name | MembersIn<Value[Name]> }[keyof Value & string]
    : never

/** Of a layout and of all that lies in it. */
const MEMBERS: Record<MembersIn<SocialTemplate>, true> = {
  id: true,
  layoutGrid: true,
  columns: true,
  margin: true,
  name: true,
  vibe: true,
  background: true,
  backgroundGradient: true,
  grain: true,
  vignette: true,
  color: true,
  strength: true,
  layers: true,
  pool: true,
  pendingSlots: true,
  pendingError: true,
  brief: true,
  postType: true,
  modelId: true,
  format: true,
  type: true,
  hidden: true,
  frame: true,
  x: true,
  y: true,
  w: true,
  h: true,
  opacity: true,
  rotate: true,
  shadow: true,
  blur: true,
  blend: true,
  fade: true,
  angle: true,
  start: true,
  end: true,
  slot: true,
  fileName: true,
  focus: true,
  zoom: true,
  fit: true,
  clip: true,
  shape: true,
  radius: true,
  tint: true,
  variant: true,
  align: true,
  fill: true,
  gradient: true,
  stops: true,
  offset: true,
  center: true,
  filled: true,
  stroke: true,
  width: true,
  dash: true,
  pattern: true,
  scale: true,
  role: true,
  text: true,
  font: true,
  size: true,
  weight: true,
  tracking: true,
  leading: true,
  italic: true,
}

/** What briefs ask for beside the layout, or older layouts had. */
const ASIDE: readonly string[] = ['decisions', 'plan', 'reply', 'verdict', 'cutoutSlots', 'transform']

/** A layout that an assistant has written. The studio would leave out what it can't read, and store the rest. */
export const postLayout = z
  .looseObject({ layers: z.array(z.looseObject({ type: z.string() })).min(1) })
  .superRefine((layout, context) => {
    const unknown = unknownMembers(layout)
    if (unknown.length > 0)
      context.addIssue(`A layout has no ${unknown.join(', ')}: the brief names its members.`)
  })
  .describe('The whole layout: { name, vibe, background, layers, … }, as the brief describes it.')

/**
 * Gives the full path of each unknown member: a colour in the first layer is reported as
 * "layers.0.colour".
 */
function unknownMembers(value: unknown, path = ''): string[] {
  if (typeof value !== 'object' || value === null) return []
  return Object.entries(value).flatMap(([name, inner]) => {
    // Skipped at any depth, with all that lies inside.
    if (ASIDE.includes(name)) return []
    // Entries of an array are named by index, which MEMBERS can't list. Object.hasOwn keeps
    // inherited names such as "constructor" from passing. Only the name is checked, not whether it
    // belongs in this place.
    const isKnown = Array.isArray(value) || Object.hasOwn(MEMBERS, name)
    return isKnown ? unknownMembers(inner, `${path}${name}.`) : [path + name]
  })
}
