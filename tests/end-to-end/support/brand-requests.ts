import assert from 'node:assert/strict'
import type { Page } from 'playwright-core'
import type { AppBridge } from '#bridge/bridge.ts'
import type { BrandAnswer, BrandBrief } from '#bridge/brands.ts'
import { type Brand, isBrandBusy } from '#shared/brands/brands.ts'
import { until } from '../../support/until.ts'

/** A brief that can be built from. Answers the brand's id. */
export async function createBrand(page: Page, brief: Partial<BrandBrief> = {}): Promise<string> {
  const created = await page.evaluate((given) => window.appBridge.createBrand(given), {
    name: 'Salt & Rye',
    companyDescription: 'A bakery by the sea that sells bread in jars. '.repeat(12),
    ...brief,
  })
  return created.ok ? created.brand.id : assert.fail(created.error)
}

/** What a page asks for a brand: anything that answers with it. */
export async function act(page: Page, action: keyof AppBridge, ...sent: unknown[]): Promise<Brand> {
  const answer = await page.evaluate(
    ([name, given]) => (window.appBridge[name] as (...args: unknown[]) => Promise<BrandAnswer>)(...given),
    [action, sent] as const,
  )
  return answer.ok ? answer.brand : assert.fail(`${action}: ${answer.error}`)
}

export async function brandWhen(page: Page, id: string, isSo: (brand: Brand) => boolean): Promise<Brand> {
  let brand = await act(page, 'getBrand', id)
  await until(async () => {
    if (!isSo(brand)) brand = await act(page, 'getBrand', id)
    return isSo(brand)
  })
  return brand
}

/** The brand once its build waits there, or has ended there. */
export async function atStage(page: Page, id: string, stage: string): Promise<Brand> {
  const brand = await brandWhen(page, id, (held) => !isBrandBusy(held))
  assert.equal(
    brand.buildState?.stage,
    stage,
    brand.generationError ?? brand.buildState?.error ?? 'another stage',
  )
  return brand
}
