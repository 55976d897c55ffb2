/*
 * Keeps the state of a brandbook, lists the pictures it may use and has single pages rewritten by
 * a model. An edit runs through fixed stages: check the input, ask the model, cut the page out of
 * its answer, test it, and only then store it. A failure at any stage throws before the write, so
 * the stored page stays. Edits are shared per brand and page while they run.
 */
import { readBrandbookState, writeBrandbookPage, writeBrandbookState } from '#main/brands/brand-caches.ts'
import { brandRecipeTitle } from '#main/brands/recipe-title.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { listBrandImageFileNames } from '#main/generation/generation-board.ts'
import { runBrandTextCompletion } from '#main/spending/models/brand-text-completion.ts'
import {
  type BrandbookState,
  isBrandbookKey,
  sanitizeBrandbookState,
} from '#shared/brandbook/brandbook-state.ts'
import { selectedFontSet, setBody, setHeading } from '#shared/brands/brand-fonts.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { parseJsonOrNull, textStart } from '#shared/records.ts'

/** As shown to the user. */
export const PAGE_EDIT_COST_CENTS = 20
/**
 * Holds for the page sent and for the page that comes back, so a stored result is never too long
 * to be edited again.
 */
const PAGE_HTML_MAX_CHARS = 300_000
const INSTRUCTION_MAX_CHARS = 20_000
const PAGE_EDIT_IMAGE_LIST_MAX = 40
const MAX_TOKENS = 32_000
/**
 * Four minutes.
 */
const TIMEOUT_MS = 240_000

export function brandbookPageEditCostCents(): number {
  return PAGE_EDIT_COST_CENTS
}

/**
 * JSON that can't be parsed reaches the sanitizer as null, so it must be able to make a state from
 * nothing.
 */
export function loadBrandbookState(brandId: string): BrandbookState {
  return sanitizeBrandbookState(parseJsonOrNull(readBrandbookState(brandId)))
}

/**
 * What is returned is exactly what was stored, not what was sent.
 */
export function saveBrandbookState(brandId: string, sent: unknown): BrandbookState {
  const state = sanitizeBrandbookState(sent)
  writeBrandbookState(brandId, JSON.stringify(state))
  return state
}

/** What the user and the model may put on a page. An imported brand has no records of its pictures, only its board. */
export function listBrandbookImages({ id, moodImages }: Pick<Brand, 'id' | 'moodImages'>): string[] {
  // Takes only finished pictures that have a file; the empty array makes `flatMap` drop the
  // others.
  const board = (moodImages ?? []).flatMap(({ status, fileName }) =>
    status === 'completed' && fileName ? fileName : [],
  )
  // The recorded pictures come first and the board after them. A name found in both appears once,
  // at its first place.
  return [...new Set([...listBrandImageFileNames(id), ...board])]
}

interface PageEdit {
  pageId: string
  html: string
  instruction: string
}

/** By brand and page. */
const pendingPageEdits = new Map<string, Promise<string>>()

/** Has one page rewritten as the user wishes. The page before stays when the answer is of no use. */
export function editBrandbookPage(brand: Brand, edit: PageEdit): Promise<string> {
  const key = `${brand.id}:${edit.pageId}`
  // A second request for the same page gets the result of the running one, whatever its own
  // instruction says. Other pages of the brand can be edited at the same time.
  const running = pendingPageEdits.get(key)
  if (running) return running
  // The stored promise includes the clean-up, so the entry is gone by the time callers get their
  // answer. Even an edit refused at once clears it only after the line below has set it, because
  // `finally` runs its callback later.
  const editing = writeBrandbookPageEdit(brand, edit).finally(() => pendingPageEdits.delete(key))
  pendingPageEdits.set(key, editing)
  return editing
}

async function writeBrandbookPageEdit(brand: Brand, edit: PageEdit): Promise<string> {
  const { pageId, html } = edit
  // An overlong instruction is cut, while an overlong page is refused below: a page cut short
  // would come back with its end missing.
  const instruction = textStart(edit.instruction.trim(), INSTRUCTION_MAX_CHARS)
  if (!instruction) throw failure('errors.brandbook.instruction')
  if (!isBrandbookKey(pageId)) throw new Error('Unknown page.')
  if (!html || html.length > PAGE_HTML_MAX_CHARS) throw failure('errors.brandbook.tooLarge')
  // The cut follows the order of the list: with 45 recorded pictures and 5 from the board, the
  // model is offered the first 40 recorded ones and none of the board.
  const images = listBrandbookImages(brand).slice(0, PAGE_EDIT_IMAGE_LIST_MAX)
  const { content, finishReason } = await runBrandTextCompletion({
    tier: 'tier_html',
    system: PAGE_EDIT_SYSTEM_PROMPT,
    user: [
      brandFactsForPage(brand),
      `Page id: ${pageId}`,
      images.length > 0
        ? ['Images you may use:', ...images.map((name) => `- ${name}`)].join('\n')
        : 'No other images are available.',
      `Instruction:\n${instruction}`,
      `Current page:\n${html}`,
    ].join('\n\n'),
    responseFormat: { type: 'text' },
    maxTokens: MAX_TOKENS,
    timeoutMs: TIMEOUT_MS,
    preferWeb: false,
    logPrompt: `Brandbook page: ${pageId}: ${instruction}`,
    recipeTitle: brandRecipeTitle(brand, 'Brandbook'),
    taskLabel: 'Brandbook page edit',
  })
  // Half a page could look finished. Another model would be paid for the same length.
  if (finishReason === 'length') {
    // Must come before the answer is looked at, since a page cut short might still pass the tests
    // of `cleanPageHtml`.
    throw failure('errors.brandbook.noRoom')
  }
  const page = cleanPageHtml(content)
  if (!page) throw failure('errors.brandbook.unusable')
  await patientTransaction(() => writeBrandbookPage(brand.id, pageId, page))
  return page
}

