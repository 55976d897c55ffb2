import type { SocialLayer, SocialTemplate } from '#shared/social/social-template.ts'

/** Every edit makes a new layout and keeps the layers that it doesn't touch: only the others are drawn anew. */

export type LayerPatch = { [Type in SocialLayer['type']]: Partial<Extract<SocialLayer, { type: Type }>> }

/** A field that is undefined in the patch goes. */
export function patchLayer<Type extends SocialLayer['type']>(
  template: SocialTemplate,
  id: string,
  type: Type,
  patch: LayerPatch[Type],
): SocialTemplate {
  const layers = template.layers.map((layer) =>
    layer.id === id && layer.type === type ? merge<SocialLayer>(layer, patch) : layer,
  )
  return { ...template, layers }
}

export function patchTemplate(template: SocialTemplate, patch: Partial<SocialTemplate>): SocialTemplate {
  return merge(template, patch)
}

function merge<Value extends object>(value: Value, patch: object): Value {
  const entries = Object.entries({ ...value, ...patch }).filter(([, field]) => field !== undefined)
  return Object.fromEntries(entries) as Value
}

export function replaceLayer(template: SocialTemplate, changed: SocialLayer): SocialTemplate {
  return { ...template, layers: template.layers.map((layer) => (layer.id === changed.id ? changed : layer)) }
}

/**
 * Writes what a gesture has changed, and only that, into the layer as it is by now. The same layout comes back when
 * nothing has changed.
 */
export function commitLayer(
  template: SocialTemplate,
  before: SocialLayer,
  after: SocialLayer,
): SocialTemplate {
  const patch = changedFields(before, after)
  if (Object.keys(patch).length === 0) return template
  return patchLayer(template, before.id, before.type, patch)
}

function changedFields(before: object, after: object): object {
  const [old, changed] = [new Map(Object.entries(before)), new Map(Object.entries(after))]
  const names = new Set([...old.keys(), ...changed.keys()])
  return Object.fromEntries(
    [...names]
      .filter((name) => JSON.stringify(old.get(name)) !== JSON.stringify(changed.get(name)))
      .map((name) => [name, changed.get(name)]),
  )
}

/** One place up or down the stack; the same layout at its ends. */
export function moveLayerBy(template: SocialTemplate, id: string, places: number): SocialTemplate {
  const from = template.layers.findIndex((layer) => layer.id === id)
  const to = from + places
  const layer = template.layers[from]
  if (!layer || to < 0 || to >= template.layers.length) return template
  return { ...template, layers: template.layers.toSpliced(from, 1).toSpliced(to, 0, layer) }
}

/** `above` and `below` as people see the stack: above lies nearer to them. */
export function moveLayerNextTo(
  template: SocialTemplate,
  id: string,
  targetId: string,
  side: 'above' | 'below',
): SocialTemplate {
  const layer = template.layers.find((moved) => moved.id === id)
  if (!layer || id === targetId) return template
  const others = template.layers.filter((other) => other !== layer)
  const target = others.findIndex((other) => other.id === targetId)
  if (target === -1) return template
  return { ...template, layers: others.toSpliced(side === 'above' ? target + 1 : target, 0, layer) }
}
