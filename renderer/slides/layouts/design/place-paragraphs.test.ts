/*
 * Checks how paragraphsIn turns written content and the look of a place into paragraphs with their
 * level, mark, letters and distances. Nearly all tests go through written, which lays the fields
 * under test over one plain look, so that a test names only what matters to it. Its scale is 0.5:
 * sizes and distances in the results are half of those given in the levels. The shared level and
 * mark are spread into new objects and never changed, so the order of the tests does not matter.
 */
import { expect, test } from 'vitest'
import type { ColumnContent } from '../../../../shared/slides/deck'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { paragraphsHtml } from '../../stage/paragraphs'
import { arePlainPoints } from './line-levels'
import { paragraphsIn, type WordsContext } from './place-paragraphs'

const box = { x: 0, y: 0, w: 400, h: 300 }
const level = { size: 40, pitch: 1, face: {}, indent: 20, markAt: 0, before: 0, after: 0 }
const mark = { text: '•', scale: 1 }

/**
 * `more` replaces fields of the plain look, and `beside` tells what kind of points the slide has
 * in its other places.
 */
function written(
  content: ColumnContent,
  more: Partial<PlaceLook>,
  beside: Pick<WordsContext, 'hasPoints' | 'hasPlainPoints'> = {},
) {
  const look: PlaceLook = { kind: 'text', name: '', mark: {}, box, outer: box, levels: [level], sample: '', ...more }
  const context = { theme: pickDeckTheme({}), ...beside } as WordsContext
  return paragraphsIn(content, look, { scale: 0.5, closer: 0, apart: 0, natural: 1.2 }, context)
}

test('a single point over others is their heading, unless another place has such points', () => {
  const levels = [
    { ...level, mark },
    { ...level, size: 30, mark },
  ]
  // Writes each paragraph as its level, with a dot before it if it has a mark, so "•1" is a marked
  // point on the second level.
  const marksOf = (...bullets: NonNullable<ColumnContent['bullets']>) =>
    written({ bullets }, { kind: 'content', levels }).map(
      ({ inherited, level = 0 }) => (inherited?.mark ? '•' : '') + level,
    )
  const owls = { text: 'Owls', sub: ['They hunt', 'They rest'] }
  // The only point loses its mark, and those under it move up to the first level. A bold line over
  // a flat list comes to the same.
  expect(marksOf(owls)).toEqual(['0', '•0', '•0'])
  expect(marksOf('**Owls**', 'They hunt', 'They rest')).toEqual(['0', '•0', '•0'])
  // A bold line that is full of figures stays a point among the others.
  expect(marksOf('**1,200 owls for £30**', 'They hunt', 'They rest')).toEqual(['•0', '•0', '•0'])
  // Only what is nested below the flat points still stands one level further in.
  expect(marksOf('**Owls**', 'They hunt', { text: 'They rest', sub: ['By day'] })).toEqual(['0', '•0', '•0', '•1'])
  // With a second point beside it, the first is no heading, and the levels stay as they were
  // written.
  expect(marksOf(owls, 'Bats')).toEqual(['•0', '•1', '•1', '•0'])
  // As in the place beside it.
  const bold = ['**Owls**', 'They hunt', 'They rest']
  // A list with a bold line on top does not count as plain points, but the same list without it
  // does.
  expect([{ bullets: bold }, { bullets: bold.slice(1) }].map(arePlainPoints)).toEqual([false, true])
  // Either flag keeps the mark on the first line, so that it looks like the points in the place
  // beside it: hasPoints for a nested list, hasPlainPoints for a flat one.
  const inLists = [written({ bullets: [owls] }, { kind: 'content', levels }, { hasPoints: true })]
  inLists.push(written({ bullets: bold }, { kind: 'content', levels }, { hasPlainPoints: true }))
  for (const [first] of inLists) expect(first?.inherited?.mark).toBeTruthy()
})

