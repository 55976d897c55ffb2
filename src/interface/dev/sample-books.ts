/*
 * Holds three ready-made brand books for development, each a brand together with its texts, its
 * logo and a number of pictures. The brands are layered: the defaults of `sampleBrand` come first,
 * `BARE` overrides them, and the sample's own fields win over both. The tuple type promises at
 * least one entry, so the first can be read without a check for undefined.
 */
import type { BrandbookCopy } from '#shared/brandbook/brandbook-copy.ts'
import { NEUTRAL_SLIDERS } from '#shared/brands/brand-archetypes.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { sampleBrand } from './sample-brand.ts'
import { SAMPLE_LOGOS } from './sample-logos.ts'

/**
 * The logo is described twice and both places must agree. The two samples that carry SVG markup
 * also name a `logoSvgFileName` in their brand, while the short English one has neither and keeps
 * the null that `sampleBrand` sets.
 */
interface BookSample {
  /**
   * Patterns come from `sampleBrand` unless a sample replaces them. The Polish brand keeps the
   * five defaults with `terrazzo` chosen, the short one empties both the list and the choice, and
   * the drawn one chooses `terrazzo` and `waves`, which have to exist as ids in the default list.
   */
  brand: Brand
  /**
   * Null where the book has no written texts, as in the second and third samples, so whatever
   * shows a book has to cope without them.
   */
  copy: BrandbookCopy | null
  /**
   * The SVG markup itself, not a file name; the name stands in the brand.
   */
  logoSvg: string | null
  /** How many pictures of the library it gets. */
  pictures: number
}

/**
 * `sampleBrand` leaves these fields undefined, because it casts a partial object. Spreading this
 * first gives them definite empty values, such as null for `fonts`, which a sample then overrides
 * where it has something to say. The spread is shallow: samples that don't set their own `sliders`
 * or `ageRange` share the very same object and array, so changing one in place would change the
 * others as well.
 */
const BARE: Partial<Brand> = {
  companyDescription: '',
  targetAudience: '',
  ageRange: [25, 45],
  industry: '',
  archetype: '',
  archetypeScores: null,
  sliders: { ...NEUTRAL_SLIDERS },
  language: null,
  creativePlatform: null,
  brandSummary: null,
  description: null,
  fonts: null,
}

/**
 * These texts speak about the brand they are paired with below, so change them together. The
 * typography text names Lora and Work Sans, the fonts of that sample; the colour text speaks of
 * green, oat and coral, which are in the default palette of `sampleBrand`; and the rationale
 * argues for the `caregiver` archetype. Long words such as "Współodpowiedzialność" and letters
 * such as "ś" and "ż" make demands on line breaking and on the glyphs of a font.
 */
const POLISH_COPY: BrandbookCopy = {
  tagline: 'Najlepsze przetwory z ogrodów Dolnego Śląska',
  mission:
    'Przetwarzamy owoce i warzywa z niewielkich gospodarstw w dniu zbioru, żeby smak lata został w domach ludzi, którzy nie mają czasu gotować, ale wciąż chcą jeść prawdziwe jedzenie.',
  vision:
    'Chcemy, żeby w każdej spiżarni stał słoik, o którym wiadomo, kto go napełnił i z którego pola pochodzi.',
  values: [
    {
      name: 'Bezpretensjonalność',
      line: 'Mówimy wprost, co jest w słoiku, i nie dodajemy niczego, czego nie dodałaby babcia.',
    },
    {
      name: 'Sezonowość',
      line: 'Gotujemy tylko to, co właśnie dojrzało, nawet jeśli przez pół roku brakuje truskawek.',
    },
    { name: 'Współodpowiedzialność', line: 'Płacimy rolnikom z góry, bo ryzyko złej pogody jest wspólne.' },
    { name: 'Cierpliwość', line: 'Powidła smażymy trzy dni. Nie znamy krótszej drogi.' },
  ],
  voice: {
    summary: 'Ciepło i rzeczowo, jak sąsiadka, która zna się na rzeczy i nie musi tego udowadniać.',
    do: ['Nazywamy składniki po imieniu', 'Opowiadamy o ludziach z pola', 'Piszemy krótkimi zdaniami'],
    dont: ['Nie obiecujemy zdrowia', 'Nie używamy angielskich haseł', 'Nie krzyczymy promocjami'],
  },
  archetypeRationale:
    'Opiekun pasuje do marki, która karmi. Widać to w prostych opakowaniach, w uczciwych etykietach i w tym, że każdy słoik ma na spodzie numer telefonu do kuchni, a nie do infolinii.',
  typographyUsage:
    'Nagłówki w Lora prowadzą opowieść i mają dużo miejsca wokół siebie. Tekst w Work Sans zostaje mały i spokojny, także na etykietach.',
  colorUsage:
    'Zieleń zajmuje najwięcej miejsca, owsiany papier daje oddech, a koral pojawia się tylko tam, gdzie coś trzeba zrobić lub kupić.',
  logoRules: [
    'Wokół znaku zostaw miejsce równe wysokości pierwszej litery.',
    'Nie pomniejszaj znaku poniżej 18 mm w druku i 80 px na ekranie.',
    'Na zdjęciach używaj znaku tylko w bieli.',
    'Nie obracaj, nie rozciągaj i nie dodawaj cienia.',
  ],
  photographyDirection:
    'Światło z okna, drewniane stoły ze śladami użycia, ręce przy pracy. Jedzenie pokazujemy w trakcie robienia, nigdy na wystawie.',
  direction: {
    centralIdea: 'Lato, które ktoś dla ciebie zakręcił w słoiku.',
    signatureDevice:
      'Ręcznie rysowana obręcz przypominająca gumkę od weka otacza wszystko, co najważniejsze.',
    photographicSignature: 'Niskie boczne światło, ziarniste cienie i ciasne kadry z góry.',
    colorLogic: 'Kolor tła zmienia się z porą roku, a koral zawsze oznacza działanie.',
    typographyRole: 'Duże, spokojne nagłówki szeryfowe niosą głos, liczby są zawsze tabelaryczne.',
    humanEnergy: 'Ludzie są zajęci swoją pracą i nie patrzą w obiektyw.',
  },
}

