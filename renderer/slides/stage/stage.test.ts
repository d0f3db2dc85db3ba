/*
 * Turns slides into markup with renderStage and reads it back as elements, so the checks are on
 * nodes, styles and attributes and not on strings. The first two tests share `els`, whose order
 * matters: a part is known by its index there. The others hand `stage` elements of their own, and
 * the page is never attached to the document.
 */
import { expect, test, vi } from 'vitest'
import { type SlideElement, usualPage } from '../../../shared/slides/elements'
import { deckThemes } from '../../../shared/slides/themes'
import { renderStage } from './stage'
import { takeWordsOff } from './words-of-charts'

vi.stubGlobal('tavrinSlides', { loadable: (address: string) => `loadable/${address}` })

const box = { x: 10, y: 20, w: 100, h: 50 }
/**
 * Ends an attribute and its tag, so a colour, run, mark or cell written as it stands would leave
 * an element with the id `out`.
 */
const attack = '"><b id="out">'
const els: SlideElement[] = [
  { t: 'image', ...box, src: 'tpl:logo.png', crop: [0.25, 0, 0.25, 0.5], tpl: true },
  { t: 'math', ...box, latex: 'x', size: 20, color: '#000000', tpl: true },
  {
    t: 'text',
    ...box,
    size: 18,
    line: 24,
    color: attack,
    paras: [{ runs: [{ text: attack }], bullet: true, mark: attack }],
  },
  { t: 'table', ...box, cols: [100], size: 12, pad: 4, rows: [{ cells: [`**${attack}**`], h: 20 }] },
  { t: 'video', ...box, src: 'clip' },
  { t: 'draw', ...box, kind: 'svg', code: '' },
]

function stage(partsOnly: boolean, shown = els, chinese?: string): HTMLElement {
  const page = document.createElement('div')
  page.innerHTML = renderStage(
    { els: shown },
    { theme: deckThemes.ink, page: usualPage, templateMedia: { 'logo.png': 'data:logo' }, partsOnly, chinese },
  )
  return page.firstElementChild as HTMLElement
}

test("a whole slide shows a template's picture by its crop, and a model's words only as words", () => {
  const whole = stage(false)
  const picture = whole.querySelector('img')
  // The crop leaves half the width and half the height: 100 / 0.5 = 200 wide, 50 / 0.5 = 100 high,
  // moved left by 0.25 × 200 = 50.
  expect([picture?.getAttribute('src'), picture?.style.left, picture?.style.width, picture?.style.height]).toEqual([
    'data:logo',
    '-50px',
    '200px',
    '100px',
  ])
  // One child for each element; markup that broke out of its place could add more.
  expect([whole.children.length, whole.querySelector('#out'), whole.querySelector('td')?.textContent]).toEqual([
    6,
    null,
    attack,
  ])
  expect(whole.querySelector('video + svg')).not.toBeNull()
})

test("for the file only the deck's own parts are drawn, on nothing and without a badge", () => {
  const parts = stage(true)
  // Places among all six elements, not among those drawn: what is skipped still counts.
  expect([...parts.children].map(part => part.getAttribute('data-part'))).toEqual(['4', '5'])
  expect([
    parts.style.background,
    parts.querySelector('svg'),
    parts.querySelector('video')?.getAttribute('src'),
  ]).toEqual(['', null, 'loadable/clip'])
})

test('the numbers of a chart are seen in the file, also those that a line of the grid is kept away from', () => {
  const series = [{ name: 'Ships', values: [12, 31, 64, 110, 145, 200] }]
  const chart = { type: 'line' as const, highlight: 'Ships', labels: ['A', 'B', 'C', 'D', 'E', 'F'], series }
  const page = stage(true, [{ t: 'chart', ...box, w: 600, h: 300, chart }])
  // Without such a number the next check would pass on an empty list.
  expect(page.querySelectorAll(`text[stroke="${deckThemes.ink.bg}"]`).length).toBeGreaterThan(0)
  // The fill must be read before it is painted over with the halo, else these words would come
  // back in the colour of the page.
  expect(takeWordsOff(page).filter(({ color }) => color === deckThemes.ink.bg)).toEqual([])
})

test('gradients of the same colours that run otherwise are two', () => {
  const fadeTo = (alpha: number): SlideElement => {
    // Both have the same colours and places; only the alphas are swapped, 1 to 0 and 0 to 1. With
    // one id for both, the second path would be filled by the first gradient.
    const stops = [1 - alpha, alpha].map((alpha, pos) => ({ pos, color: '#102030', alpha }))
    return { t: 'path', ...box, segs: [['M', 10, 20], ['L', 110, 70], ['Z']], grad: { angle: 90, stops } }
  }
  const ids = [...stage(false, [fadeTo(0), fadeTo(1)]).querySelectorAll('linearGradient')].map(({ id }) => id)
  expect(new Set(ids).size).toBe(2)
})

test('a slide tells its language only where that leaves its words as wide as they were measured', () => {
  const langOf = (text: string, ofDeck?: string) =>
    stage(false, [{ t: 'text', ...box, size: 18, line: 24, color: '#000000', paras: [{ runs: [{ text }] }] }], ofDeck)
      .lang
  expect(['我們的門', 'घर के पास', 'العمل في البيت'].map(text => langOf(text))).toEqual(['zh-TW', '', ''])
  // The deck's Chinese replaces only another Chinese, so English words stay English.
  expect([langOf('下雨我就等，'), langOf('下雨我就等，', 'zh-TW'), langOf('Rain', 'zh-TW')]).toEqual([
    'zh-CN',
    'zh-TW',
    'en-US',
  ])
})
