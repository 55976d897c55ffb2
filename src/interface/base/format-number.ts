import { currentLanguage } from '../messages.ts'

/** Making one takes longer than everything else about a price. */
const formats = new Map<string, Intl.NumberFormat>()

/** As people write it in the chosen language: "4,884" in English, "4884" in Polish. */
export function formatNumber(value: number, fractionDigits = 0): string {
  const key = `${currentLanguage.value} ${fractionDigits}`
  const format =
    formats.get(key) ??
    new Intl.NumberFormat(currentLanguage.value, {
      minimumFractionDigits: fractionDigits,
      maximumFractionDigits: fractionDigits,
    })
  formats.set(key, format)
  return format.format(value)
}
