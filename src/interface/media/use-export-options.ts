import { computed, ref, watch } from 'vue'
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

const FORMAT_KEY = 'ostrivel:image-export-format'
const QUALITY_KEY = 'ostrivel:image-export-quality'

const format = ref<ExportFormat>(storedChoice(FORMAT_KEY, EXPORT_FORMATS) ?? 'webp')
const quality = ref<ExportQuality>(storedChoice(QUALITY_KEY, EXPORT_QUALITIES) ?? 100)
const exportOptions = computed<ExportOptions>(() => ({ format: format.value, quality: quality.value }))

watch(format, (value) => localStorage.setItem(FORMAT_KEY, value), { flush: 'sync' })
watch(quality, (value) => localStorage.setItem(QUALITY_KEY, String(value)), { flush: 'sync' })

/** How images leave the studio: one choice for all screens, kept over restarts. */
export function useExportOptions() {
  return { format, quality, exportOptions }
}

function storedChoice<Value extends string | number>(key: string, choices: readonly { value: Value }[]) {
  const stored = localStorage.getItem(key)
  return choices.find((choice) => String(choice.value) === stored)?.value
}
