/*
 * Turns hex colours into names that a person might use, by looking for the nearest entry in a
 * fixed table and taking its English or Polish half. Names are handed out in the order of the
 * palette, and one that is given is gone for the rest of that palette. Apart from this,
 * COLOR_WORDS leads the other way, from a word in a request to a hex value.
 */
import { nearestHex } from '#shared/colors.ts'

/** What people who name colours for a living might call them, in English and Polish. */
const NAMES: Readonly<Record<string, readonly [en: string, pl: string]>> = {
  '#ffffff': ['Fresh Plaster', 'Świeży tynk'],
  '#f3ebdd': ['Raw Linen', 'Surowy len'],
  '#f6e7e4': ['Inside of a Shell', 'Wnętrze muszli'],
  '#e4ede6': ['Morning Glass', 'Poranne szkło'],
  '#eaeaf2': ['First Frost', 'Pierwszy szron'],
  '#cfe3f5': ['High Window', 'Wysokie okno'],
  '#f7e08a': ['Candle Wax', 'Wosk świecy'],
  '#f0a202': ['Street Lamp', 'Uliczna latarnia'],
  '#e5b94e': ['Brass Handle', 'Mosiężna klamka'],
  '#d9572b': ['Last Ember', 'Ostatni żar'],
  '#b3261e': ['Post Box', 'Skrzynka na listy'],
  '#e58fa2': ['Cold Cheeks', 'Zmarznięte policzki'],
  '#7a3e48': ['Cherry Stain', 'Plama po wiśniach'],
  '#6d2e7c': ['Elder Ink', 'Sok z bzu'],
  '#9a7bc4': ['Late Lilac', 'Późny bez'],
  '#4b4e8f': ['Blue Hour', 'Błękitna godzina'],
  '#3a86c8': ['Open Water', 'Otwarta woda'],
  '#33475b': ['Harbour Slate', 'Portowy łupek'],
  '#1d2b53': ['Night Train', 'Nocny pociąg'],
  '#1aa39a': ['Copper Roof', 'Miedziany dach'],
  '#2f5d50': ['Under the Firs', 'Pod jodłami'],
  '#14532d': ['Bottle Glass', 'Szkło butelki'],
  '#2f8f5b': ['Garden Gate', 'Zielona furtka'],
  '#6fa84f': ['New Shoots', 'Młode pędy'],
  '#d0f040': ['Tennis Ball', 'Piłka tenisowa'],
  '#ff4f7b': ['Bubble Gum', 'Guma balonowa'],
  '#36e0c2': ['Toothpaste', 'Pasta do zębów'],
  '#ff6a4d': ['Lifebuoy', 'Koło ratunkowe'],
  '#8a8f5c': ['Dry Moss', 'Suchy mech'],
  '#a8703f': ['Saddle Leather', 'Skóra siodła'],
  '#5b3a29': ['Walnut Board', 'Orzechowa deska'],
  '#9aa0a6': ['Wet Pavement', 'Mokry chodnik'],
  '#1f1b18': ['Lamp Soot', 'Sadza z lampy'],
  '#20262b': ['Cast Iron', 'Żeliwo'],
  '#2b2024': ['Last Row', 'Ostatni rząd'],
  '#1c1d2e': ['Lights Out', 'Po zgaszeniu'],
}

/** Each colour of a palette gets a name of its own. */
export function nameColors(hexes: readonly string[], language: 'en' | 'pl'): string[] {
  // Made anew for each call, so a name is unique within a palette but can return in the next one.
  const free = new Set(Object.keys(NAMES))
  return hexes.map((hex) => {
    // The set shrinks with each colour, so it is spread again each time. Earlier colours choose
    // first: if '#ffffff' comes twice, only one of the two can be Fresh Plaster.
    const nearest = nearestHex(hex, [...free])
    free.delete(nearest)
    // The lookup works only because the candidates are the table's own keys, written exactly as
    // there. A hex that is not a key is returned as its own name.
    return NAMES[nearest]?.[language === 'en' ? 0 : 1] ?? hex
  })
}

/** Colours that people ask for, English and Polish. */
export const COLOR_WORDS: readonly [words: RegExp, hex: string][] = [
  [/\bgreen|\bziel/i, '#2f8f5b'],
  [/\bblue|\bniebie|\bbłęk|\bgranat/i, '#2b5fa8'],
  [/\bred\b|\bczerw/i, '#b3261e'],
  [/\byellow|żółt/i, '#f0b429'],
  [/\borange|\bpomara/i, '#e0702c'],
  [/\bpink|\bróż/i, '#e58fa2'],
  [/\bpurple|\bviolet|\bfiolet/i, '#6d2e7c'],
  [/\bbrown|\bbrąz/i, '#7b4a2d'],
  [/\bblack|\bczarn/i, '#1b1b1b'],
]
