import { expect, test } from 'vitest'
import { contrast } from '../../../../shared/slides/colors'
import { type SlideElement, usualPage } from '../../../../shared/slides/elements'
import type { PathSegment } from '../../../../shared/slides/paths'
import { type DeckTheme, deckThemes } from '../../../../shared/slides/themes'
import { layoutDeck } from '../layout-deck'

test('in boxes with bars, the better side has the first colour or a stronger one, and headings that a house has alike stay so', () => {
  const [red, green] = ['#C4122F', '#2F6F3F']
  const panel = { fills: ['#FFFFFF'], edge: { side: 'top' as const, size: 6, colors: [red, green] } }
  const sideBoxes = { ...panel, heads: [red, red] }
  const usual: DeckTheme = { ...deckThemes.clarity, sideBoxes, subhead: { color: red, bold: true, font: 'body' } }
  const colorsWith = (good?: true, theme = usual) => {
    const columns = ['Rent', 'Buy'].map((heading, i) => ({ heading, points: ['Cheap'], ...(i > 0 && { good }) }))
    const slides = [{ layout: 'comparison' as const, title: 'Which one', columns }]
    const options = { page: usualPage, drawings: new Map(), html: new Map() }
    const [slide] = layoutDeck({ title: 'Owls', theme: 'clarity', slides }, theme, new Map(), options).slides
    const colorsOf = (name: string, colorOf: (one: SlideElement) => unknown) =>
      slide?.els.filter(one => 'name' in one && one.name === name).map(colorOf)
    return [
      colorsOf('Edge', one => one.t === 'rect' && one.fill),
      colorsOf('Heading', one => one.t === 'text' && one.color),
    ]
  }
  expect(colorsWith(true)).toEqual([
    [green, red],
    [red, red],
  ])
  expect(colorsWith()).toEqual([
    [red, green],
    [red, red],
  ])
  // The eye goes to the stronger one, whichever is first.
  const pale = { ...panel, edge: { ...panel.edge, colors: ['#DDDDDD'] } }
  const [bars] = colorsWith(true, { ...usual, panel: pale, sideBoxes: { ...pale, heads: [] } })
  expect(bars).toEqual(['#DDDDDD', usual.muted])
})