test('points begin with the sign that people typed before theirs', () => {
  const textsIn = (sample: string) =>
    written({ bullets: ['Owls', 'Bats'] }, { sample }).map(({ runs }) => runsText(runs))
  expect(textsIn('- Mice\n- Rats')).toEqual(['- Owls', '- Bats'])
  // One line of the sample without the sign is enough for the new points to have none.
  expect(textsIn('- Mice\nRats')).toEqual(['Owls', 'Bats'])
})

test('a bold line over points has the colour of such lines on the slides, and a first point has none', () => {
  const colorOf = (first: string) =>
    written({ bullets: [first, 'They hunt', 'They rest'] }, { kind: 'content', lead: { color: '#0B7A5E' } })[0]?.runs[0]
      ?.color
  // Without bold, the first point does not count as a lead, though the look has a colour for one.
  expect(['**Owls**', 'They sleep'].map(colorOf)).toEqual(['#0B7A5E', undefined])
})

test('under a heading is as much room as on the slides, and none between the lines below', () => {
  const lines = written({ text: 'Owls\nThey hunt\nThey rest' }, { lead: { color: '#0B7A5E', gap: 16 } })
  // The gap of 16 is halved and stands only before the first line under the heading.
  expect(lines.map(({ before }) => before)).toEqual([0, 8, 0])
})

test('the heading over the points of a house is as large as there, and has no mark where that has none', () => {
  const shown = (more: Partial<PlaceLook>, ...bullets: string[]) =>
    written({ bullets }, { levels: [{ ...level, mark }], ...more }).map(({ inherited }) => [
      inherited?.size,
      !!inherited?.mark,
    ])
  const [head, point] = [
    [25, false],
    [20, true],
  ]
  const lead = { size: 50, isUnmarked: true }
  expect(shown({ lead }, 'What owls do', 'They hunt')).toEqual([head, point])
  // Here the first line is a point like the next, so it has neither the size nor the bare look of
  // the lead.
  expect(shown({ lead, kind: 'content' }, 'They hunt', 'They rest')).toEqual([point, point])
})

test('points under a line are no larger than that, where only its level was made smaller', () => {
  const levels = [level, { ...level, size: 60, mark }]
  const lines = written({ bullets: [{ text: 'Owls', sub: ['They hunt'] }, 'Bats'] }, { levels })
  // The level below asks for 60, which would give 30. It is held at the 20 of the line above, and
  // isSized marks that this size is not the level's own.
  expect(lines.map(({ inherited }) => [inherited?.size, !!inherited?.isSized])).toEqual([
    [20, false],
    [20, true],
    [20, false],
  ])
})

test('points under points of another size are smaller by as much as on other pages, where they would look alike', () => {
  const under = (size: number, inStep: number) => {
    const levels = [
      { ...level, mark },
      { ...level, mark, size, inStep },
    ]
    return written({ bullets: [{ text: 'Owls', sub: ['They hunt'] }, 'Bats'] }, { levels })[1]?.inherited?.size
  }
  // 38 would give 19 beside 20, too much alike, so the step of 32 is taken and gives 16. 36 gives
  // 18, which is different enough to stay, and its 30 is not used.
  expect([under(38, 32), under(36, 30)]).toEqual([16, 18])
})

test('points are as far from each other where some have others under them, and further than these, whatever a house has there', () => {
  const owls = { text: 'Owls', sub: ['They hunt', 'They rest'] }
  const distancesWith = (before: number) => {
    const levels = [level, { ...level, before }]
    return written({ bullets: [owls, owls, 'Bats', 'Foxes'] }, { levels }).map(para => para.before)
  }
  // Once some points have others under them, each further one on the first level has 12 before it,
  // also Foxes after Bats, which has none below.
  expect(distancesWith(0)).toEqual([0, 0, 0, 12, 0, 0, 12, 12])
  // The 10 of the lower level becomes 5 before its points, and the upper ones get these 5 on top
  // of their 12, so the groups stay apart.
  expect(distancesWith(10)).toEqual([0, 5, 5, 17, 5, 5, 17, 17])
})

