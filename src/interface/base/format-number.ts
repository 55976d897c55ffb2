import { currentLanguage } from '../messages.ts'

/** As people write it in the chosen language: "4,884" in English, "4884" in Polish. */
export function formatNumber(value: number, fractionDigits = 0): string {
  return value.toLocaleString(currentLanguage.value, {
    minimumFractionDigits: fractionDigits,
    maximumFractionDigits: fractionDigits,
  })
}
