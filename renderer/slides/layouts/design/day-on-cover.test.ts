/*
 * Fills a design made from an old cover slide and looks for the new date in all text that comes
 * out. `daysOn` gives one entry for each paragraph with the day, so the length of its result tells
 * how often it is said, and the value tells how that paragraph is aligned. Date boxes on other
 * slides, a typed date and a drawn one are varied in turn.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet } from '../../../../shared/office/template.fixture'
import { usualPage } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { TemplateFrames } from '../../../../shared/slides/template-frames'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { readDesigns } from '../../template/designs/read-designs'
import { design, paint } from '../../template/template.fixture'
import { layoutDeck } from '../layout-deck'

test("a cover on the company's own slide says the day once: as the old one stood, in its words, or where it is drawn", async () => {
  const texts = [placeholder('ctrTitle', [40, 80, 500, 90], 'Old owls'), placeholder('body', [40, 200, 500, 90], 'Ann')]
  const xml = sheet('sld', [...texts, placeholder('dt', [40, 480, 200, 20], '3 May 2026')])
  // The old slide's date is not among the places, so the deck cannot fill it as one of them.
  const places = [
    { kind: 'title' as const, order: 0, letters: 30 },
    { kind: 'text' as const, order: 1, letters: 90 },
  ]
  // Right alignment comes from the layout's date alone and so marks a day that stands as the old
  // one did.
  const atRight = placeholder('dt').replace('<a:p>', '<a:lstStyle><a:lvl1pPr algn="r"/></a:lstStyle><a:p>')
  const parts = {
    ...design('m', { title: [placeholder('ctrTitle'), atRight] }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [{ part: 's1', layout: 'm/title', rels: {}, xml }],
    media: {},
    designs: [{ name: 'slide 1', part: 'm/title', slide: 's1', places }],
  }
  const filled = await readDesigns(parts, { names: ['slide 1'], frames: {}, page: usualPage }, paint)
  const date = { x: 700, y: 500, w: 200, h: 20, words: '3 May 2026' }
  const daysOn = (bullets: string[], onOthers?: typeof date, drawn?: string) => {
    // This frame is for content slides, not the cover; its date box must not change where the
    // cover has its day.
    const content = { part: 'm/obj', name: '', role: 'content' as const, under: [], date: onOthers }
    const template: TemplateFrames = { fonts: { head: {}, body: {} }, content }
    const cover = { layout: 'design' as const, design: 'slide 1', title: 'Mice', date: '4 June 2027' }
    const elements = drawn ? [{ type: 'text' as const, text: drawn, x: 40, y: 400, w: 300, h: 30 }] : undefined
    const deck = { title: 'Mice', theme: 'clarity' as const, slides: [{ ...cover, places: [{ bullets }], elements }] }
    const options = { page: usualPage, drawings: new Map(), html: new Map(), template, designs: { filled } }
    const [slide] = layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides
    const said = slide?.els.flatMap(one => (one.t === 'text' ? one.paras : []))
    // The dot accepts whatever single character stands between month and year. A paragraph without
    // the day adds nothing, while one without alignment adds an empty string, so it still counts.
    return said?.flatMap(({ runs, align }) => (/June.2027/.test(runsText(runs)) ? (align ?? '') : []))
  }
  const typed = [daysOn(['Bo', '4 June 2027'], date), daysOn(['Bo', 'Barn'], date, '4 June 2027')]
  // Untyped, the day comes once, aligned right. Typed in a bullet or drawn, it comes once too, but
  // without that alignment, so no second one was added.
  expect([daysOn(['Bo', 'Barn'], date), daysOn(['Bo', 'Barn']), ...typed]).toEqual([['r'], ['r'], [''], ['']])
})
