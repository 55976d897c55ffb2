import { computed } from 'vue'
import { menuLayer } from '#interface/mentions/menu-layer.ts'

const FLAT_TRIGGER = { base: 'w-full pe-2', trailing: 'hidden' }

/** How the menus of a prompt bar look: they open above it. */
export function promptSelectMenu(isRaised: () => boolean) {
  return {
    selectMenuPopover: { side: 'top', sideOffset: 16, collisionPadding: 12, avoidCollisions: false } as const,
    selectMenuUi: computed(() => ({ ...FLAT_TRIGGER, content: menuLayer(isRaised()) })),
  }
}
