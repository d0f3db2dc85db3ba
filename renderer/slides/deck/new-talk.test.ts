/*
 * Runs withNewTalk on a small hand-made template and reads back which texts its master then holds.
 * The first test puts a master with labelled fields in place of the shared one; the second keeps
 * that and changes the deck. Both pick the texts out of the XML in document order, so the expected
 * lists depend on the order of the shapes.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet, words } from '../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../shared/slides/deck'
import type { TemplateParts } from '../../../shared/slides/template'
import { withNewTalk } from './new-talk'

const lines = ['O. Owl', 'Barn Workshop 2001', '14-June-01'].join('</a:t></a:r></a:p><a:p><a:br/><a:r><a:t>')
const counted = 'Page </a:t></a:r><a:fld type="slidenum"><a:t>‹#›</a:t></a:fld><a:r><a:t>'
// The house's own: since when there is one, and the numbers of the lines down its page.
const own = ['Barn Ltd', 'EST.', '2014', '1 2 3 4 5']
const head = [lines, counted, 'Owl Congress, 14 June 2001', ...own].map((said, i) =>
  words(said, [800, 20 * i, 100, 20], 10),
)
const master = { part: 'm', rels: {}, xml: sheet('sldMaster', head) }
/**
 * Rows of numbers on a slide. Lines of the old talk are gathered from masters and layouts alone,
 * so these must not turn up among the keys of `talk`.
 */
const rows = ['Owls by night', '30 43 16', '5 40 53'].join('</a:t></a:r></a:p><a:p><a:r><a:t>')
const cover = { part: 'c', rels: {}, xml: sheet('sld', [words(lines, [40, 200, 800, 100])]) }
const table = { part: 's', rels: {}, xml: sheet('sld', [words(rows, [40, 100, 600, 200], 20)]) }
const template = { theme: '', master, layouts: [], others: [], slides: [table, cover] } as unknown as TemplateParts

const czech = { layout: 'bullets', title: 'O co žádáme', bullets: ['Sovy jsou v noci vzhůru a myši se jich bojí'] }
const german = { layout: 'bullets', title: 'Eulen', bullets: ['Die Eulen sind nachts wach und das ist für uns gut'] }

// Two parts for two fields answer them in order. A single part goes whole to the foot, and the
// project takes the title. Without a footer the foot gets the venue, "Owl day".
test.each([
  ['Owl house | Town council', 'Owl house', 'Town council'],
  ['Town council', 'A house for owls', 'Town council'],
  [undefined, 'A house for owls', 'Owl day'],
])('the fields of a title block are filled from the footer %j, or from title and occasion', (footer, name, foot) => {
  const fields = [
    ['PROJECT', 'Old barn, roof'],
    ['File no.', '24-117'],
    ['Office', 'Barn Ltd'],
  ].flatMap(([label = '', said = ''], i) => [
    words(label, [700, 300 + 40 * i, 150, 12]),
    words(said, [700, 311 + 40 * i, 160, 26]),
  ])
  const foots = [words('Presented to', [700, 440, 150, 12]), placeholder('ftr', [700, 451, 160, 26], 'Occasion')]
  const xml = sheet('sldMaster', [...fields, ...foots, words('Date', [700, 480, 150, 12])])
  const cover = { layout: 'title', title: 'Owls', venue: 'Owl day' }
  const deck = { title: 'A house for owls', footer, slides: [cover] } as unknown as DeckSpec
  const renewed = withNewTalk({ deck, template: { ...template, slides: [], master: { ...master, xml } } })
  const said = ['PROJECT', name, 'File no.', 'Office', 'Barn Ltd', 'Presented to', 'Occasion', 'Date']
  // An emptied text has no character to match, which is why "24-117" is missing from the list.
  // "Occasion" stays, since the foot's answer goes to the deck's footer and not into the master.
  expect(renewed.template?.master.xml.match(/(?<=<a:t>)[^<]+/g)).toEqual(said)
  expect(renewed.deck.footer).toBe(foot)
})

// The dollar signs must come through as they are: in a replacement string `$$` would shrink to
// one.
test.each([
  [
    { layout: 'design', title: 'Sovy', places: [{ text: 'Jana Vrbová\nSkupina\nRada města\n22. ledna 2026' }] },
    czech,
    ['J. Vrbová', 'Rada města', '22. 1. 2026', 'Strana ', '‹#›', 'Rada města, 22. ledna 2026', ...own],
  ],
  [
    { layout: 'title', title: 'Eulen', authors: 'Jan Kauz', venue: 'Eulentag $$$', date: '3.5.2026' },
    german,
    ['J. Kauz', 'Eulentag $$$', '3.5.2026', 'Seite ', '‹#›', 'Eulentag $$$, 3.5.2026', ...own],
  ],
  [{ layout: 'title', title: 'Eulen' }, german, ['Seite ', '‹#›', ...own]],
])('what stands on every slide about the old talk is about the new one, in its language', (first, page, said) => {
  const deck = { title: 'Owls', slides: [first, page] } as unknown as DeckSpec
  const { template: renewed, talk } = withNewTalk({ deck, template })
  expect(renewed?.master.xml.match(/(?<=<a:t>)[^<]+/g)).toEqual(said)
  // What the old slides say tells what stands where.
  expect(renewed?.slides).toEqual([table, cover])
  // The keys are the old lines, even where nothing replaces them, as in the last row. "Page" is
  // last because the page words are spread last.
  expect(Object.keys(talk ?? {})).toEqual([
    'O. Owl',
    'Barn Workshop 2001',
    '14-June-01',
    'Owl Congress, 14 June 2001',
    'Page',
  ])
})
