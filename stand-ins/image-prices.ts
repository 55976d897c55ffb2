/** What a picture costs at each resolution, in dollars. The first is what a model draws unless it is told otherwise. */
const IMAGE_PRICES: Record<string, Record<string, number>> = {
  'google/gemini-3.1-flash-image': { '1K': 0.067, '2K': 0.101, '4K': 0.151 },
  'openai/gpt-image-2': { '1K': 0.17 },
  'bytedance/seedream-5': { '2K': 0.04, '4K': 0.06 },
  'krea/krea-2-large': { '1K': 0.06 },
  'recraft/recraft-v4.1-vector': { '1K': 0.08 },
  'black-forest-labs/flux-3-image': { '1K': 0.05 },
}
const OTHER_IMAGE_USD = 0.04

export function imagePriceUsd({ model, resolution }: { model: string; resolution?: string }): number {
  const prices = IMAGE_PRICES[model] ?? {}
  return prices[resolution ?? ''] ?? Object.values(prices)[0] ?? OTHER_IMAGE_USD
}
