/*
 * Shares one format configuration and one list of active formats between all callers, as
 * module-level refs that the composable hands out read-only. Each request to the bridge goes
 * through `apply`, which takes an accepted answer into both refs and returns it to the caller.
 */
import { computed, shallowReadonly, shallowRef } from 'vue'
import type { SocialFormatsAnswer } from '#bridge/social.ts'
import {
  activeSocialFormats,
  DEFAULT_ENABLED_SOCIAL_FORMATS,
  registerCustomSocialFormats,
  type SocialFormat,
  type SocialFormatConfig,
} from '#shared/social/social-formats.ts'
import { bridge } from '../bridge.ts'
import { messageExists, translate } from '../messages.ts'

const config = shallowRef<SocialFormatConfig>({ enabled: [...DEFAULT_ENABLED_SOCIAL_FORMATS], custom: [] })

const formats = shallowRef(activeSocialFormats())
const enabledFormats = computed(() => formats.value.filter(({ id }) => config.value.enabled.includes(id)))

/** The formats that posts can have: one view of them for all screens. */
export function useSocialFormats() {
  return {
    config: shallowReadonly(config),
    formats: shallowReadonly(formats),
    enabledFormats,
    formatName: socialFormatName,
    load: () => apply(bridge.socialFormats()),
    setEnabled: (id: string, enabled: boolean) => apply(bridge.socialSetFormatEnabled({ id, enabled })),
    addCustom: (format: { name: string; width: number; height: number }) =>
      apply(bridge.socialAddCustomFormat(format)),
    deleteCustom: (id: string) => apply(bridge.socialDeleteCustomFormat(id)),
  }
}

async function apply(request: Promise<SocialFormatsAnswer>): Promise<SocialFormatsAnswer> {
  const answer = await request
  if (answer.ok) {
    // Registering comes first: `activeSocialFormats()` takes no arguments, so it finds new custom
    // formats only among those already registered.
    registerCustomSocialFormats(answer.config.custom)
    formats.value = activeSocialFormats()
    config.value = answer.config
  }
  // A refused answer changes nothing here and reaches the caller, who has to report it.
  return answer
}

export function socialFormatName({ id, name }: Pick<SocialFormat, 'id' | 'name'>): string {
  if (name) return name
  // Without a name of its own, a format with the id `square` is looked up as
  // `social.format.square`, and shows as `square` if there is no such message.
  const key = `social.format.${id}`
  return messageExists(key) ? translate(key) : id
}

/** "Square 1:1" */
export function socialFormatLabel(format: SocialFormat): string {
  return `${socialFormatName(format)} ${format.ratioLabel}`
}