/** A long Polish brand with everything, a short English one with hardly anything, and a drawn one with patterns. */
export const BOOK_SAMPLES: [BookSample, ...BookSample[]] = [
  {
    brand: sampleBrand({
      ...BARE,
      name: 'Spółdzielnia Przetwórcza Rękodzielników',
      language: 'Polski',
      industry: 'Przetwórstwo owocowo-warzywne',
      targetAudience:
        'Zapracowani mieszkańcy dużych miast, którzy czytają etykiety, kupują na targu, kiedy mogą, i szukają jedzenia bez dodatków.',
      brandSummary:
        'Spółdzielnia smaży konfitury i kisi warzywa z czterdziestu małych gospodarstw. Wszystko powstaje w jednej kuchni pod Świdnicą.',
      companyDescription: 'Spółdzielnia smaży konfitury i kisi warzywa z czterdziestu małych gospodarstw.',
      archetype: 'caregiver',
      sliders: {
        traditionInnovation: 18,
        playfulSerious: 55,
        approachableExclusive: 22,
        calmBold: 30,
        communityIndividual: 10,
        groundedVisionary: 35,
      },
      fonts: [
        {
          family: 'Lora',
          category: 'serif',
          source: 'google',
          reason: '',
          selected: true,
          body: { family: 'Work Sans', category: 'sans-serif', source: 'google' },
        },
      ],
      logoSvgFileName: 'logo.svg',
    }),
    copy: POLISH_COPY,
    logoSvg: SAMPLE_LOGOS.symbolBeside,
    pictures: 14,
  },
  {
    brand: sampleBrand({
      ...BARE,
      name: 'Oy',
      colors: [
        { hex: '#111827', name: 'Ink', role: 'dominant' },
        { hex: '#f59e0b', name: 'Amber', role: 'accent' },
      ],
      patterns: [],
      patternSelection: null,
      companyDescription: 'A bicycle bell.',
    }),
    copy: null,
    logoSvg: null,
    pictures: 0,
  },
  {
    brand: sampleBrand({
      ...BARE,
      name: 'Nordlys Studio',
      industry: 'Illustration',
      targetAudience: 'Publishers of books for children.',
      brandSummary: 'A studio that draws picture books with a northern light.',
      description: 'Cut paper, long shadows and a low sun. Every picture has one thing that glows.',
      companyDescription: 'A studio that draws picture books with a northern light.',
      patternSelection: ['terrazzo', 'waves'],
      fonts: [{ family: 'Abril Fatface', category: 'display', source: 'google', reason: '', selected: true }],
      logoSvgFileName: 'logo.svg',
    }),
    copy: null,
    logoSvg: SAMPLE_LOGOS.symbolAbove ?? SAMPLE_LOGOS.symbolBeside,
    pictures: 6,
  },
]
