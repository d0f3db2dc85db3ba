/*
 * Builds small designs by hand and checks which quotes and statements move onto them, what lands
 * in which place, and when the answer is undefined because the slide keeps its own layout.
 * `placed` sends one slide and one design through `onPageForWords`, with a measurer that counts
 * letters instead of using fonts, so cases differ by their words, their places or what is drawn
 * beneath. The last test runs `layoutDeck` instead, since it is about warnings.
 */
import { expect, test } from 'vitest'
import type { SlideSpec } from '../../../../shared/slides/deck'
import { type SlideElement, type TextPara, usualPage } from '../../../../shared/slides/elements'
import { languagesIn } from '../../../../shared/slides/language'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { DesignFrame, PlaceLook } from '../../../../shared/slides/template-designs'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { layoutDeck } from '../layout-deck'
import type { TextMeasurer } from '../pieces/measurer'
import { onPageForWords } from './house-quotes'

const theme = pickDeckTheme({ theme: 'clarity' })
/** Each line takes 30 letters. */
const m = {
  text: (paras: TextPara[], _: number, { line }: { line: number }) => ({
    h: line * Math.ceil(runsText(paras.flatMap(({ runs }) => runs)).length / 30),
  }),
  width: () => 100,
} as unknown as TextMeasurer
const context = { m, theme, isLeftwards: false, languages: languagesIn([]) }

function placeOf(sample: string, size: number, h: number): PlaceLook {
  // Places share this corner unless a test moves one, so their roles come from order, size and
  // sample.
  const box = { x: 80, y: 120, w: 700, h }
  const level = { size, pitch: 1, face: {}, indent: 0, markAt: 0, before: 0, after: 0, bold: size < 30 }
  return { kind: 'text', name: '', mark: {}, box, outer: box, sample, levels: [level] }
}

const frame = { part: 'page', name: '', role: 'content' as const, under: [] }
const usual: TemplateFrame = { ...frame, title: { x: 40, y: 20, w: 880, h: 60 } }

/** In the design of these places, over what is drawn. */
function placed(more: Partial<SlideSpec>, places: PlaceLook[], under: SlideElement[] = [], content = usual) {
  const slide = { layout: 'quote', quote: 'Owls see me.', author: 'Bo Berg, miller', ...more } as SlideSpec
  const filled = new Map<string, DesignFrame>([['own', { frame: { ...frame, under }, places }]])
  const template = { fonts: { head: {}, body: {} }, content }
  // The design is registered for quotes alone, so a statement reaches it through the fallback in
  // `pageFor`.
  return onPageForWords(slide, { forWords: { quote: 'own' }, filled }, template, context)
}

test("a quote stands in the company's own place for one if it fits there, with its speaker's name in a line of its own as there", () => {
  const places = [placeOf('“THEY CAME BACK.”', 40, 160), placeOf('Ann Lee\nbaker', 18, 40)]
  // Two places, the larger first, are words and speaker. The sample in capitals turns the quote
  // into capitals, and the line break in the other sample replaces the comma after the name.
  expect(placed({}, places)?.places).toEqual([{ text: '“OWLS SEE ME.”' }, { text: 'Bo Berg\nmiller' }])
  const withDisc = placed({}, [...places, placeOf('AL', 18, 40)])
  expect(withDisc?.places?.at(-1)).toEqual({ text: 'BB' })
  // Size 9 is below the least size of 11, so this place stays empty. Counted as a third one, it
  // would make the first a title and push the quote into the place of size 18.
  const sources = placeOf('Abbreviations, references', 9, 40)
  expect(placed({}, [...places, sources])?.places).toEqual([
    { text: '“OWLS SEE ME.”' },
    { text: 'Bo Berg\nmiller' },
    {},
  ])
  // A title has no place here, and a background rules the page out. The long quote needs seven
  // lines, while words of size 40 may shrink no further than 24.
  const others = [{ title: 'Voices' }, { background: 'photo' }, { quote: 'Owls see me at night. '.repeat(9) }]
  expect(others.map(more => placed(more, places))).toEqual([undefined, undefined, undefined])

  const titled = [{ ...placeOf('Voices', 30, 60), kind: 'title' as const }, ...places]
  // Covers the whole title place, from 120 to 180, and is less than 2.5 times as high, so it
  // counts as drawn for a title.
  const band: SlideElement = { t: 'rect', x: 0, y: 110, w: 960, h: 80, fill: '#225544' }
  const titles = [placed({}, titled), placed({ title: 'Owls' }, titled, [band]), placed({}, titled, [band])]
  expect(titles.map(slide => slide?.title)).toEqual(['', 'Owls', 'Bo Berg, miller'])
  expect(titles[2]?.places).toEqual([{ text: '“OWLS SEE ME.”' }, {}])
  // Within 40 of the speaker's top edge and thinner than 8, this is a stroke that belongs to the
  // speaker. The name can't move up to the band then, which would be left without a title.
  const line: SlideElement = { t: 'rect', x: 80, y: 112, w: 60, h: 2, fill: '#225544' }
  expect(placed({}, titled, [band, line])).toBeUndefined()
  // At 440 it begins below the words, which end at 280, so the speaker can take it without any
  // band.
  const below = { ...placeOf('Occasion', 24, 40), kind: 'title' as const, box: { x: 80, y: 440, w: 700, h: 40 } }
  expect(placed({}, [below, ...places])?.title).toBe('Bo Berg, miller')
  // Its usual pages would show an empty one as well.
  const banded = { ...usual, under: [{ ...band, y: 0 }] }
  expect(placed({}, titled, [band, line], banded)?.title).toBe('')
})