test('where a house has no look for points under points, they have that of the points above, further in', () => {
  const marked = { ...level, mark }
  const [owls, bats] = [{ text: 'Owls', sub: ['They hunt'] }, 'Bats']
  const shown = (...levels: PlaceLook['levels']) =>
    written({ bullets: [owls, bats] }, { kind: 'content', levels }).map(({ inherited, level = 0, isFurtherIn }) => [
      level,
      inherited?.mark?.at,
      !!isFurtherIn,
    ])
  const bare = { ...level, indent: 0 }
  // The point below keeps the level of those above; only its mark begins 20 further in, and
  // isFurtherIn says so.
  const found = (own: number) => [
    [own, 0, false],
    [own, 20, true],
    [own, 0, false],
  ]
  expect(shown(marked, bare, bare)).toEqual(found(0))
  // With the marks on the second level, the list begins there, and its lower points stay on that
  // level, too.
  expect(shown(bare, marked, bare)).toEqual(found(1))
})

test('where all lines of a house but the first are on a smaller level, those of a list are, too', () => {
  const levels = [level, { ...level, size: 0.7 * level.size }]
  const levelsOf = (bullets: string[], isFirstOverRest: boolean, kind: PlaceLook['kind'] = 'text') =>
    written({ bullets }, { kind, levels, isFirstOverRest }).map(({ level = 0 }) => level)
  // Only the first line is on the upper level, and without the flag the whole list stays there.
  expect(levelsOf(['Owl office', '12 Barn Lane', 'By day'], true)).toEqual([0, 1, 1])
  expect(levelsOf(['Owl office', '12 Barn Lane', 'By day'], false)).toEqual([0, 0, 0])
  expect(levelsOf(['Owls hunt by night.', 'They rest by day.'], true)).toEqual([0, 1])
  // In a place for content, two plain sentences are equals. A bold first one stands over the rest
  // again.
  expect(levelsOf(['Owls hunt by night.', 'They rest by day.'], true, 'content')).toEqual([0, 0])
  expect(levelsOf(['**12 owls hunt by night.**', 'They rest by day.'], true, 'content')).toEqual([0, 1])
})

test('short lines over points, and these, look as a house writes them there, and no sentence is such a line', () => {
  const bullets = [
    { text: 'Owls', sub: ['They **hunt**'] },
    { text: 'Bats sleep by day.', sub: ['They rest'] },
  ]
  const [head, point] = [
    { size: 60, before: 50, after: 0, color: '#0B7A5E', bold: true },
    { size: 50, before: 0, after: 0 },
  ]
  // The sizes here have nothing to do with those of the levels: 60 gives 30 for a head and 50
  // gives 25 for a point.
  const look = { kind: 'content' as const, levels: [level, { ...level, mark }], overPoints: { head, point } }
  const lines = written({ bullets: [...bullets, { text: 'Foxes', sub: ['They run'] }] }, look)
  // The sentence about bats has points under it but is written as a point, in 25 and without the
  // colour of a head.
  expect(lines.map(({ runs: [run], inherited }) => [run?.text, inherited?.size, run?.color, !!run?.bold])).toEqual([
    ['Owls', 30, '#0B7A5E', true],
    ['They ', 25, undefined, false],
    ['Bats sleep by day.', 25, undefined, false],
    ['They rest', 25, undefined, false],
    ['Foxes', 30, '#0B7A5E', true],
    ['They run', 25, undefined, false],
  ])
  // This is Foxes, whose head asks for 50 before it.
  expect(lines.at(-2)?.before).toBe(25)
})

test('points under each line are counted anew', () => {
  const counted = (counting: string) => ({ ...level, mark: { ...mark, counting } })
  const bullets = [
    { text: 'Owls', sub: ['Barn', 'Snowy'] },
    { text: 'Bats', sub: ['Brown'] },
  ]
  const lines = written(
    { bullets },
    { kind: 'content', levels: [counted('arabicPeriod'), counted('alphaLcParenBoth')] },
  )
  // The outer count goes on to 2 while the inner one starts again at (a).
  expect(lines.map(({ inherited }) => inherited?.mark?.text)).toEqual(['1.', '(a)', '(b)', '2.', '(a)'])
})

