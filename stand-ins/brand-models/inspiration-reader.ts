/*
 * Answers for a reader of reference images without looking at what they show: the image strings
 * serve only as a seed that picks one of two prepared styles. The system prompt decides nothing
 * but the language of the description.
 */
import { seeded } from '../seeded.ts'

/** The same images always have the same style. */
export function replyAsInspirationReader(_user: string, system: string, images: readonly string[]): string {
  // The strings are joined in the order in which they arrive, so the same images in another order
  // form another seed and may get the other style.
  const { en, pl, sheet, motifs } = seeded(images.join()).pick(STYLES)
  // Only vibe exists in both languages. The sheet and the motifs stay English even when the style
  // is asked for in Polish, so text added to them should be English too.
  return JSON.stringify({ vibe: /the style in Polish/.test(system) ? pl : en, sheet, motifs })
}

/**
 * Each style describes one medium throughout: its vibe and the four pictures of its sheet
 * (surface, light, specimen, framing) repeat the same light, edges and empty space, so a change to
 * one of them belongs in the others as well. Adding or moving a style can change what images
 * already known are answered with.
 */
const STYLES = [
  {
    en: 'Close photographs on film with a fine grain, taken by hand in low side light. Long soft shadows, worn surfaces, edges that slip out of focus. Plain settings and a lot of empty room. Unhurried and tactile: things are shown in use, never on display.',
    pl: 'Fotografie z bliska na filmie o drobnym ziarnie, z ręki, w niskim bocznym świetle. Długie, miękkie cienie, powierzchnie ze śladami użycia, krawędzie uciekające z ostrości. Proste tło i dużo wolnego miejsca. Niespiesznie i namacalnie: rzeczy są w użyciu, nigdy na wystawie.',
    sheet: {
      surface:
        'A macro of worn linen over bare wood in raking light: every thread throws a small shadow, film grain lies over the soft highlights, and the weave falls out of focus towards the back.',
      lightForm:
        'A matt sphere, a cube and a draped cloth on a plain table, photographed on film in one low light from the left. Long soft shadows, dark sides that keep their detail.',
      specimen:
        'A wooden stool with a folded blanket on it against a bare plaster wall, photographed close and a little from above in low side light.',
      framing:
        'Three plain blocks in the lower third, the largest one cropped by the edge, seen from the height of a table. Two thirds of the frame stay empty.',
    },
    motifs: ['hands', 'ceramic cups', 'window frames'],
  },
  {
    en: 'Gouache illustration on rough paper, with dry brush edges and layers that overlap. Large simple shapes as if cut with scissors, few details, no outlines. Flat light and one hard shadow. Wide margins and a slight tilt give it a playful rhythm made by hand, close to old picture books.',
    pl: 'Ilustracja gwaszem na szorstkim papierze, z suchym śladem pędzla i nakładającymi się warstwami. Duże, proste kształty jak wycięte nożyczkami, mało szczegółów, bez konturów. Płaskie światło i jeden twardy cień. Szerokie marginesy i lekki przechył: zabawnie i ręcznie, jak w dawnych książkach z obrazkami.',
    sheet: {
      surface:
        'A macro of gouache on rough paper where a dry brushstroke crosses a filled area and the edge of a flat shadow: the paper shows through the stroke, and one layer lies visibly over the other.',
      lightForm:
        'A sphere, a cube and a draped cloth painted in gouache on a plain ground. Flat areas without outlines, one hard-edged shadow that falls to the right.',
      specimen:
        'A watering can on a low wall, painted in a few large gouache shapes with dry edges and one hard shadow.',
      framing:
        'Four simple cut shapes, slightly tilted, gathered left of the centre. Wide empty margins on all sides, seen straight from the front.',
    },
    motifs: ['birds', 'leaves'],
  },
] as const
