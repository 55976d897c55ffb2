import { useToast } from '@nuxt/ui/composables'
import { useRouter } from 'vue-router'
import { isPopupOpen } from '#interface/base/front-layer.ts'
import { useBrandDiscoveryFocus } from '#interface/brands/use-brand-discovery-focus.ts'
import { optionalBridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import { handsPaused, isStillWriting, textWouldBeLost } from './typed-text.ts'

const NOTICE_ID = 'assistant-at-brand'

/**
 * Leads the window to the brand that an assistant works on, unless somebody is writing or drawing, would lose what they
 * have written, or has a question, a menu or a list open.
 */
export function followAssistant(): (() => void) | undefined {
  const router = useRouter()
  const { focus: brandFocus, openedAgain } = useBrandDiscoveryFocus()
  const toast = useToast()
  let latest = 0

  async function open(id: string, focus: string | null | undefined): Promise<void> {
    toast.remove(NOTICE_ID)
    if (focus) brandFocus.value = focus
    const path = `/brands/${id}`
    if (router.currentRoute.value.path === path) openedAgain.value += 1
    else await router.push(path)
  }

  return optionalBridge.onOpenBrand?.(async (id, focus) => {
    const request = ++latest
    await handsPaused()
    if (request !== latest) return
    if (!isStillWriting() && !textWouldBeLost() && !isPopupOpen()) return open(id, focus)
    toast.add({
      id: NOTICE_ID,
      title: translate('brands.toast.assistantAtBrand'),
      icon: 'i-ph-chat-circle-dots',
      duration: 0,
      actions: [
        {
          label: translate('brands.toast.followAssistant'),
          color: 'neutral',
          variant: 'outline',
          onClick: () => void open(id, focus),
        },
      ],
    })
  })
}