test('points that were typed with hyphens have the marks of their place, and the sentences around them have none', () => {
  const text = 'What owls do:\n- They hunt\n- They rest\nBy night'
  const marksOf = (text: string, ...levels: PlaceLook['levels']) =>
    written({ text }, { kind: 'content', levels }).map(
      ({ inherited, level = 0, runs }) => `${inherited?.mark ? '•' : ''}${level} ${runsText(runs)}`,
    )
  const marked = { ...level, mark }
  // The typed hyphens go away where a mark takes their place.
  expect(marksOf(text, marked)).toEqual(['0 What owls do:', '•0 They hunt', '•0 They rest', '0 By night'])
  // If only the second level has marks, the points move there, and the sentences stay on the
  // first.
  expect(marksOf(text, level, marked)).toEqual(['0 What owls do:', '•1 They hunt', '•1 They rest', '0 By night'])
  expect(marksOf('- They hunt\n- They rest', marked)).toEqual(['•0 They hunt', '•0 They rest'])
  // One hyphen among plain lines makes no list, so it stays in the text, and no line gets a mark.
  expect(marksOf('- by day\nat night', marked)).toEqual(['0 - by day', '0 at night'])
})

test('lines that models write with a dash, as they read the old ones below others, stand on the next level', () => {
  const levels = [level, { ...level, size: 0.7 * level.size }]
  const linesOf = (hasLinesBelow: boolean) =>
    written({ text: '3 May\n– At the barn\nBy night' }, { levels, hasLinesBelow }).map(
      ({ runs, level = 0 }) => `${level} ${runsText(runs)}`,
    )
  // The dash only tells the level here and is dropped. Without lines below in the old text it is
  // part of the words and stays.
  expect(linesOf(true)).toEqual(['0 3 May', '1 At the barn', '0 By night'])
  expect(linesOf(false)).toEqual(['0 3 May', '0 – At the barn', '0 By night'])
})

test('where lines begin with a bold word and a colon, new ones do', () => {
  const boldIn = (text: string) =>
    written({ text }, { hasLeads: true }).map(({ runs }) => runsText(runs.filter(({ bold }) => bold)))
  // The colon of 10:30 is inside a time and begins no lead.
  expect(boldIn('Who: Ann\nWhen: 10:30\nAt 10:30 by bus\nBring a lamp')).toEqual(['Who:', 'When:', '', ''])
  // A line with bold words of its own keeps these, and its label is not made bold as well.
  expect(boldIn('Who: **Ann**')).toEqual(['Ann'])
})

test('what stands after a tab begins where the house has it, and is as bold as there', () => {
  const marked = { ...level, tabAt: 220, mark }
  const [line] = written({ bullets: ['Ask Ann\t4 May'] }, { hasBoldEnds: true, levels: [marked] })
  // The tab is counted from the indent: 220 - 20 = 200. Only the run behind it is bold.
  expect(line).toMatchObject({ inherited: { indent: 20, tab: 200 }, runs: [{ text: 'Ask Ann\t' }, { bold: true }] })
  // Prices end there, also where models type spaces before them.
  const levels = [{ ...level, tabAt: 380, endsAtTab: true }]
  const priced = written({ text: '1 owl   2 wings   -3.90\nNo bats' }, { sample: '1 bat\t2.50', levels })
  // Only the last wide gap, the one before the price, becomes a tab. The spaces between owl and
  // wings stay, and so does a line without a price.
  expect(priced.map(({ runs }) => runsText(runs))).toEqual(['1 owl   2 wings\t-3.90', 'No bats'])
  const html = paragraphsHtml(priced, { size: 20, line: 24, color: '#000000' }, pickDeckTheme({}))
  // In the page, the price has to float to the right, and just once.
  expect(html.match(/float: ?right[^>]*>.*?-3\.90/g)).toHaveLength(1)
})

