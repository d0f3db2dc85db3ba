/*
 * Checks the way from a page's text to the passage shown beside a citation: splitting into
 * passages, splitting into terms, and the search by quote or claim that builds on both.
 */
import { expect, test } from 'vitest'
import { findPassage } from './find-passage'
import { passageTokens } from './passage-tokens'
import { splitPassages } from './split-passages'

/**
 * Lines break inside sentences, once even inside 花岗岩, as in the layout of a PDF. The marker lines
 * belong to no passage but give the `page` of those below them.
 */
const pdf = `--- Page 1 ---
Lamps of the north
were first lit in 1842.

--- 第 2 页（印着 ii） ---
灯塔由花岗
岩建成，高 45 米。

The keeper's “log” names
212 ships in one winter.`
const missing = { found: false, passage: '' }
const page = { url: 'https://a.test/', title: 'Lamps' }

// `mark` is a start and an exclusive end in the shown passage: "first lit in 1842" begins at 24
// and has 17 characters, so [24, 41]. The quote about 木头 shares three of its six character pairs
// with the page, under the 60% needed (3.6), so it is not found.
test.each<[string, string, string, object]>([
  [
    'quoted words are found across lines, and marked without their quote marks and full stop',
    '',
    '“first lit in 1842.”',
    { passage: 'Lamps of the north were first lit in 1842.', mark: [24, 41], page: 1 },
  ],
  [
    'Chinese lines join without a gap',
    '',
    '由花岗岩建成',
    { passage: '灯塔由花岗岩建成，高 45 米。', mark: [2, 8], page: 2 },
  ],
  [
    'signs of another form are the same words',
    '',
    'the keeper’s "log" names',
    { passage: "The keeper's “log” names 212 ships in one winter.", mark: [0, 24], page: 2 },
  ],
  [
    'beside Chinese characters spaces do not count',
    '',
    '岩建成，高45米',
    { passage: '灯塔由花岗岩建成，高 45 米。', page: 2 },
  ],
  [
    'a quote may go on in the next paragraph or page',
    '',
    'lit in 1842. 灯塔由花岗岩建成，高 45 米。',
    { passage: '灯塔由花岗岩建成，高 45 米。', page: 2 },
  ],
  [
    'hyphens that only show where a word may be parted do not count',
    '',
    'sh\u00adips in one win\u00adter',
    { passage: "The keeper's “log” names 212 ships in one winter.", page: 2 },
  ],
  [
    'of a quote that leaves words out, the longest piece counts',
    '',
    '“… The keeper’s log […] 212 ships in one winter”',
    { passage: "The keeper's “log” names 212 ships in one winter.", mark: [25, 48], page: 2 },
  ],
  [
    'a claim is backed by what shares its rare words',
    'In one winter the keeper saw 212 vessels',
    '',
    { passage: "The keeper's “log” names 212 ships in one winter.", page: 2 },
  ],
  ['nothing shared, nothing found', 'Trafalgar drowned its admirals', '', missing],
  ['a quote that the page never said is not found in what it says of the subject', '', '灯塔由木头建成', missing],
  ['small words say nothing', 'that is what they do', '', missing],
])('%s', async (_, claim, quote, match) => {
  // A row without `mark` also checks that none is given, as `toEqual` fails on an extra one.
  expect(await findPassage({ ...page, text: pdf, pdf: 2 }, claim, quote)).toEqual({
    ...page,
    pdf: 2,
    found: true,
    ...match,
  })
})

test('long paragraphs are cut at the ends of sentences, and keep their places', () => {
  const text = `Start\n\n${'The lamp was lit at dusk. '.repeat(100)}`
  const passages = splitPassages(text)
  // "Start" is one. The 2600 characters after it are cut at the first full stop from 700 on, into
  // 701, 702, 702 and a rest of 495.
  expect(passages).toHaveLength(5)
  for (const passage of passages) expect(text.slice(passage.at, passage.at + passage.text.length)).toBe(passage.text)
  // The last piece is left out because it keeps the space after its full stop.
  expect(passages.slice(1, 4).every(passage => passage.text.endsWith('dusk.'))).toBe(true)
})

test('terms are words, numbers, and pairs of Chinese characters', () => {
  // "a" and "X" are dropped as single letters, while a lone Chinese character stays a term.
  expect(passageTokens("Don't pay 3.5% a year, été 灯塔高 X 人")).toEqual([
    "don't",
    'pay',
    '3.5%',
    'year',
    'été',
    '灯塔',
    '塔高',
    '人',
  ])
})
