import { expect, test } from 'vitest'
import type { SlideSpec } from '../../../../shared/slides/deck'
import type { SlideElement, TextPara } from '../../../../shared/slides/elements'
import { languagesIn } from '../../../../shared/slides/language'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { DesignFrame, PlaceLook } from '../../../../shared/slides/template-designs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import type { TextMeasurer } from '../pieces/measurer'
import { asHouseQuote } from './house-quotes'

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
  const box = { x: 80, y: 120, w: 700, h }
  const level = { size, pitch: 1, face: {}, indent: 0, markAt: 0, before: 0, after: 0, bold: size < 30 }
  return { kind: 'text', name: '', mark: {}, box, outer: box, sample, levels: [level] }
}

test("a quote stands in the company's own place for one if it fits there, with its speaker's name in a line of its own as there", () => {
  const frame = { part: 'page', name: '', role: 'content' as const, under: [] }
  const places = [placeOf('“THEY CAME BACK.”', 40, 160), placeOf('Ann Lee\nbaker', 18, 40)]
  const filled = new Map<string, DesignFrame>([['own', { frame, places }]])
  const placed = (more: Partial<SlideSpec> = {}) => {
    const slide = { layout: 'quote', quote: 'Owls see me.', author: 'Bo Berg, miller', ...more } as SlideSpec
    return asHouseQuote(slide, { quote: 'own', filled }, context)?.places
  }
  expect(placed()).toEqual([{ text: '“OWLS SEE ME.”' }, { text: 'Bo Berg\nmiller' }])
  const others = [{ title: 'Voices' }, { background: 'photo' }, { quote: 'Owls see me at night. '.repeat(9) }]
  expect(others.map(placed)).toEqual([undefined, undefined, undefined])

  const titled = (under: SlideElement[], more: Partial<SlideSpec> = {}) => {
    const own = {
      frame: { ...frame, under },
      places: [{ ...placeOf('Voices', 30, 60), kind: 'title' as const }, ...places],
    }
    const slide = { layout: 'quote', quote: 'Owls see me.', author: 'Bo Berg', ...more } as SlideSpec
    return asHouseQuote(slide, { quote: 'own', filled: new Map([['own', own]]) }, context)?.title
  }
  const band: SlideElement = { t: 'rect', x: 0, y: 110, w: 960, h: 80, fill: '#225544' }
  expect([titled([]), titled([band], { title: 'Owls' }), titled([band])]).toEqual(['', 'Owls', undefined])
})
