/*
 * Holds the stock phrases that `writeCopy` in post-copy.ts falls back on, sorted by trade and
 * language. A brief that yields no headline gets one picked from `POST_IDEAS`, and the same entry
 * then supplies the line, the call to action and the label. A headline that comes from the brief
 * takes its company from `COMPANIONS` instead, unless it equals a stock headline of that trade and
 * language. The entry is found again by comparing headline strings, so two ideas in one list must
 * not share a headline.
 */
import type { Trade } from '../brand-models/trades.ts'
import type { Language } from '../brand-models/known-brand.ts'

/** What somebody who writes posts would say for a trade when nobody has told them what. */
export interface PostIdea {
  /**
   * Also feeds the big word of a post: `shortWord` takes the shortest word of four letters or
   * more, so "Still warm at ten" gives "Warm" when the brief holds no number.
   */
  headline: string
  /**
   * Gives way to a second quotation or a detail from the brief. When the brief holds facts, it is
   * left out even if neither is there.
   */
  line: string
  /**
   * Replaced only by a third quotation in the brief.
   */
  cta: string
  /**
   * Replaced when `offerIn` finds something in the brief.
   */
  label: string
}

/**
 * Has no headline because it joins one that already exists.
 */
type Companion = Omit<PostIdea, 'headline'>

/**
 * Takes four strings in a fixed order, so two that are swapped still compile: the line comes
 * second, the call to action third, the label last.
 */
const idea = (headline: string, line: string, cta: string, label: string): PostIdea => ({
  headline,
  line,
  cta,
  label,
})

/**
 * The tuple type demands at least one idea in each list, so a pick can't come up empty. A trade or
 * language left out is a compile error: a new trade needs a list for each language.
 */
export const POST_IDEAS: Record<Trade['name'], Record<Language, readonly [PostIdea, ...PostIdea[]]>> = {
  food: {
    en: [
      idea('Still warm at ten', 'Come before the shelf is empty.', 'Come early', 'Today'),
      idea('The end piece is the best', 'We keep it for whoever asks.', 'Ask for it', 'Our secret'),
    ],
    pl: [
      idea('Jeszcze ciepłe o dziesiątej', 'Przyjdź, zanim półka będzie pusta.', 'Wpadnij rano', 'Dziś'),
      idea('Piętka jest najlepsza', 'Odkładamy ją dla tych, którzy zapytają.', 'Zapytaj o nią', 'Na ucho'),
    ],
  },
  care: {
    en: [
      idea('Your skin had a long day', 'Give it ten quiet minutes.', 'Slow down', 'Tonight'),
      idea('One drop does the work', 'The rest of the bottle is patience.', 'Try a drop', 'Less is more'),
    ],
    pl: [
      idea('Twoja skóra miała długi dzień', 'Podaruj jej dziesięć cichych minut.', 'Zwolnij', 'Wieczorem'),
      idea('Jedna kropla wystarczy', 'Reszta butelki to cierpliwość.', 'Wypróbuj', 'Mniej to więcej'),
    ],
  },
  clothes: {
    en: [
      idea('Cut once, worn for years', 'That is why we measure again.', 'Try it on', 'New cut'),
      idea('The pocket comes first', 'Everything else is sewn around it.', 'See inside', 'A detail'),
    ],
    pl: [
      idea('Skrojone raz, noszone latami', 'Dlatego mierzymy jeszcze raz.', 'Przymierz', 'Nowy krój'),
      idea('Najpierw kieszeń', 'Cała reszta powstaje wokół niej.', 'Zajrzyj do środka', 'Detal'),
    ],
  },
  software: {
    en: [
      idea('One list. Nothing else.', 'Monday has just become shorter.', 'Try it', 'New'),
      idea('Close the other tabs', 'You will not need them today.', 'Open one', 'Monday'),
    ],
    pl: [
      idea('Jedna lista. Nic więcej.', 'Poniedziałek właśnie się skrócił.', 'Wypróbuj', 'Nowość'),
      idea('Zamknij pozostałe karty', 'Dziś nie będą potrzebne.', 'Otwórz jedną', 'Poniedziałek'),
    ],
  },
  places: {
    en: [
      idea('The door is already open', 'Leave your calendar outside.', 'Come in', 'This week'),
      idea('Stay until the light goes', 'Nobody here looks at the clock.', 'Save a place', 'Tonight'),
    ],
    pl: [
      idea('Drzwi są już otwarte', 'Kalendarz zostaw na zewnątrz.', 'Wejdź', 'W tym tygodniu'),
      idea('Zostań, aż zgaśnie światło', 'Tu nikt nie patrzy na zegar.', 'Zajmij miejsce', 'Dziś'),
    ],
  },
  building: {
    en: [
      idea('Measured twice, built once', 'The dust leaves with us.', 'Ask us', 'On site'),
      idea('You will only notice the quiet', 'Good work makes no noise afterwards.', 'Call us', 'Done'),
    ],
    pl: [
      idea('Dwa razy zmierzone, raz zbudowane', 'Kurz zabieramy ze sobą.', 'Zapytaj nas', 'Na budowie'),
      idea('Zauważysz tylko ciszę', 'Dobra robota potem nie hałasuje.', 'Zadzwoń', 'Gotowe'),
    ],
  },
  advice: {
    en: [
      idea('Bring the question you avoid', 'We start exactly there.', 'Book an hour', 'This month'),
      idea('Half of it is listening', 'The other half fits on one page.', 'Tell us', 'Quietly'),
    ],
    pl: [
      idea(
        'Przynieś pytanie, którego unikasz',
        'Zaczniemy właśnie od niego.',
        'Umów godzinę',
        'W tym miesiącu',
      ),
      idea('Połowa pracy to słuchanie', 'Druga połowa mieści się na kartce.', 'Opowiedz', 'Spokojnie'),
    ],
  },
  making: {
    en: [
      idea('Better with every scratch', 'So please use it every day.', 'See how', 'By hand'),
      idea('Made slowly, used daily', 'The tool marks are meant to stay.', 'Look closer', 'Workshop'),
    ],
    pl: [
      idea('Z każdą rysą ładniejsze', 'Dlatego używaj codziennie.', 'Zobacz jak', 'Ręczna robota'),
      idea('Robione powoli, używane co dzień', 'Ślady narzędzi zostają.', 'Przyjrzyj się', 'Warsztat'),
    ],
  },
}

/** What goes with every headline that people think of themselves. */
export const COMPANIONS: Record<Language, readonly [Companion, ...Companion[]]> = {
  en: [
    { line: 'Come and see for yourself.', cta: 'See more', label: 'Good to know' },
    { line: 'Ask us about it.', cta: 'Ask us', label: 'From us' },
    { line: 'We look forward to you.', cta: 'Join us', label: 'For you' },
  ],
  pl: [
    { line: 'Przyjdź i przekonaj się.', cta: 'Zobacz', label: 'Warto wiedzieć' },
    { line: 'Zapytaj nas o szczegóły.', cta: 'Zapytaj', label: 'Od nas' },
    { line: 'Czekamy na Ciebie.', cta: 'Dołącz', label: 'Dla Ciebie' },
  ],
}
