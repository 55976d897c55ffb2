import { currentLanguage } from '#interface/messages.ts'

/** What the main process calls its paid tasks in the log. What follows a colon there tells one of them from the next. */
const POLISH_NAMES: Record<string, string> = {
  Analysis: 'Analiza',
  'Auto-review': 'Automatyczna korekta',
  'Body references': 'Arkusz sylwetki',
  'Brand board plan': 'Plan moodboardu',
  'Brand board request': 'Życzenie do moodboardu',
  'Brand creative platform': 'Kierunek kreatywny marki',
  'Brand directions': 'Pomysły na moodboard',
  'Brand essence': 'Styl marki',
  'Brand identity': 'Tożsamość marki',
  'Brand inspiration analysis': 'Analiza inspiracji',
  'Brand logo concept': 'Pomysł na logo',
  'Brand palette reroll': 'Nowa paleta',
  'Brand pattern objects': 'Motywy deseni',
  'Brand patterns': 'Desenie',
  'Brand prompt gate': 'Sprawdzenie promptu marki',
  'Brand refine': 'Dopracowanie marki',
  'Brandbook copy': 'Teksty do brandbooka',
  'Brandbook page edit': 'Zmiana strony brandbooka',
  'Character description': 'Opis postaci',
  'Colour grade': 'Korekcja kolorów',
  'Face references': 'Arkusz twarzy',
  'Library tags': 'Tagi w bibliotece',
  'Mockup plan': 'Plan mockupu',
  'Mockup plan (image)': 'Plan mockupu (obraz)',
  'Mockup prompt gate': 'Sprawdzenie promptów mockupu',
  'Orchestration title': 'Tytuł orkiestracji',
  'Photo edit': 'Edycja zdjęcia',
  'Photo edit analysis': 'Analiza edycji zdjęcia',
  'Product shot analysis': 'Analiza zdjęć produktów',
  'Prompt enrichment': 'Wzbogacenie promptu',
  'Prompt type': 'Rodzaj promptu',
  'Scene check': 'Sprawdzenie sceny',
  'Social opening posts': 'Pierwsze posty',
  'Social post format': 'Kolejny format posta',
  'Social post image plan': 'Plan obrazów do posta',
  'Social post layout': 'Układ posta',
  'Social post plan': 'Plan posta',
  'Social post refine': 'Dopracowanie posta',
  'Social post review': 'Korekta posta',
  'Style analysis': 'Analiza stylu',
  'Transparent background key colour': 'Kolor tła do wycięcia',
}

/** The log keeps the English name; a task of a recipe has the name that its maker gave it. */
export function taskName(label: string): string {
  if (currentLanguage.value !== 'pl') return label
  const [name = ''] = label.split(': ')
  return POLISH_NAMES[name] ?? label
}
