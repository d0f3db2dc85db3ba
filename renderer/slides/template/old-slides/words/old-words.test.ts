/*
 * Checks which words at the foot or on the cover belong to one talk and which to the house.
 * Footers are tried in whole decks, single lines directly.
 */
import { expect, test } from 'vitest'
import { placeholder } from '../../../../../shared/office/template.fixture'
import { isLikeTitle, nameTalkAtFoot, standingFooter } from './old-words'

test("a footer that names the old talk, if only without its articles, is none of the house's own", () => {
  // Gives two answers for a footer: for a deck with it on three slides, and for one that has it in
  // its layout alone.
  const withFoot = (foot: string) => {
    const [cover, below, inner] = [
      ['ctrTitle', 'Owls of the valley:</a:t></a:r><a:br/><a:r><a:t>the year in review'],
      ['subTitle', 'First results of the ring count'],
      ['ftr', foot],
    ].map(([type = '', text = '']) => placeholder(type).replace('<a:p>', `<a:p><a:r><a:t>${text}</a:t></a:r>`))
    const slide = (xml = '') => ({ part: '', rels: {}, layout: '', xml })
    const first = slide(`${cover}${below}`)
    const layouts = [slide(inner)]
    return [[first, slide(inner), slide(inner), slide(inner)], [first]].map(slides =>
      nameTalkAtFoot({ slides, layouts }),
    )
  }
  // The last takes two words from the title and two from the subtitle; the meeting shares none
  // with either.
  const named = [
    'Owls of the valley: year in review',
    'Owls: a review',
    'Owls of the valley',
    'Ranger team meeting',
    'Valley owls, ring count',
  ]
  expect(named.map(foot => withFoot(foot)[0])).toEqual([true, true, true, true, true])
  // "Apply to all" has written it into the layouts, but no slide shows it.
  expect(withFoot('the year in review')).toEqual([true, true])
  expect(withFoot('Valley Trust')).toEqual([false, false])
})

test('a line is of the old talk that takes its words from the title and from what stands below that', () => {
  const isOfTalk = (line: string) =>
    isLikeTitle(line, 'Valley schools 2025', ['Final report to the board', 'Owl Trust'])
  // The first mixes both sources, the second has a word found in neither, and the third has just
  // one word of four letters or more.
  expect(['Final report valley schools', 'School board news', 'Owl Trust'].map(isOfTalk)).toEqual([true, false, false])
})

test('an office with its number stands for good at the foot, and what has a date or counts something else does not', () => {
  const own = ['Amt 12 – Stadtgrün', 'Harbour Division 4', 'Studio 7', 'Owl Trust, since 1987']
  expect(own.map(standingFooter)).toEqual(own)
  // A comma or a point after an office's number, as in the first two, makes it count as a passing
  // one.
  const passing = [
    'Amt 12, 3. Mai',
    'Division 4.2 report',
    'Hull 418',
    'Annual review 2025',
    'Client: Owl plc',
    'Owlers’ Day',
  ]
  expect(passing.flatMap(text => standingFooter(text) ?? [])).toEqual([])
  // Only the part that names the kind of talk is dropped, unless that part names a house as well;
  // if nothing is left, there is no footer.
  const kinds = ['Owl Hotels  |  Investor presentation', 'Présentation des résultats', 'Owl Presentation Services Ltd']
  expect(kinds.map(standingFooter)).toEqual(['Owl Hotels', undefined, 'Owl Presentation Services Ltd'])
})
