/** One line for each group, so that a mistyped key is a compiler error. */
interface Groups {
  nav: typeof import('./en/nav.json')
}

type KeysOf<Entry, Path extends string> = Entry extends string | readonly string[]
  ? Path
  : { [Name in keyof Entry & string]: KeysOf<Entry[Name], `${Path}.${Name}`> }[keyof Entry & string]

export type MessageKey = { [Group in keyof Groups]: KeysOf<Groups[Group], Group> }[keyof Groups]