test("of a house's bars over what is compared, only that of the better side has its full colour, the first one, and none has another at its side", () => {
  const bar = { fill: '#203040', ink: '#FFFFFF', inTurns: ['#203040', '#C4122F'] }
  const edge = { side: 'left' as const, size: 6, colors: ['#C4122F'] }
  const theme: DeckTheme = { ...deckThemes.clarity, bar, panel: { fills: ['#EEEEEE'], edge } }
  const columns = [
    { heading: 'Rent', points: ['Cheap'] },
    { heading: 'Buy', points: ['Ours'], good: true as const },
  ]
  const slides = [{ layout: 'comparison' as const, title: 'Which one', columns }]
  const options = { page: usualPage, drawings: new Map(), html: new Map() }
  const [slide] = layoutDeck({ title: 'Owls', theme: 'clarity', slides }, theme, new Map(), options).slides
  const boxes = slide?.els.flatMap(one => (one.t === 'rect' ? [one] : [])) ?? []
  const [rent = '', buy = ''] = boxes.flatMap(({ name, fill }) => (name === 'Heading Bar' && fill ? [fill] : []))
  const inks = slide?.els.flatMap(one => (one.t === 'text' && one.name === 'Heading' ? [one.color] : []))
  expect(buy).toBe(bar.fill)
  expect(contrast(rent, theme.bg)).toBeLessThan(2)
  expect(contrast(inks?.[0] ?? rent, rent)).toBeGreaterThan(4.5)
  expect(boxes.filter(({ stroke, name }) => stroke || name === 'Edge')).toEqual([])
  // A dull second one steps back as it is, and the headings stand as the house has them.
  const dull = { ...bar, inTurns: ['#0F6C9A', '#5B7688'], words: { align: 'l' as const, bold: true } }
  const inDull = layoutDeck({ title: 'Owls', theme: 'clarity', slides }, { ...theme, bar: dull }, new Map(), options)
  const heads = inDull.slides[0]?.els.filter(({ name }) => /^Heading/.test(name ?? ''))
  expect(heads).toMatchObject([{ fill: '#5B7688' }, { bold: true, paras: [{ align: 'l' }] }, { fill: bar.fill }, {}])
  // They begin where the words below them do.
  const points = inDull.slides[0]?.els.filter(({ name }) => name === 'Points')
  expect(heads?.[1]).toMatchObject({ x: points?.[0] && 'x' in points[0] && points[0].x })
  // A grey first one is for the worse side, and a bar ends as round as its box.
  const grey = { ...bar, fill: '#C4122F', inTurns: ['#B9B3C2', '#C4122F'] }
  const round = { ...theme, bar: grey, panel: { fills: ['#EEEEEE'], radius: 12 } }
  const [own] = layoutDeck({ title: 'Owls', theme: 'clarity', slides }, round, new Map(), options).slides
  const bars = own?.els.filter(({ name }) => name === 'Heading Bar')
  const preset = { name: 'round2SameRect' }
  expect(bars).toMatchObject(grey.inTurns.map(fill => ({ fill, preset })))
  // Nobody takes what is red for the better one beside a green, also a dull one.
  const signal = { ...bar, fill: '#C4122F', inTurns: ['#2F6B5E', '#C4122F'] }
  const [told] = layoutDeck(
    { title: 'Owls', theme: 'clarity', slides },
    { ...theme, bar: signal },
    new Map(),
    options,
  ).slides
  expect(told?.els.filter(({ name }) => name === 'Heading Bar')[1]).toMatchObject({ fill: '#2F6B5E' })
})

test.each([60, 300])('the edge of a box drawn by hand, %d high there, wavers, but not into the words', size => {
  const outline: PathSegment[] = [
    ['M', 0, 0],
    ['L', 0.5 * size, 0.1 * size],
    ['L', size, 0],
    ['L', size, size],
    ['L', 0, size],
    ['Z'],
  ]
  const panel = { fills: ['#FFFFFF'], stroke: '#C4122F', outline: { w: size, h: size, outline } }
  const columns = ['Rent', 'Buy'].map(heading => ({ heading, points: ['Cheap'] }))
  const slides = [{ layout: 'comparison' as const, title: 'Which one', columns }]
  const options = { page: usualPage, drawings: new Map(), html: new Map() }
  const theme: DeckTheme = { ...deckThemes.clarity, panel }
  const [slide] = layoutDeck({ title: 'Owls', theme: 'clarity', slides }, theme, new Map(), options).slides
  const [box] = slide?.els.flatMap(one => (one.t === 'path' ? [one] : [])) ?? []
  const [, , lowest = 0] = box?.segs[1] ?? []
  const depth = lowest - (box?.y ?? 0)
  expect(depth).toBeGreaterThan(4)
  expect(depth).toBeLessThan(10)
})

test("what is compared on a company's page itself begins where all its words do, however little it is", () => {
  const theme: DeckTheme = { ...deckThemes.clarity, isOpen: true }
  const columns = ['Rent', 'Buy'].map(heading => ({ heading, points: ['Cheap'] }))
  const slides = [{ layout: 'comparison' as const, title: 'Which one', columns }]
  const title = { x: 60, y: 30, w: 840, h: 50, size: 28 }
  const content = { part: '', name: '', role: 'content' as const, title, body: { x: 60, y: 120, w: 840, h: 360 } }
  const template = { fonts: { head: {}, body: {} }, content: { ...content, under: [], theme } }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template }
  const [slide] = layoutDeck({ title: 'Owls', theme: 'clarity', slides }, theme, new Map(), options).slides
  const heading = slide?.els.find(one => 'name' in one && one.name === 'Heading')
  expect(heading).toMatchObject({ y: 120 })
})
