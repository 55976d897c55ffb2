import {
  type BrandClassification,
  type DepartmentCode,
  type HowUsed,
  type PlanFacts,
  DESK,
} from '../brand-plan.ts'

/** One planned picture: who makes it, and the number of the product photo that it shows. */
export interface BoardEntry {
  department: DepartmentCode
  /** 0 for none. */
  product: number
}

/** Who shows a product best, by the way it is used. */
export function productDepartment(usage: HowUsed, { peopleLevel }: BrandClassification): DepartmentCode {
  if (usage === 'worn') return peopleLevel === 'none' ? DESK.packshot : DESK.worn
  return usage === 'held' || usage === 'consumed' ? DESK.inUse : DESK.packshot
}

/** For each product photo, in order. */
export function productDepartments(
  { products }: PlanFacts,
  classification: BrandClassification,
): DepartmentCode[] {
  const { productUsage, howUsed } = classification
  return products.map(({ fileName }) => productDepartment(productUsage[fileName] ?? howUsed, classification))
}

/**
 * Puts product photos into pictures that have none: first where products belong, then in the extra departments, until
 * so many pictures show one.
 */
export function shareProducts(
  entries: readonly BoardEntry[],
  departments: readonly DepartmentCode[],
  limit: number,
  extra: readonly DepartmentCode[] = [],
): BoardEntry[] {
  const shared = entries.map((entry) => ({ ...entry }))
  const uses = (product: number) => shared.filter((entry) => entry.product === product).length
  const products = departments.map((_, index) => index + 1)
  for (const receivers of [[DESK.packshot, DESK.worn, DESK.inUse], extra]) {
    for (const entry of shared) {
      const full = shared.filter(({ product }) => product > 0).length >= limit
      if (full || products.length === 0) return shared
      if (entry.product > 0 || !receivers.includes(entry.department)) continue
      const own = products.filter((product) => departments[product - 1] === entry.department)
      entry.product = leastUsed(own.length > 0 ? own : products, uses)
    }
  }
  return shared
}

function leastUsed(products: readonly number[], uses: (product: number) => number): number {
  return products.reduce((least, product) => (uses(product) < uses(least) ? product : least))
}

/** Finds a picture of the batch for every product photo. With `replace` another picture makes room where none fits. */
export function attachProducts(
  entries: readonly BoardEntry[],
  departments: readonly DepartmentCode[],
  { productIsPackaging }: BrandClassification,
  replace: boolean,
): BoardEntry[] {
  const batch = [...entries]
  for (const [index, routed] of departments.entries()) {
    const free = (...codes: DepartmentCode[]) =>
      batch.findIndex((entry) => entry.product === 0 && codes.includes(entry.department))
    const places = [
      free(routed),
      free(DESK.packshot, DESK.inUse),
      productIsPackaging ? free(DESK.packaging) : -1,
    ]
    const place = places.find((found) => found !== -1)
    const entry = place === undefined ? undefined : batch[place]
    if (place !== undefined && entry) batch[place] = { ...entry, product: index + 1 }
    else if (replace) {
      const last = batch.findLastIndex(({ product }) => product === 0)
      if (last > 0) batch[last] = { department: routed, product: index + 1 }
    }
  }
  return batch
}