test('under a figure, a line more than the house has there is not bold as its last one is', () => {
  const below = [level, { ...level, bold: true }]
  const lines = written({ text: '56\nowls\nAsk Ann\nTown hall' }, { lead: { letters: 9, below } })
  // The two looks in `below` are for the first and second line under the figure, plain and then
  // bold. Town hall is beyond them and is plain.
  expect(lines.map(({ runs }) => !!runs[0]?.bold)).toEqual([true, false, true, false])
})

test('lines that are too many come closer, but never touch', () => {
  const pitchOf = (pitch: number) => {
    const look = { kind: 'text', mark: {}, box, levels: [{ ...level, pitch }], sample: '' } as unknown as PlaceLook
    const measures = { scale: 1, closer: 0.2, apart: 0, natural: 1.2 }
    return paragraphsIn({ text: 'Owls' }, look, measures, { theme: pickDeckTheme({}) } as WordsContext)[0]?.inherited
      ?.pitch
  }
  // 1.1 loses the whole 0.2. 0.9 would come down to 0.7 and is held at 0.85, and 0.8 is under that
  // already, so no pitch is set for it.
  expect([1.1, 0.9, 0.8].map(pitchOf)).toEqual([expect.closeTo(0.9), 0.85, undefined])
})

test('a single line may be larger than its place has it', () => {
  // Sizes belong to the bullets by their position, and undefined leaves a line as its level has
  // it.
  const lines = written({ bullets: ['Owls', 'They hunt'], sizes: [undefined, 50] }, {})
  expect(lines.map(({ runs, inherited }) => [runs[0]?.size, inherited?.size])).toEqual([
    [undefined, 20],
    [25, 25],
  ])
})

test('the unit of a figure is as small beside it as in the old one', () => {
  // 0.4 of letters of 20 gives 8 for the unit.
  const piecesOf = (text: string) =>
    written({ text }, { unit: 0.4 }).flatMap(({ runs }) => runs.map(run => [runsText([run]), run.size]))
  expect(piecesOf('61%')).toEqual([
    ['61', undefined],
    ['%', 8],
  ])
  // The space before the unit becomes one that does not break and goes into the small run, so
  // figure and unit stay on one line.
  expect(piecesOf('£4.5 m')).toEqual([
    ['£4.5', undefined],
    ['\u00a0m', 8],
  ])
  // None of these ends in a unit, so each stays one run without a size of its own.
  for (const whole of ['1 in 4', '2,310', 'Owls', '4.7\u00a0/ 5']) expect(piecesOf(whole)).toEqual([[whole, undefined]])
})

test('where a place has a bold line over plain ones, the first of several is that line', () => {
  const levels = [
    { ...level, bold: true },
    { ...level, size: 16 },
  ]
  const levelsOf = (...bullets: string[]) => written({ bullets }, { levels }).map(({ level = 0 }) => level)
  expect(levelsOf('**Runway cleared**', 'Seven minutes faster than last year')).toEqual([0, 1])
  // Without bold words the first line is no head, and both stay on the first level.
  expect(levelsOf('The runway is cleared', 'Flights go on time')).toEqual([0, 0])
})

