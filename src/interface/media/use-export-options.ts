/*
 * Keeps the chosen export format and quality in local storage and offers them as writable computed
 * values. The refs live at module level, so every caller reads and changes the same choice. What
 * is read from storage is checked against the lists above it, since it may hold anything.
 */
import { useLocalStorage } from '@vueuse/core'
import { computed } from 'vue'
import type { ExportFormat, ExportQuality } from '#bridge/media.ts'

export const EXPORT_FORMATS = [
  { label: 'JPG', value: 'jpg' },
  { label: 'PNG', value: 'png' },
  { label: 'WebP', value: 'webp' },
] as const satisfies { label: string; value: ExportFormat }[]

export const EXPORT_QUALITIES = [
  { label: '75%', value: 75 },
  { label: '85%', value: 85 },
  { label: '100%', value: 100 },
] as const satisfies { label: string; value: ExportQuality }[]

export interface ExportOptions {
  format: ExportFormat
  quality: ExportQuality
}

/**
 * With `sync` the choice is stored during the assignment itself, not in a later flush.
 */
const storedFormat = useLocalStorage<string>('ostrivel:image-export-format', 'webp', { flush: 'sync' })
const storedQuality = useLocalStorage<number>('ostrivel:image-export-quality', 100, { flush: 'sync' })

const format = computed<ExportFormat>({
  get: () => choiceOf(EXPORT_FORMATS, storedFormat.value) ?? 'webp',
  set: (value) => (storedFormat.value = value),
})
const quality = computed<ExportQuality>({
  // A stored 85 is found and kept; a stored 80 isn't in the list and reads as 100, while storage
  // stays as it is.
  get: () => choiceOf(EXPORT_QUALITIES, storedQuality.value) ?? 100,
  set: (value) => (storedQuality.value = value),
})
const exportOptions = computed<ExportOptions>(() => ({ format: format.value, quality: quality.value }))

/** How images leave the studio: one choice for all screens, kept over restarts. */
export function useExportOptions() {
  return { format, quality, exportOptions }
}

/**
 * Compares strictly, so the text "85" wouldn't match the number 85.
 */
function choiceOf<Value extends string | number>(choices: readonly { value: Value }[], stored: unknown) {
  return choices.find(({ value }) => value === stored)?.value
}
