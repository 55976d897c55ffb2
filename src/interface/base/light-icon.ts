import { buildIcon, getIcon } from '@iconify/vue'
import { type FunctionalComponent, h, type VNode } from 'vue'

interface Drawing {
  attributes: object
  copyInto: (vnode: VNode) => void
}

/** Each is read once, and copied from then on. */
const drawings = new Map<string, Drawing>()

function drawingOf(name: string): Drawing {
  const known = drawings.get(name)
  if (known) return known
  const { attributes, body } = buildIcon(getIcon(name.replace(/^i-/, '')) ?? { body: '' })
  const sheet = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
  sheet.innerHTML = body
  const lines = document.createDocumentFragment()
  lines.append(...sheet.childNodes)
  const drawing: Drawing = { attributes, copyInto: ({ el }) => (el as Element).append(lines.cloneNode(true)) }
  drawings.set(name, drawing)
  return drawing
}

/** For pages with hundreds of them: the kit's icon, made at once instead of through three components. */
export const BaseLightIcon: FunctionalComponent<{ name: string }> = ({ name }) => {
  const { attributes, copyInto } = drawingOf(name)
  return h('svg', {
    ...attributes,
    key: name,
    class: 'iconify iconify--ph',
    'aria-hidden': true,
    onVnodeBeforeMount: copyInto,
  })
}
BaseLightIcon.props = ['name']
