/** Writes a whole book's text in the language that the brand speaks. */
export function replyAsBookWriter(user: string): string {
  const name = /^Brand: ([^·.\n]+)/m.exec(user)?.[1]?.trim() ?? 'Our brand'
  const isPolish = /^Language: (?:pl|pol)/im.test(user) || /[ąęłńśźż]/i.test(user)
  const copy = isPolish ? polishCopy(name) : englishCopy(name)
  return JSON.stringify(user.includes('Saved creative platform') ? copy : { ...copy, direction: undefined })
}

function englishCopy(name: string) {
  return {
    tagline: 'Made slowly, kept for long',
    mission: `${name} makes everyday things with care, for people who would rather own one good thing than five that break.`,
    vision:
      'A neighbourhood where repairing is as normal as buying, and every object has somebody who knows it.',
    values: [
      { name: 'Patience', line: 'We finish a thing when it is right, not when the week is over.' },
      { name: 'Plain words', line: 'We say what something is made of and what it costs to make.' },
      { name: 'Closeness', line: 'We work with people whose workshops we can visit.' },
      { name: 'Care', line: 'What we sell comes back to us when it needs mending.' },
    ],
    voice: {
      summary: 'Calm and concrete, like somebody who knows the trade and has nothing to prove.',
      do: ['Name the material', 'Write short sentences', 'Admit what we do not know'],
      dont: ['Promise a better life', 'Use three words for one', 'Hurry anybody'],
    },
    archetypeRationale: `${name} earns trust by doing. The archetype shows in simple packaging, in honest labels and in the time that we take for questions.`,
    typographyUsage:
      'The heading face speaks first and gets room around it. The body face stays small and quiet, on labels as well.',
    colorUsage: 'The dominant colour covers most of a surface. The accent marks the one thing to do next.',
    logoRules: [
      'Keep the height of the first letter free on every side.',
      'Never print the mark smaller than 18 mm.',
      'On photographs the mark is white.',
      'Do not turn, stretch or outline it.',
    ],
    photographyDirection:
      'Window light, used tables, hands at work. Things are shown in the making, never on display.',
    direction: {
      centralIdea: 'Every object carries the trace of the hand that made it.',
      signatureDevice:
        'A single unbroken line leads through all layouts, as if drawn without lifting the pencil.',
      photographicSignature: 'Low side light, long shadows and close views from above.',
      colorLogic: 'Grounds change with the season, the accent always means an action.',
      typographyRole: 'Large calm headings carry the voice, figures stand in columns.',
      humanEnergy: 'People are busy with their work and do not look at us.',
    },
  }
}

function polishCopy(name: string) {
  return {
    tagline: 'Robione powoli, na długo',
    mission: `${name} robi codzienne rzeczy z uwagą, dla ludzi, którzy wolą mieć jedną dobrą niż pięć na chwilę.`,
    vision: 'Okolica, w której naprawianie jest tak samo zwyczajne jak kupowanie.',
    values: [
      { name: 'Cierpliwość', line: 'Kończymy, kiedy rzecz jest gotowa, a nie kiedy kończy się tydzień.' },
      { name: 'Proste słowa', line: 'Mówimy, z czego coś jest i ile kosztuje jego zrobienie.' },
      { name: 'Bliskość', line: 'Pracujemy z ludźmi, których warsztaty możemy odwiedzić.' },
      { name: 'Troska', line: 'To, co sprzedajemy, wraca do nas do naprawy.' },
    ],
    voice: {
      summary: 'Spokojnie i konkretnie, jak ktoś, kto zna się na rzeczy.',
      do: ['Nazywamy materiał', 'Piszemy krótko', 'Przyznajemy, czego nie wiemy'],
      dont: ['Nie obiecujemy lepszego życia', 'Nie mówimy okrężnie', 'Nikogo nie poganiamy'],
    },
    archetypeRationale: `${name} zdobywa zaufanie działaniem. Widać to w prostych opakowaniach i uczciwych etykietach.`,
    typographyUsage: 'Font nagłówków mówi pierwszy i ma wokół siebie miejsce. Tekst zostaje mały i spokojny.',
    colorUsage: 'Kolor dominujący zajmuje najwięcej miejsca, akcent wskazuje jedną rzecz do zrobienia.',
    logoRules: [
      'Z każdej strony zostaw miejsce równe wysokości pierwszej litery.',
      'Nie drukuj znaku mniejszego niż 18 mm.',
      'Na zdjęciach znak jest biały.',
      'Nie obracaj go i nie rozciągaj.',
    ],
    photographyDirection: 'Światło z okna, używane stoły, ręce przy pracy.',
    direction: {
      centralIdea: 'Każdy przedmiot nosi ślad ręki, która go zrobiła.',
      signatureDevice: 'Jedna nieprzerwana linia prowadzi przez wszystkie układy.',
      photographicSignature: 'Niskie boczne światło i ciasne kadry z góry.',
      colorLogic: 'Tła zmieniają się z porą roku, akcent zawsze oznacza działanie.',
      typographyRole: 'Duże, spokojne nagłówki niosą głos.',
      humanEnergy: 'Ludzie są zajęci pracą i nie patrzą na nas.',
    },
  }
}

/** Turns the page to the accent colour and writes the wish on it, so that everybody sees what has changed. */
export function replyAsBookDesigner(user: string): string {
  const [, instruction = '', page = ''] =
    /\nInstruction:\n([\s\S]*?)\n\nCurrent page:\n([\s\S]*)$/.exec(user) ?? []
  const rule =
    '.bb-wish { position: absolute; right: 64px; bottom: 72px; max-width: 420px; padding: 20px 28px; background: var(--bb-accent); color: var(--bb-paper); font-family: var(--bb-head); font-size: 26px; }'
  const wish = instruction.replaceAll(/[<&]/g, '').slice(0, 80)
  return page
    .replace('</style>', `${rule}\n</style>`)
    .replace(/<\/section>\s*$/, `<p class="bb-wish">${wish}</p></section>`)
}