test('where only the next level has marks, points have them from there, and headings and sentences around them none', () => {
  // The first level is for plain lines, the second for points, and the third for points under
  // them.
  const levels = [level, { ...level, size: 36, mark }, { ...level, indent: 40, mark }]
  const levelsOf = (...bullets: NonNullable<ColumnContent['bullets']>) =>
    written({ bullets }, { levels }).map(({ level = 0 }) => level)
  expect(levelsOf('Open at seven', 'Closed on Mondays', 'Free for children')).toEqual([1, 1, 1])
  // Between the bold heading and the closing call, only the two short lines without a full stop
  // are points.
  expect(levelsOf('**Tickets**', 'They are cheap.', 'Adults 9 euros', 'Children free', 'Come along!')).toEqual([
    0, 0, 1, 1, 0,
  ])
  // The same kind of list stays on the first level when the slide is said to have plain lines.
  const plain = written({ bullets: ['Open at seven', 'Closed on Mondays', 'Free'] }, { levels, hasPlainLines: true })
  expect(plain.some(({ level }) => level)).toBe(false)
  // A house may write all its points there, and larger than plain lines.
  const larger = { levels: [level, { ...level, size: 44, mark }, level], startsLower: true }
  const bullets = ['We open at seven.', { text: 'Free for children', sub: ['Up to six'] }]
  const lower = written({ bullets }, larger).map(({ level, inherited }) => [level, inherited?.size])
  // With startsLower even a sentence goes to the second level, and 44 gives 22, more than the 20
  // of plain lines. Points under it take the third.
  expect(lower).toEqual([
    [1, 22],
    [1, 22],
    [2, 20],
  ])
  const numbered = written({ bullets: ['1. Buy a ticket', '2. Take a seat'] }, { levels, kind: 'content' })
  // Numbers that were typed already do the work of a mark, and null says that there is to be none
  // beside them.
  expect(numbered.map(({ inherited }) => inherited?.mark)).toEqual([null, null])
  const prices = { text: 'Tickets', sub: ['Adults 9 euros', 'Children free'] }
  // A group beside a single short point is a point itself, so its own points go one deeper.
  expect(levelsOf(prices, 'Closed on Mondays')).toEqual([1, 2, 2, 1])
  const hours = { text: 'Hours', sub: ['From seven'] }
  // Where each has points below it, both are headings on the plain level, and a short line after
  // them joins them there.
  expect(levelsOf(prices, hours)).toEqual([0, 1, 1, 0, 1])
  expect(levelsOf(prices, hours, 'Free on Sundays')).toEqual([0, 1, 1, 0, 1, 0])
  // Among sentences, a line that ends in a colon is plain as well, and only what it announces is a
  // point.
  expect(levelsOf('We open at seven.', { text: 'Bring with you:', sub: ['A coat'] }, 'Dogs stay outside.')).toEqual([
    0, 0, 1, 0,
  ])
  const tickets = { text: '**Tickets**', sub: ['Adults 9 euros'] }
  // Bold makes the line over its point a heading even beside a line that has none, also at the end
  // of a list.
  expect(levelsOf(tickets, 'Prices of May')).toEqual([0, 1, 0])
  expect(levelsOf('Open at seven', 'Closed on Mondays', tickets)).toEqual([1, 1, 0, 1])
  // A note on the source is no point, though it is as short as those before it.
  expect(levelsOf('Open at seven', 'Closed on Mondays', 'Source: town hall')).toEqual([1, 1, 0])
  const led = written({ bullets: ['Hours', 'Open at seven', 'Closed on Mondays'] }, { levels, lead: {} })
  expect(led.map(({ level = 0 }) => level)).toEqual([0, 1, 1])
  // Where all begin with stressed words, none is over the others.
  const alike = written({ bullets: ['**Seven:** we open', '**Noon:** tea', '**Six:** we close'] }, { levels, lead: {} })
  // With a lead in the look the first line could be taken for a heading, but here it begins like
  // all the others.
  expect(alike.map(({ level = 0 }) => level)).toEqual([1, 1, 1])
  expect(levelsOf('Buy a ticket.', 'Take a seat.', 'Be quiet.')).toEqual([0, 0, 0])
  // Short lines under a bold name, as in an address, are no points.
  expect(levelsOf('**Town Theatre**', 'Mill Lane 7', '29221 Celle')).toEqual([0, 0, 0])
  // Lines of a text were not written as points and stay plain, and so do bullets in a subtitle.
  expect(written({ text: 'Open at seven\nClosed on Mondays' }, { levels }).some(para => para.level)).toBe(false)
  const underTitle = { levels, mark: { type: 'subTitle' } }
  expect(written({ bullets: ['Ann Lee', 'Town hall', '7 May'] }, underTitle).some(para => para.level)).toBe(false)
})

