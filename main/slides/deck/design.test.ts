/*
 * Checks how normalizeSlide reads slides that fill the places of a template's page, with two
 * made-up pages in place of a real template. The same slides are also read without pages, which
 * shows what becomes of them once their deck has left the template. read() gathers errors and
 * remarks, so a test can tell a refusal from a mere remark.
 */
import { expect, test } from 'vitest'
import { usualPage } from '../../../shared/slides/elements'
import type { PagePlace, TemplatePage } from '../../../shared/slides/template-pages'
import { normalizeSlide } from './slide'

const place = (kind: PagePlace['kind'], isFoot?: true): PagePlace => ({
  kind,
  order: 0,
  says: '',
  letters: 40,
  box: usualPage,
  isFoot,
})
/**
 * Each page begins with a title and ends with a line at the foot, so 'slide 3' has three places
 * besides its title: text, chart and foot.
 */
const page = (name: string, ...kinds: PagePlace['kind'][]): TemplatePage => ({
  name,
  part: name,
  layout: name,
  places: [place('title'), ...kinds.map(kind => place(kind)), place('text', true)],
})
const pages = [page('slide 3', 'text', 'chart'), page('Two sides', 'text', 'picture')]
const chart = { type: 'bar', labels: ['May'], series: [{ name: 'Owls', values: [3] }] }

function read(slide: object, inTemplate = true) {
  const [errors, remarks]: [string[], { text: string; isLoss: boolean }[]] = [[], []]
  const media = (value: unknown) => String(value)
  const made = normalizeSlide(slide, 1, errors, media, { ...usualPage, pages: inTemplate ? pages : undefined }, remarks)
  // Takes off what stands before the first colon, so that the tests compare just the message.
  return { slide: made, errors, told: remarks.map(({ text }) => text.replace(/^.*?: /, '')) }
}

test('what a slide says goes into the places of its page, one after the other, however the page is named', () => {
  const places = [['One', { text: 'Two', sub: ['More'] }], { chart }]
  const made = { layout: 'design', design: 'slide 3', title: 'Owls' }
  const expected = [{ bullets: ['One', { text: 'Two', sub: ['More'] }] }, { chart }]
  for (const named of [{ layout: 'design', design: 'Slide 3' }, { layout: 'slide 3' }])
    expect(read({ ...named, title: 'Owls', places })).toEqual({
      slide: { ...made, places: expected },
      errors: [],
      told: [],
    })
  // The title may be among them, and a picture is known by its id.
  const { slide } = read({ layout: 'Two sides', places: ['Owls', 'They hunt at night', 'i1', 'A source'] })
  // Four entries meet three places and no title is given, so the first becomes the title. The
  // others then fill text, picture and foot in that order.
  expect(slide).toMatchObject({
    title: 'Owls',
    places: [{ text: 'They hunt at night' }, { image: 'i1' }, { text: 'A source' }],
  })
})

test('a deck that was made before is read again as it is, and without its page has a usual layout', () => {
  const stored = { layout: 'design', design: 'slide 3', title: 'Owls', places: [{ text: 'Mice' }, { chart }] }
  expect(read(stored)).toEqual({ slide: stored, errors: [], told: [] })
  // Without pages the chart goes to the right column and the words to the left one.
  expect(read(stored, false).slide).toMatchObject({ layout: 'two-column', right: { chart } })
  const { slide, told } = read({ ...stored, design: 'Gone', places: ['Mice', 'Frogs'] })
  expect([slide?.layout, told]).toEqual(['bullets', [expect.stringContaining('its pages: "slide 3", "Two sides"')]])
  expect(read({ ...stored, places: undefined, html: '<p>Owls</p>' }).slide?.layout).toBe('html')
})

test('a drawing lies over the page whose places are filled, and without that page its words are told', () => {
  const elements = [{ type: 'line', x: 0, y: 0, w: 0, h: 0, x2: 9, y2: 9 }]
  const stored = { layout: 'design', design: 'slide 3', title: 'Owls', places: [{ text: 'Mice' }], html: '<p>Two</p>' }
  expect(read({ ...stored, elements })).toEqual({ slide: { ...stored, elements }, errors: [], told: [] })
  // The layout says html, but the slide has places and names a page, so it is read as a design
  // again, with its drawing on top.
  expect(read({ ...stored, layout: 'html' }).slide).toEqual(stored)
  expect(read({ ...stored, html: '<script>1</script>' }).errors).toEqual([expect.stringContaining('no scripts')])
  const { slide, told } = read(stored, false)
  expect(slide).toEqual({ layout: 'html', title: 'Owls', html: '<p>Two</p>' })
  expect(told).toEqual([expect.stringMatching(/"Mice" \(text\) isn't shown/)])
})

test('a hole in a page and what has no place there are told, but nobody misses a line at the foot', () => {
  const told = (...places: unknown[]) => read({ layout: 'design', design: 'slide 3', title: 'Owls', places }).told
  expect(told('Mice', { chart })).toEqual([])
  // Places are numbered without the title, so the chart's is 2. The empty foot is not complained
  // of.
  expect(told('Mice')).toEqual([expect.stringMatching(/nothing is given for place 2/)])
  // Again four entries for three places, but here a title is given and the first entry isn't the
  // same, so none is taken as the title and the last one has no room.
  expect(told('Mice', { chart }, 'Source', 'Frogs')).toEqual([expect.stringMatching(/room for 3 of its 4 entries/)])
})
