/*
 * Derives the union of message keys from the shape of the English JSON files, purely in types, so
 * nothing here runs. `Groups` ties the name of each group to the type of its file, `KeysOf` walks
 * that type down to its texts, and `MessageKey` joins the paths of all groups with the failure
 * keys, which come from elsewhere. The English files alone decide which keys exist here: a text
 * added there becomes a valid key, and a removed one breaks the code that names it.
 */
import type { FailureKey } from '#shared/failures.ts'

/** One line for each group, so that a mistyped key is a compiler error. */
interface Groups {
  appUpdate: typeof import('./en/appUpdate.json')
  brandNode: typeof import('./en/brandNode.json')
  brands: typeof import('./en/brands.json')
  chain: typeof import('./en/chain.json')
  characterNode: typeof import('./en/characterNode.json')
  characters: typeof import('./en/characters.json')
  common: typeof import('./en/common.json')
  cutoutNode: typeof import('./en/cutoutNode.json')
  designSystem: typeof import('./en/designSystem.json')
  drawer: typeof import('./en/drawer.json')
  errors: typeof import('./en/errors.json')
  featureTips: typeof import('./en/featureTips.json')
  feedback: typeof import('./en/feedback.json')
  functionNode: typeof import('./en/functionNode.json')
  generation: typeof import('./en/generation.json')
  imageDetail: typeof import('./en/imageDetail.json')
  imageNode: typeof import('./en/imageNode.json')
  imageTile: typeof import('./en/imageTile.json')
  launchConfirm: typeof import('./en/launchConfirm.json')
  library: typeof import('./en/library.json')
  messageBanner: typeof import('./en/messageBanner.json')
  nav: typeof import('./en/nav.json')
  onboarding: typeof import('./en/onboarding.json')
  orchestrate: typeof import('./en/orchestrate.json')
  patterns: typeof import('./en/patterns.json')
  photoEdit: typeof import('./en/photoEdit.json')
  promptAdvanced: typeof import('./en/promptAdvanced.json')
  promptBox: typeof import('./en/promptBox.json')
  promptNode: typeof import('./en/promptNode.json')
  promptSettingsNode: typeof import('./en/promptSettingsNode.json')
  referenceChips: typeof import('./en/referenceChips.json')
  referencePicker: typeof import('./en/referencePicker.json')
  reposer: typeof import('./en/reposer.json')
  settings: typeof import('./en/settings.json')
  shaderNode: typeof import('./en/shaderNode.json')
  sidebarCredits: typeof import('./en/sidebarCredits.json')
  social: typeof import('./en/social.json')
  splitterNode: typeof import('./en/splitterNode.json')
  styleNode: typeof import('./en/styleNode.json')
  styles: typeof import('./en/styles.json')
  telemetry: typeof import('./en/telemetry.json')
  terms: typeof import('./en/terms.json')
  tutorial: typeof import('./en/tutorial.json')
  upload: typeof import('./en/upload.json')
  upscaleNode: typeof import('./en/upscaleNode.json')
}

/**
 * Recursion ends at a text or a list of texts, which counts as one key; without the list case it
 * would descend into the members of the array. Otherwise each name is appended to the path and the
 * final index turns the mapped object into a union: `failed` within `tags` of the group `library`
 * gives `library.tags.failed`.
 */
type KeysOf<Entry, Path extends string> = Entry extends string | readonly string[]
  ? Path
  : { [Name in keyof Entry & string]: KeysOf<Entry[Name], `${Path}.${Name}`> }[keyof Entry & string]

/**
 * The name of the group starts each path, so the property in `Groups` matters and not the name of
 * the JSON file.
 */
export type MessageKey = FailureKey | { [Group in keyof Groups]: KeysOf<Groups[Group], Group> }[keyof Groups]
