/*
 * Copies a post's shown format to the clipboard for Figma, and works out beforehand whether that
 * has to be refused. The fonts of the visible texts and the state of the pictures feed one refusal
 * text, which callers can show and which the copy itself obeys. A copy settles the layout,
 * measures it, checks its files and hands everything to the bridge. The list of web families is
 * shared by all callers and read once a local font turns up.
 */
import { computed, ref, watch } from 'vue'
import { PASTE_KEYS } from '#interface/base/shortcut-keys.ts'
import { failureText, useNotify } from '#interface/base/use-notify.ts'
import { useOneCall } from '#interface/base/use-one-call.ts'
import { bridge } from '#interface/bridge.ts'
import { translate } from '#interface/messages.ts'
import { socialFormat } from '#shared/social/social-formats.ts'
import { socialTextLayers } from '#shared/social/social-pictures.ts'
import { isWaitingForPictures } from '#shared/social/social-posts.ts'
import type { FigmaParts } from '../figma-parts.ts'
import { requirePostFiles } from '../required-files.ts'
import { socialFormatName } from '../use-social-formats.ts'
import type { PostEditor } from './use-post-editor.ts'

/** The families of the web, in lower case; null until somebody needs to know. */
const webFamilies = ref<ReadonlySet<string> | null>(null)

/** Puts the shown format on the clipboard, as layers for Figma. */
export function useFigmaCopy(
  editor: PostEditor,
  measure: (width: number) => Promise<FigmaParts> | undefined,
) {
  const { notifySuccess } = useNotify()
  const { isRunning, run } = useOneCall()
  const { post, format, look, copy } = editor

  const localFamilies = computed(() => {
    const { displayFont = null, bodyFont = null } = look.value ?? {}
    const texts = copy.layout.value ? socialTextLayers(copy.layout.value) : []
    const faces = texts
      .filter(({ hidden }) => !hidden)
      .map(({ font }) => (font === 'display' ? displayFont : bodyFont))
    // A missing face or one that isn't local adds nothing, and the set merges repeats: three texts
    // in one local family give one entry.
    return [...new Set(faces.flatMap((face) => (face?.source === 'local' ? face.family : [])))]
  })
  // Immediate, because a layout that is already there may use a local font. Until the list
  // arrives, each local family counts as missing and copying is refused.
  watch(localFamilies, ({ length }) => length > 0 && webFamilies.value === null && void readWebFamilies(), {
    immediate: true,
  })
  /** Figma has no font that only this computer knows. */
  const missingFont = computed(
    () => localFamilies.value.find((family) => !webFamilies.value?.has(family.toLowerCase())) ?? null,
  )

  // The font comes first: a layout that also waits for pictures names only the family.
  const refusal = computed(() => {
    const family = missingFont.value
    if (family) return translate('social.copyToFigmaLocalFont', { family })
    const isIncomplete = copy.layout.value && isWaitingForPictures(copy.layout.value)
    return isIncomplete ? translate('social.picturesUnderway') : null
  })

  async function copyToFigma(): Promise<void> {
    if (refusal.value) return
    // Set inside the call but read after it, since a missing file doesn't stop the copy and is
    // only told with the success.
    let leftOut: string | null = null
    const answer = await run(async () => {
      const template = await editor.settleLayout()
      const { w: width } = socialFormat(format.value).px
      const parts = await measure(width)
      if (!template || !look.value || !parts) throw new Error(translate('social.referenceFailed'))
      // Figma gets the other layers all the same: there the gap is soon filled.
      leftOut = await requirePostFiles(template, look.value).then(() => null, failureText)
      const { pool, ...colorsAndFonts } = look.value
      const name = `${post.value?.name ?? ''} ${socialFormatName(socialFormat(format.value))}`.trim()
      // Reactive objects can't leave the page.
      const plain = JSON.parse(JSON.stringify({ template, pool, look: colorsAndFonts }))
      return bridge.socialCopyToFigma({ ...plain, width, name, ...parts })
    })
    if (!answer) return
    const { textsWithoutGlyphs: count } = answer
    // Either entry can be null or false. With both gone the joined text is empty and becomes
    // undefined.
    const gaps = [leftOut, count > 0 && translate('designSystem.copiedPartial', { count })]
    notifySuccess(
      translate('social.copiedToFigma', { keys: PASTE_KEYS }),
      gaps.filter(Boolean).join(' ') || undefined,
    )
  }

  return { isRunning, refusal, copyToFigma }
}

async function readWebFamilies(): Promise<void> {
  const answer = await bridge.listGoogleFonts().catch(() => null)
  // A failed call ends as an empty set, not null: local families then stay refused, and the
  // watcher doesn't ask again.
  const families = answer?.ok ? answer.fonts.map(({ family }) => family.toLowerCase()) : []
  webFamilies.value = new Set(families)
}