test('bold words that take two lines are bold on both', () => {
  const [first, ...others] = written({ text: 'Ask us.\n**ann@example.org    Room 12**' }, {})
  expect(first?.runs).toEqual([{ text: 'Ask us.' }])
  // The wide gap inside the bold words splits them into two lines and is dropped. Each line keeps
  // the bold that was opened before the first and closed after the second.
  expect(others.map(({ runs }) => runs)).toMatchObject([
    [{ text: 'ann@example.org', bold: true }],
    [{ text: 'Room 12', bold: true }],
  ])
})

test('where a company has heads over plain sentences, points with one under each are these, and a first line over sentences is a head', () => {
  const [head, text] = [
    { ...level, size: 24, bold: true, color: '#0F2A43' },
    { ...level, size: 16 },
  ]
  const headed = { head, text, isOfLayout: true, rolesOf: (lines: string[]) => lines.map(() => 'first' as const) }
  const shown = (content: ColumnContent, more: Partial<PlaceLook>) =>
    written(content, more).map(({ runs: [run], inherited, level = 0 }) => [run?.text, inherited?.size, level])
  const asked = [
    { text: 'Vote', sub: ['Design starts in May.'] },
    { text: 'Write', sub: ['We have a draft.'] },
  ]
  // Heads and sentences take the sizes of `headed`, 24 and 16 halved, and all stay on the first
  // level, so the marked second one is not used.
  expect(
    shown(
      { bullets: asked },
      {
        headed,
        levels: [
          { ...level, size: 16 },
          { ...level, mark },
        ],
      },
    ),
  ).toEqual([
    ['Vote', 12, 0],
    ['Design starts in May.', 8, 0],
    ['Write', 12, 0],
    ['We have a draft.', 8, 0],
  ])
  const levels = [
    { ...level, size: 20 },
    { ...level, size: 16 },
  ]
  // The first line has no full stop and stands over a sentence, so the sentence goes to the second
  // level.
  expect(shown({ text: 'Claims in 2026\nThey fell by half.' }, { levels })).toEqual([
    ['Claims in 2026', 10, 0],
    ['They fell by half.', 8, 1],
  ])
  // Two sentences are equals, and neither is a head.
  expect(shown({ text: 'They fell.\nNobody knows why.' }, { levels }).map(([, , level]) => level)).toEqual([0, 0])
})

test('where figures are from is no point at the end of others', () => {
  const marksOf = (...bullets: string[]) =>
    written({ bullets }, { kind: 'content', levels: [{ ...level, mark }] }).map(one => !!one.inherited?.mark)
  // Only a source on the last line loses its mark.
  expect(marksOf('12 owls', '3 bats', 'Source: Owl Survey')).toEqual([true, true, false])
  // At the start it is a point like the rest, and words that merely begin with "Sources" are no
  // such note.
  expect(marksOf('Source: Owl Survey', '12 owls', 'Sources of light')).toEqual([true, true, true])
  // A bold label with a colon on the last line is not taken for a source.
  expect(marksOf('**Owls:** 12', '**Bats:** 3', '**Still open:** the mice')).toEqual([true, true, true])
})

test('what somebody said is no point, nor is who that was', () => {
  const marksOf = (text: string) =>
    written({ text }, { levels: [{ ...level, mark }] }).map(one => !!one.inherited?.mark)
  // The quotation marks make the difference: two short lines without them are points.
  expect([marksOf('“I slept.”\nAnn, ward 4'), marksOf('Beds\nLamps')]).toEqual([
    [false, false],
    [true, true],
  ])
})

