import {
  cloneVNode,
  Comment,
  type Component,
  createCommentVNode,
  defineComponent,
  Fragment,
  type FunctionalComponent,
  h,
  mergeProps,
  nextTick,
  type PublicProps,
  shallowRef,
  toHandlerKey,
  type VNode,
} from 'vue'

type Attributes = Record<string, unknown>

/** What a page may tell it, of what the kit's component knows. */
export type LightTrigger<Props, Slots = object> = new () => {
  $props: Props & PublicProps
  $slots: Slots & { default: () => VNode[] }
}

/**
 * For what the kit opens at an element, such as a tooltip. Until somebody reaches for the element it stands alone, with
 * the attributes of a closed one. Then the kit's component is made in front of it, with a comment for its trigger: it
 * takes the next element for it then, and what it gives the comment is handed on.
 */
export function lightTrigger(kit: Component, closedAttributes: (props: Attributes) => Attributes): Component {
  const kitProps = Object.keys(('props' in kit && kit.props) || {})

  return defineComponent({
    inheritAttrs: false,
    // By name alone: a Boolean that isn't given must not arrive as `false`. The class is the element's.
    props: [...kitProps.filter((name) => name !== 'class'), 'onUpdate:open'],
    setup(props: Attributes, { attrs, slots }) {
      const wasReached = shallowRef(false)
      /** Once made, it stays: it may still be closing. */
      let isMade = false
      const given = shallowRef<Attributes>({
        ...closedAttributes(props),
        onPointerenter: reach,
        onFocus: reach,
        onClick: reach,
        onKeydown: reach,
      })

      async function reach(event: Event): Promise<void> {
        if (wasReached.value) return
        wasReached.value = true
        await nextTick()
        // The kit's component was too late for this one.
        for (const handle of [given.value[toHandlerKey(event.type)]].flat()) {
          if (typeof handle === 'function') handle(event)
        }
      }

      const Stand: FunctionalComponent = (_props, { attrs: fromKit }) => {
        if (!isSame(fromKit, given.value)) given.value = { ...fromKit }
        return createCommentVNode()
      }
      Stand.inheritAttrs = false

      return (): VNode[] => {
        const children = slots['default']?.() ?? []
        const element = elementIn(children)
        if (!element) return children
        const trigger = cloneVNode(
          { ...element, props: {} },
          mergeProps(attrs, given.value, element.props ?? {}),
        )
        isMade ||= wasReached.value || props['open'] === true || props['open'] === ''
        return isMade ? [h(kit, definedOf(props), { ...slots, default: () => h(Stand) }), trigger] : [trigger]
      }
    },
  })
}

/** It may come through the slots of several components. */
function elementIn(children: readonly VNode[]): VNode | undefined {
  for (const child of children) {
    if (child.type === Comment) continue
    const element = child.type === Fragment ? elementIn(child.children as VNode[]) : child
    if (element) return element
  }
  return undefined
}

function definedOf(props: Attributes): Attributes {
  return Object.fromEntries(Object.entries(props).filter(([, value]) => value !== undefined))
}

function isSame(one: Attributes, other: Attributes): boolean {
  const names = Object.keys(one)
  return names.length === Object.keys(other).length && names.every((name) => one[name] === other[name])
}
