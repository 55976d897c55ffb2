import { toStoredAddresses } from './brandbook-media.ts'

/**
 * A page as HTML that stands by itself, with every rule that it needs: what a model gets to change. Its logos and
 * patterns are only named, as no model could hand back their drawings.
 */
export function serializeBrandbookPage(page: Element): string {
  const clone = page.cloneNode(true) as Element
  for (const tools of clone.querySelectorAll('.bb-photo-tools')) tools.remove()
  for (const logo of clone.querySelectorAll('img[data-bb-logo]')) logo.setAttribute('src', '#logo')
  for (const pattern of clone.querySelectorAll('[data-bb-pattern]')) pattern.replaceChildren()
  stripComments(clone)

  const elements = [clone, ...clone.querySelectorAll('*')]
  const classes = new Set(elements.flatMap((element) => [...element.classList]))
  const scopes = new Set(
    elements.flatMap((element) => element.getAttributeNames().filter((name) => name.startsWith('data-v-'))),
  )
  const rules: string[] = []
  for (const sheet of document.styleSheets) {
    collectUsedCssRules(readableRules(sheet), rules, classes, scopes)
  }
  return toStoredAddresses(`<style>\n${rules.join('\n')}\n</style>\n${clone.outerHTML}`)
}

/** Nobody may read the rules of another origin. */
function readableRules(sheet: CSSStyleSheet): Iterable<CSSRule> {
  try {
    return sheet.cssRules
  } catch {
    return []
  }
}

/** Without those of pages that were rewritten earlier, which are confined to them. */
export function collectUsedCssRules(
  rules: Iterable<CSSRule>,
  collected: string[],
  classes: ReadonlySet<string>,
  scopes: ReadonlySet<string>,
): void {
  for (const rule of rules) {
    if (rule instanceof CSSStyleRule) {
      if (selectorUsesOnly(rule.selectorText, classes, scopes)) collected.push(rule.cssText)
    } else if (rule instanceof CSSGroupingRule && !(rule instanceof CSSScopeRule)) {
      const inside: string[] = []
      collectUsedCssRules(rule.cssRules, inside, classes, scopes)
      const condition = conditionOf(rule)
      if (inside.length === 0) continue
      collected.push(...(condition ? [`${condition} {`, ...inside, '}'] : inside))
    }
  }
}

/** A layer only orders rules: the page does without it. */
function conditionOf(rule: CSSGroupingRule): string | null {
  if (rule instanceof CSSMediaRule) return `@media ${rule.conditionText}`
  if (rule instanceof CSSSupportsRule) return `@supports ${rule.conditionText}`
  if (rule instanceof CSSContainerRule) return `@container ${rule.conditionText}`
  return null
}

/** Whether a rule can mean something on a page with these classes. */
export function selectorUsesOnly(
  selector: string,
  classes: ReadonlySet<string>,
  scopes: ReadonlySet<string>,
): boolean {
  return splitSelectorList(selector).some((part) => {
    if (part.includes('bb-printing')) return false
    const named = part.replaceAll(/:not\((?:[^()]|\([^()]*\))*\)/g, '')
    const usedClasses = [...named.matchAll(/\.((?:\\.|[\w-]|[^\0-\x7F])+)/g)].map(([, name = '']) =>
      name.replaceAll(/\\(.)/g, '$1'),
    )
    const usedScopes = [...named.matchAll(/\[(data-v-[\w-]+)/g)].map(([, name = '']) => name)
    return (
      usedClasses.length + usedScopes.length > 0 &&
      usedClasses.every((name) => classes.has(name)) &&
      usedScopes.every((name) => scopes.has(name))
    )
  })
}

/** At the commas that don't stand within brackets. */
export function splitSelectorList(selector: string): string[] {
  const parts = ['']
  let depth = 0
  for (const letter of selector) {
    if ('(['.includes(letter)) depth += 1
    if (')]'.includes(letter)) depth -= 1
    if (letter === ',' && depth === 0) parts.push('')
    else parts[parts.length - 1] += letter
  }
  return parts.map((part) => part.trim())
}

export function stripComments(root: Node): void {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_COMMENT)
  const comments: Node[] = []
  while (walker.nextNode()) comments.push(walker.currentNode)
  for (const comment of comments) comment.parentNode?.removeChild(comment)
}
