/** One line for each group, so that a mistyped key is a compiler error. */
interface Groups {
  appUpdate: typeof import('./en/appUpdate.json')
  characters: typeof import('./en/characters.json')
  common: typeof import('./en/common.json')
  drawer: typeof import('./en/drawer.json')
  errors: typeof import('./en/errors.json')
  feedback: typeof import('./en/feedback.json')
  generation: typeof import('./en/generation.json')
  imageDetail: typeof import('./en/imageDetail.json')
  imageTile: typeof import('./en/imageTile.json')
  library: typeof import('./en/library.json')
  messageBanner: typeof import('./en/messageBanner.json')
  nav: typeof import('./en/nav.json')
  onboarding: typeof import('./en/onboarding.json')
  photoEdit: typeof import('./en/photoEdit.json')
  promptAdvanced: typeof import('./en/promptAdvanced.json')
  promptBox: typeof import('./en/promptBox.json')
  referenceChips: typeof import('./en/referenceChips.json')
  referencePicker: typeof import('./en/referencePicker.json')
  settings: typeof import('./en/settings.json')
  sidebarCredits: typeof import('./en/sidebarCredits.json')
  telemetry: typeof import('./en/telemetry.json')
  terms: typeof import('./en/terms.json')
  tutorial: typeof import('./en/tutorial.json')
  upload: typeof import('./en/upload.json')
}

type KeysOf<Entry, Path extends string> = Entry extends string | readonly string[]
  ? Path
  : { [Name in keyof Entry & string]: KeysOf<Entry[Name], `${Path}.${Name}`> }[keyof Entry & string]

export type MessageKey = { [Group in keyof Groups]: KeysOf<Groups[Group], Group> }[keyof Groups]