test('words that count in a line look as a company writes such, and so does a line of a title, but no heading', () => {
  const stressed = { color: '#E4572E', bold: false, italic: true }
  const marked = (text: string, kind: PlaceLook['kind']) =>
    written({ text }, { kind, stressed }).flatMap(({ runs }) => runs.flatMap(run => (run.isStressed ? [run] : [])))
  // The look says bold: false, which wins over the bold that was typed, so the word is told apart
  // by colour and slant only.
  expect(marked('Owls **never** sleep', 'text')).toEqual([{ text: 'never', ...stressed, isStressed: true }])
  expect(marked('Owls\n*at night*', 'title')).toEqual([{ text: 'at night', ...stressed, isStressed: true }])
  // A title that is slanted as a whole and a bold line over others have nothing beside them to
  // stand out from, so neither is marked as stressed.
  expect([marked('*Owls*', 'title'), marked('**Owls**\nThey hunt', 'text')]).toEqual([[], []])
  // A whole bold line between plain ones has a colour of its own, and it stays bold.
  const [, whole] = written({ text: 'Come and see\n**Ann, 0123**\nWe wait' }, { stressedLine: '#E4572E' })
  expect(whole?.runs).toMatchObject([{ text: 'Ann, 0123', bold: true, color: '#E4572E', isStressed: true }])
  const bold = { ...stressed, bold: true, italic: false }
  // Where a house stresses with bold, slanted words stay slanted and take nothing from its look.
  expect(written({ text: 'See *Owls* today' }, { stressed: bold })[0]?.runs[1]).toEqual({ text: 'Owls', italic: true })
})

test('where lines are breaks of a paragraph, a free line begins the next, as far below as paragraphs are there', () => {
  const linesWith = (before: number) =>
    written(
      { text: 'Mill Lane 4\nOwlham\n\nowls@example.com' },
      { hasOneParagraph: true, levels: [{ ...level, before }] },
    ).map(para => [runsText(para.runs), para.before])
  // The first two lines stay in one paragraph with the break inside it, and the free line itself
  // is gone.
  expect(linesWith(20)).toEqual([
    ['Mill Lane 4\nOwlham', 0],
    ['owls@example.com', 10],
  ])
  // Without a distance in the level, 16 is used, since the free line has to be seen somehow.
  expect(linesWith(0)[1]).toEqual(['owls@example.com', 16])
})

test('what stands behind a gap looks as it does on the old slide, and as a whole line does without one', () => {
  const [name, count] = [
    { ...level, bold: true },
    { ...level, size: 30, color: '#777777' },
  ]
  const twoLooks = { joint: '  ' as const, looks: [name, count] satisfies [unknown, unknown] }
  const shown = (text: string) =>
    written({ text }, { levels: [name], sample: 'Barn   3 of 4 owls', twoLooks }).flatMap(({ runs }) =>
      runs.map(({ text, bold, size, color }) => [text, bold, size, color]),
    )
  // The gap goes with the second part. The bold of the first comes from its look, so typing it as
  // bold changes nothing.
  const both = [
    ['Old mill', true, undefined, undefined],
    ['   7 bats', false, 15, '#777777'],
  ]
  expect([shown('Old mill   7 bats'), shown('**Old mill**   7 bats')]).toEqual([both, both])
  // Without a gap the run has no settings of its own and follows its level.
  expect(shown('Old mill')).toEqual([['Old mill', undefined, undefined, undefined]])
})

test('bold lines are right over the plain ones below them, and apart from those above, whatever a place has between its lines', () => {
  const text = '**Ann Lee**\nHarbour House\n0123 456\n**By night**\nThey fly.\nThey hunt.'
  const found = [0, 20].map(before => {
    const lines = written({ text }, { kind: 'content', levels: [{ ...level, before, mark }] })
    expect(lines.some(({ inherited }) => inherited?.mark)).toBe(false)
    return lines.map(para => para.before)
  })
  // Lines right under a bold one have no distance in either case. The second bold line has 12, to
  // which the halved 20 of the place adds 10. That 10 also stands between the two sentences, but
  // not between the short lines of the address.
  expect(found).toEqual([
    [0, 0, 0, 12, 0, 0],
    [0, 0, 0, 22, 0, 10],
  ])
  // Hyphens under bold names bring the marks back for the points alone, and the names still keep
  // their 12 to what is above.
  const points = written({ text: '**Ann**\n- Owls\n- Bats\n**Ben**\n- Mice' }, { levels: [{ ...level, mark }] })
  expect(points.map(({ inherited, before }) => [!!inherited?.mark, before])).toEqual([
    [false, 0],
    [true, 0],
    [true, 0],
    [false, 12],
    [true, 0],
  ])
})