function brandFactsForPage({ name, language, colors, fonts }: Brand): string {
  // Gives `#112233 primary, (Navy)` for a named colour and `#112233 primary` for one without a
  // name.
  const palette = (colors ?? []).map(({ hex, role, name: color }) =>
    color ? `${hex} ${role}, (${color})` : `${hex} ${role}`,
  )
  const set = selectedFontSet(fonts)
  return [
    `Brand: ${name}`,
    language && `Language: ${language}`,
    palette.length > 0 && `Palette: ${palette.join(', ')}`,
    set && `Fonts: display ${setHeading(set).family}, text ${setBody(set).family}`,
  ]
    .filter(Boolean)
    .join('\n')
}

/** Null for what isn't one page. What it shows is checked once more where it is shown. */
export function cleanPageHtml(answer: string): string | null {
  // Models talk around what they were asked for.
  const [page = ''] = /<(?:style|section)\b[^]*<\/(?:section|style)\s*>/i.exec(answer) ?? []
  // The match above reaches from the first opening tag to the last closing one, which drops talk
  // before and after. Here a `url(…)` that starts with `http:`, `https:` or `//` becomes `none`,
  // which is valid CSS for a background image. Addresses under `app-media:` don't match and stay.
  const html = page.replaceAll(/url\(\s*["']?\s*(?:https?:)?\/\/[^)]*\)/gi, 'none').trim()
  // The class must be the whole word: `bb-page wide` passes, `bb-page-inner` doesn't. An answer
  // without any match above is an empty string by now and fails here.
  const isPage = /<section\b[^>]*\bclass\s*=\s*(["'])(?:(?!\1).)*(?<![\w-])bb-page(?![\w-])/i.test(html)
  // Looks for scripts in the whole answer, so one outside the page makes it unusable too.
  return isPage && html.length <= PAGE_HTML_MAX_CHARS && !/<script\b/i.test(answer) ? html : null
}

/**
 * `cleanPageHtml` relies on the class `bb-page` demanded here, and the slots of new images on the
 * `Page id` line of the user message. Change them together.
 */
export const PAGE_EDIT_SYSTEM_PROMPT = `You are a senior editorial designer. You edit one page of a printed brandbook.

The page arrives as self-contained HTML: one <style> element followed by one <section class="bb-page">, exactly 1280 x 960 CSS px (4:3), position relative, overflow hidden. Apply the instruction and change only what it asks for. When it asks for something completely different, redesign the page from scratch within the same rules. Return the whole page.

Hard rules:
1. Return exactly one <style> element followed by exactly one bb-page section. Nothing before or after, no code fences, no comments on what you did.
2. Everything stays inside the 1280 x 960 page. Size text so that it fits.
3. No scripts, no event-handler attributes, no iframe, form, input, link or meta, and no external addresses anywhere, CSS included.
4. Fonts only through the variables --bb-head (display) and --bb-body (text). Colours only through --bb-ink, --bb-muted, --bb-accent, --bb-paper, --bb-hair or the brand hexes given.
5. Images only from the list, addressed as app-media://media/ followed by the file name. Each stands in a box element of class bb-photo-box, placed absolutely in pixels (left, top, width, height), that holds one <img class="bb-photo" data-bb-slot="…" alt=""> with full width and height and object-fit cover. Kept images keep their slot. A new image gets the slot PAGE_ID:ai-N, with the page id and a number that the page does not use yet.
6. Paint no picture with CSS: no gradients, glows, blurred shapes or drawn scenes. Flat colour blocks and thin rules are fine. Whatever reads as a picture is an image from the list in the box structure, so that the user can swap it.
7. The running header and footer (class bb-running) stay unless the instruction says otherwise.
8. Write in the brand's language. Translate text in another language, such as leaked English notes. No em dashes, no invented facts.
9. An element with data-bb-pattern stands empty here and is filled with the brand's pattern when the page is shown. Keep the attribute as it is, and put nothing inside.`