test('a sentence takes the page for quotes only where nothing there waits for a speaker, and words beside a drawn mark have none', () => {
  const places = [placeOf('Quote', 40, 160), placeOf('Name', 18, 40)]
  // Starts at the left edge of the words and ends at 108, just above their top at 120, which makes
  // it a quotation mark by position and size.
  const mark: SlideElement = { t: 'draw', kind: 'svg', x: 80, y: 40, w: 90, h: 68, code: '' }
  const statement = { layout: 'statement', statement: 'Owls see more.' } as const
  expect(placed(statement, places)?.places).toEqual([{ text: 'Owls see more.' }, {}])
  // Beside that mark the sentence would read as something said, with or without a source.
  expect(placed(statement, places, [mark])).toBeUndefined()
  expect(placed({ ...statement, source: 'Field notes' }, places, [mark])).toBeUndefined()
  const titled = { ...statement, title: 'Result', source: 'Field notes' }
  const named = placed(titled, places)
  expect(placed(titled, places, [mark])).toBeUndefined()
  // With no mark and no place above the words, title and source share the lower place.
  expect(named?.places).toEqual([{ text: 'Owls see more.' }, { text: 'Result  ·  Field notes' }])
  expect(placed({}, places, [mark])?.places?.[0]).toEqual({ text: 'Owls see me.' })
})

test("nobody who asked for a statement hears that the title's place is empty on the page that the company has for one", () => {
  // Size 28 before 40 makes this the title although there are just two places, and nothing is
  // drawn for it, so it may stay empty.
  const title = { ...placeOf('Title', 28, 40), kind: 'title' as const, box: { x: 80, y: 440, w: 700, h: 40 } }
  const filled = new Map<string, DesignFrame>([['own', { frame, places: [title, placeOf('Statement', 40, 160)] }]])
  const warningsFor = (slide: SlideSpec) =>
    layoutDeck({ title: 'Owls', theme: 'clarity', slides: [slide] }, theme, new Map(), {
      page: usualPage,
      drawings: new Map(),
      html: new Map(),
      template: { fonts: { head: {}, body: {} }, content: usual },
      designs: { filled, forWords: { statement: 'own' } },
    }).warnings
  expect(warningsFor({ layout: 'statement', statement: 'Owls see more.' })).toEqual([])
  const chosen = { layout: 'design', design: 'own', title: '', places: [{ text: 'Owls see more.' }] } as const
  // The same design, chosen by the slide itself, does warn. The copy of `places` is needed because
  // `as const` made the array read-only.
  expect(warningsFor({ ...chosen, places: [...chosen.places] })).toEqual([expect.stringContaining('a title is empty')])
})
