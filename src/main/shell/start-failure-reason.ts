/*
 * Turns whatever made a start fail into a sentence in English and one in Polish. The error's text
 * is matched against the known failures, and the wording found for its key is laid over a general
 * fallback, so both languages are filled in even for an unknown error.
 */
import { errorText } from '#main/core/error-text.ts'
import { recogniseFailure, type FailureKey } from '#shared/failures.ts'

/**
 * Both languages are required here, while the table below may give just one.
 */
interface StartFailureReason {
  en: string
  pl: string
}

/**
 * Exported because the start dialog compares its reason with these sentences, to leave out the
 * claim that the data is untouched.
 */
export const DAMAGED_DATA: StartFailureReason = {
  en: "The file with Lunet's data is damaged. Your images are untouched.",
  pl: 'Plik z danymi Lunet jest uszkodzony. Twoje obrazy są nienaruszone.',
}

/** The window, which knows the Polish sentences, isn't there when a start fails. English is worded anew where it helps. */
const REASONS: Partial<Record<FailureKey, Partial<StartFailureReason>>> = {
  'errors.disk.damaged': DAMAGED_DATA,
  'errors.disk.busy': {
    en: "Another program is using the file with Lunet's data. Close that program, then try again.",
    pl: 'Inny program używa pliku z danymi Lunet. Zamknij ten program i spróbuj ponownie.',
  },
  'errors.disk.full': { pl: 'Na dysku nie ma już miejsca. Usuń niepotrzebne pliki i spróbuj ponownie.' },
  'errors.disk.readOnly': { pl: 'Dysk jest tylko do odczytu: niczego nie da się na nim zapisać.' },
  'errors.disk.forbidden': { pl: 'Lunet nie ma uprawnień do odczytu lub zapisu w folderze z danymi.' },
  'errors.disk.failing': {
    pl: 'Nie udało się odczytać dysku ani na nim zapisać. Sprawdź, czy jest podłączony i ma wolne miejsce.',
  },
  'errors.start.noAnswer': {
    pl: 'Lunet jest już uruchomiony, ale nie odpowiada. Zakończ jego działanie albo uruchom komputer ponownie.',
  },
  'errors.start.noBrowser': {
    pl: 'Nie znaleziono przeglądarki, która mogłaby wyświetlić okna. Zainstaluj Chromium, Google Chrome lub Microsoft Edge albo wskaż inną w zmiennej LUNET_BROWSER.',
  },
  'errors.start.browserFailed': { pl: 'Nie uruchomiła się przeglądarka, która wyświetla okna.' },
  'errors.start.browserEnded': { pl: 'Przeglądarka, która wyświetla okna, zakończyła działanie.' },
}

/** What only a mistake in the program brings about stays in its own words: they are for whoever mends it. */
export function startFailureReason(error: unknown): StartFailureReason {
  // An error without a usable text is shown as its string form, so the sentence isn't left empty
  // by that.
  const sentence = errorText(error) || String(error)
  // For an unknown failure the key is undefined, the lookup finds nothing, and the spread below
  // adds nothing.
  const known = REASONS[recogniseFailure(sentence)?.key as FailureKey]
  // The order matters, as later entries win. `errors.disk.full` has only `pl`, so English keeps
  // the original sentence; `errors.disk.busy` replaces both.
  return { en: sentence, pl: `Komunikat błędu: ${sentence}`, ...known }
}
