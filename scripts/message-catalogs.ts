/*
 * Turns folders of JSON messages into one flat catalog per language and offers it to Vite as a
 * virtual module. Loading a module reads all files of its language, flattens nested groups into
 * dotted keys and parses each text into a message, so a malformed text fails the load and names
 * its key. While the development server runs, a change in the folder drops the loaded catalogs and
 * reloads the page.
 */
import { globSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Plugin } from 'vite'
import { bindOneLetterWords, type Catalog, type Message } from '../src/interface/message-format.ts'
import { failureCatalogue } from '../src/shared/failures.ts'

const MODULE = 'virtual:messages/'
const PLURAL_SEPARATOR = ' | '

/** Serves the message catalogs parsed: `import('virtual:messages/en')`. */
export function messageCatalogs(folder: string): Plugin {
  return {
    name: 'message-catalogs',
    // The leading NUL is Rollup's convention for virtual modules and keeps other plugins from
    // looking for a file. `load` sees the id with it and so cuts off one character more:
    // `\0virtual:messages/en` leaves `en`.
    resolveId: (id) => (id.startsWith(MODULE) ? `\0${id}` : undefined),
    load(id) {
      if (!id.startsWith(`\0${MODULE}`)) return undefined
      const languageFolder = join(folder, id.slice(MODULE.length + 1))
      for (const file of catalogFiles(languageFolder)) this.addWatchFile(file)
      // A long literal is read faster as JSON than as code.
      const catalog = JSON.stringify(JSON.stringify(readCatalog(languageFolder)))
      return { code: `export default JSON.parse(${catalog})`, moduleType: 'js' }
    },
    configureServer(server) {
      server.watcher.add(folder)
      server.watcher.on('all', (_event, file) => {
        if (!file.startsWith(folder)) return
        // The catalogs of all languages are dropped, whichever file changed; without this the
        // reload would get the cached ones.
        for (const module of server.moduleGraph.idToModuleMap.values()) {
          if (module.id?.startsWith(`\0${MODULE}`)) server.moduleGraph.invalidateModule(module)
        }
        server.ws.send({ type: 'full-reload' })
      })
    },
  }
}

/**
 * Every message of one language under its whole key; each file holds the group it is named after. What the studio says
 * of failures is English already.
 */
export function readCatalog(languageFolder: string): Catalog {
  const catalog: Catalog = {}
  if (basename(languageFolder) === 'en') {
    // These come first, so a file that defines the same key replaces the sentence.
    for (const [key, sentence] of Object.entries(failureCatalogue())) addEntries(catalog, key, sentence)
  }
  for (const file of catalogFiles(languageFolder)) {
    addEntries(catalog, basename(file, '.json'), JSON.parse(readFileSync(file, 'utf8')))
  }
  return catalog
}

function catalogFiles(languageFolder: string): string[] {
  return globSync(join(languageFolder, '*.json')).toSorted()
}

function addEntries(catalog: Catalog, key: string, entry: unknown): void {
  if (typeof entry === 'string') catalog[key] = parseMessage(key, entry)
  else if (Array.isArray(entry)) catalog[key] = { list: entry.map((item) => parseMessage(key, item)) }
  else {
    // In `common.json`, `{ "save": { "done": "Saved" } }` ends up as `common.save.done`.
    for (const [name, child] of Object.entries(entry as object)) addEntries(catalog, `${key}.${name}`, child)
  }
}

/**
 * `{name}` is a placeholder, `{'@'}` a literal character, and ` | ` stands between singular and plural.
 */
export function parseMessage(key: string, text: string): Message {
  const forms = text.split(PLURAL_SEPARATOR)
  // The separator needs its spaces: `a|b` isn't split here and is refused by `parseForm` instead.
  if (forms.length > 2) throw new Error(`${key}: a message has two forms at most`)
  const [singular, plural] = forms.map((form) => parseForm(key, form))
  return plural === undefined ? singular! : { plural: [singular!, plural] }
}

function parseForm(key: string, form: string): Message {
  // Literal text stands at even places and names at odd ones: `Hi {name}!` becomes `Hi `, `name`,
  // `!`. Each name therefore brings an empty literal after it, which later pieces are added to.
  const parts = ['']
  for (const piece of form.split(/(\{[^{}]*\})/)) {
    const literal = /^\{'(.*)'\}$/.exec(piece)?.[1]
    const name = /^\{(\w+)\}$/.exec(piece)?.[1]
    if (name) parts.push(name, '')
    else if (literal === undefined && /[{}|@]/.test(piece)) throw new Error(`${key}: cannot read "${piece}"`)
    else parts[parts.length - 1] += literal ?? piece
  }
  // A single part means no placeholder, so the message is a plain string.
  return parts.length === 1 ? bindOneLetterWords(parts[0]!) : { parts }
}
