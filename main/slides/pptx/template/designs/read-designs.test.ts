/*
 * Checks how layouts are read into designs and how those are told in words. Most tests build a
 * master and its layouts as XML, run `readDesigns` on them and look at the places or at the lines
 * of `describeDesigns`; the last one hands over designs made by hand. Boxes are given in points as
 * x, y, width and height, at 12700 EMU to a point, so the page of 12192000 × 6858000 is 960 × 540.
 * What the tests expect follows from the estimates of letters and lines in `places`.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet, themeXml } from '../../../../../shared/office/template.fixture'
import { describeDesigns } from './describe-designs'
import { readDesigns } from './read-designs'

test('a title is told with the letters of one line, or of a few short ones, and a flat place for content with the room below it', () => {
  // No shape here sets a size, so these 30 points reach the places through the master's text
  // styles, and the letter counts below rest on them.
  const styles = ['title', 'body'].map(
    kind => `<p:${kind}Style><a:lvl1pPr><a:defRPr sz="3000"/></a:lvl1pPr></p:${kind}Style>`,
  )
  const master = sheet('sldMaster', [], { after: `<p:txStyles>${styles.join('')}</p:txStyles>` })
  // The title takes 780 / (0.52 × 30) = 50 letters a line and has height for two lines of 36
  // points. As such a line is long, one is counted: 0.85 × 50 = 42, told as 40.
  const shapes = [placeholder('title', [40, 20, 780, 80]), placeholder('obj', [40, 120, 780, 40])]
  // Broad margins leave a large box little room. Beyond the usual margins, about 305 points are
  // lost in width and 358 in height, so 475 × 42 remain: one line of 30 letters, of which 85% make
  // 25.
  const titled = placeholder('title', [40, 20, 780, 400]).replace('rIns="0" bIns="0"', 'rIns="3960000" bIns="4500000"')
  // A title 200 points wide takes nearly 13 letters a line. Five lines would fit, but four are the
  // most that count, which gives 43, told as 40 like the wide title of "Facts".
  const aside = [placeholder('title', [40, 40, 200, 200]), placeholder('obj', [280, 40, 640, 440])]
  const part = (name: string, xml: string) => ({ part: name, xml, rels: {} })
  const stamps = ['', 'Their logo'].map((asks, i) => placeholder('pic', [800, 120 + 80 * i, 120, 60], asks))
  const layouts = [
    part('stamp', sheet('sldLayout', stamps, { name: 'Stamp' })),
    part('aside', sheet('sldLayout', aside, { name: 'Aside' })),
    part('facts', sheet('sldLayout', shapes, { name: 'Facts' })),
    part('contact', sheet('sldLayout', [titled, placeholder('obj', [40, 200, 780, 200])], { name: 'Contact' })),
  ]
  const sheets = [{ look: '', theme: themeXml, master: part('m', master), layouts }]
  const designs = readDesigns(sheets, { cx: 12192000, cy: 6858000 })
  expect(describeDesigns(designs).slice(-2)).toEqual([
    '  - "Aside", "Facts": title (40) · content (400)',
    '  - "Contact": title (25) · content (210)',
  ])
  // The content starts at 120 and is 40 high. With nothing below, it grows down to 90% of the page
  // height, 486, and 486 - 120 = 366.
  expect(designs[2]?.places[1]?.box?.h).toBe(366 * 12700)
  expect(describeDesigns(designs).join()).toContain(
    'picture (120 × 60 px, small) · picture "Their logo" (120 × 60 px; shown whole)',
  )
})

test.each([
  ['boxes with heads in two rows', 8, 12, 'A a B b C c D d'],
  ['two long lists far apart', 8, 200, 'A a C c B b D d'],
])('%s are read in their order', (_, below, beside, order) => {
  // Even empty styles are needed: `readDesigns` returns no layout of a master that has no
  // `p:txStyles`.
  const styles = ['title', 'body'].map(kind => `<p:${kind}Style/>`)
  const master = sheet('sldMaster', [], { after: `<p:txStyles>${styles.join('')}</p:txStyles>` })
  const shapes = ['A', 'B', 'C', 'D'].flatMap((name, i) => {
    // The second column starts at 392 or at 580, while the rows stay 8 points apart. Only the gap
    // between the columns decides whether the boxes are read across or down.
    const [x, y] = [40 + (340 + beside) * (i % 2), 100 + (180 + below) * Math.floor(i / 2)]
    return [placeholder('body', [x, y, 340, 20], name), placeholder('body', [x, y + 20, 340, 160], name.toLowerCase())]
  })
  const layouts = [{ part: 'boxes', xml: sheet('sldLayout', shapes, { name: 'Boxes' }), rels: {} }]
  const sheets = [{ look: '', theme: themeXml, master: { part: 'm', xml: master, rels: {} }, layouts }]
  const [design] = readDesigns(sheets, { cx: 12192000, cy: 6858000 })
  // `order` counts the shapes as they were written, so it finds the name of each place again. Free
  // room has -1 and is left out.
  const named = design?.places.flatMap(({ order }) => (order < 0 ? [] : 'A a B b C c D d'.split(' ')[order]))
  expect(named?.join(' ')).toBe(order)
})

test('beside a column for the title and a few words, a design has free room where its master has the content', () => {
  const styles = ['title', 'body'].map(kind => `<p:${kind}Style/>`)
  const places = [placeholder('title', [40, 40, 240, 100]), placeholder('body', [340, 40, 580, 440])]
  const master = sheet('sldMaster', places, { after: `<p:txStyles>${styles.join('')}</p:txStyles>` })
  const column = [placeholder('title', [40, 40, 240, 100]), placeholder('body', [40, 200, 240, 200], 'A few words')]
  const layouts = [{ part: 'column', xml: sheet('sldLayout', column, { name: 'Column' }), rels: {} }]
  const sheets = [{ look: '', theme: themeXml, master: { part: 'm', xml: master, rels: {} }, layouts }]
  const [design] = readDesigns(sheets, { cx: 12192000, cy: 6858000 })
  // A box is told only of free room and of places that have grown, so the title and the words have
  // none. The room starts at 340, where the master's body does.
  expect(design?.places.map(({ kind, box }) => [kind, box?.x])).toEqual([
    ['title', undefined],
    ['text', undefined],
    ['room', 340 * 12700],
  ])
})

test('under key figures in the upper half of a page, a design has free room down to the foot', () => {
  const styles = ['title', 'body'].map(kind => `<p:${kind}Style/>`)
  const places = [placeholder('title', [40, 40, 880, 50]), placeholder('body', [40, 110, 880, 370])]
  const master = sheet('sldMaster', places, { after: `<p:txStyles>${styles.join('')}</p:txStyles>` })
  const figures = [40, 340, 640].flatMap(x => [
    placeholder('body', [x, 110, 260, 70], '0.0'),
    placeholder('body', [x, 185, 260, 55], 'What is measured'),
  ])
  const shapes = [placeholder('title', [40, 40, 880, 50]), ...figures]
  const layouts = [{ part: 'figures', xml: sheet('sldLayout', shapes, { name: 'Figures' }), rels: {} }]
  const sheets = [{ look: '', theme: themeXml, master: { part: 'm', xml: master, rels: {} }, layouts }]
  const [design] = readDesigns(sheets, { cx: 12192000, cy: 6858000 })
  const { kind, box } = design?.places.at(-1) ?? {}
  // The words under the figures end at 185 + 55 = 240 points, and the room is the last place of a
  // design.
  expect([kind, (box?.y ?? 0) > 240 * 12700]).toEqual(['room', true])
})

test('under a title over the whole page, free room is as wide, though others have theirs beside the content, and a last page has none', () => {
  const styles = ['title', 'body'].map(kind => `<p:${kind}Style/>`)
  const places = [placeholder('title', [40, 40, 240, 100]), placeholder('body', [340, 40, 580, 440])]
  const master = sheet('sldMaster', places, { after: `<p:txStyles>${styles.join('')}</p:txStyles>` })
  const layouts = ['Wide', 'Cierre'].map(name => ({
    part: name,
    xml: sheet('sldLayout', [placeholder('title', [40, 40, 880, 50])], { name }),
    rels: {},
  }))
  const sheets = [{ look: '', theme: themeXml, master: { part: 'm', xml: master, rels: {} }, layouts }]
  const [wide, last] = readDesigns(sheets, { cx: 12192000, cy: 6858000 })
  // The master's body starts at 340, beside its own narrow title. Here the room has to follow the
  // layout's title instead, from 40 and 880 wide.
  expect(wide?.places[1]).toMatchObject({ kind: 'room', box: { x: 40 * 12700, w: 880 * 12700 } })
  // Only the name differs between the two layouts, so it's the name that keeps the room away and
  // leaves the title alone.
  expect(last?.places.length).toBe(1)
})

test('over a title at the foot, a design has free room where its master has the content, and else up to the margin', () => {
  const styles = ['title', 'body'].map(kind => `<p:${kind}Style/>`)
  const title = placeholder('title', [40, 370, 360, 80])
  const words = placeholder('body', [40, 450, 360, 40])
  const roomOver = (...body: string[]) => {
    const master = sheet('sldMaster', [title, ...body], { after: `<p:txStyles>${styles.join('')}</p:txStyles>` })
    const layouts = [{ part: 'plain', xml: sheet('sldLayout', [title], { name: 'Plain' }), rels: {} }]
    const sheets = [{ look: '', theme: themeXml, master: { part: 'm', xml: master, rels: {} }, layouts }]
    const [design] = readDesigns(sheets, { cx: 12192000, cy: 6858000 })
    const { x = 0, y = 0, w = 0, h = 0 } = design?.places[1]?.box ?? {}
    return [x, y, w, h].map(length => Math.round(length / 12700))
  }
  expect(roomOver(placeholder('body', [40, 50, 880, 300]))).toEqual([40, 50, 880, 300])
  expect(roomOver()).toEqual([40, 40, 880, 303])
  // This body of the master lies below the title, at 450, so it can't lend its box to a room
  // above. The outcome is the same as without a body.
  expect(roomOver(words)).toEqual([40, 40, 880, 303])
})

test.each([
  ['en', '0', ['One', 'Two', 'Three']],
  ['ar', '1', ['Three', 'Two', 'One']],
])('the places of a template in "%s" are told from the side where its people begin to read', (_, rtl, order) => {
  const styles = ['title', 'body'].map(
    kind => `<p:${kind}Style><a:lvl1pPr rtl="${rtl}"><a:defRPr sz="2000"/></a:lvl1pPr></p:${kind}Style>`,
  )
  const master = sheet('sldMaster', [], { after: `<p:txStyles>${styles.join('')}</p:txStyles>` })
  const places = ['One', 'Two', 'Three'].map((words, i) => placeholder('body', [40 + 300 * i, 120, 260, 80], words))
  const layouts = [{ part: 'steps', xml: sheet('sldLayout', places, { name: 'Steps' }), rels: {} }]
  const sheets = [{ look: '', theme: themeXml, master: { part: 'm', xml: master, rels: {} }, layouts }]
  const [steps] = readDesigns(sheets, { cx: 12192000, cy: 6858000 })
  // The shapes are written from left to right in both cases. Only `rtl` in the master's styles
  // turns the order round.
  expect(steps?.places.flatMap(({ prompt }) => prompt ?? [])).toEqual(order)
})

test('what a place holds is told as its people use it: a title downwards by its columns, small letters with their size', () => {
  const styles = ['title', 'body'].map(
    kind => `<p:${kind}Style><a:lvl1pPr><a:defRPr sz="3000"/></a:lvl1pPr></p:${kind}Style>`,
  )
  const master = sheet('sldMaster', [], { after: `<p:txStyles>${styles.join('')}</p:txStyles>` })
  // At 30 points, 0.95 × 320 / 30 gives 10 letters to a column, and 0.6 × 140 / (1.4 × 30) gives 2
  // columns.
  const upright = placeholder('title', [780, 40, 140, 320]).replace('<a:bodyPr', '<a:bodyPr vert="eaVert"')
  // Its own 11 points win over the 30 of the master, and are few enough to be told as small. A
  // line takes 52 letters, 85% of which are told as 40.
  const small = placeholder('subTitle', [40, 400, 300, 16]).replace(
    '<a:p>',
    '<a:lstStyle><a:lvl1pPr><a:defRPr sz="1100"/></a:lvl1pPr></a:lstStyle><a:p>',
  )
  // It gets a vertical type below and has no East Asian letters, so it must be dropped. As the
  // last layout it would otherwise be the line that is looked at.
  const vertical = sheet('sldLayout', [upright], { name: 'Vertical Title' })
  const layouts = [
    { part: 'cover', rels: {}, xml: sheet('sldLayout', [upright, small], { name: 'Cover' }) },
    { part: 'unused', rels: {}, xml: vertical.replace('<p:sldLayout ', '<p:sldLayout type="vertTitleAndTx" ') },
  ]
  const sheets = [{ look: '', theme: themeXml, master: { part: 'm', xml: master, rels: {} }, layouts }]
  const told = describeDesigns(readDesigns(sheets, { cx: 12192000, cy: 6858000 })).slice(-1)
  expect(told).toEqual(['  - "Cover": title (runs downwards: 2 columns of 10) · text (40, one line, small: 11 pt)'])
})

test('a model hears of titles whose main words begin with capitals, where most slides have them so', () => {
  const designsWith = (...titles: string[]) =>
    titles.map((prompt, order) => ({
      ...{ name: `slide ${order}`, part: 'layout', slide: `s${order}` },
      places: [{ kind: 'title' as const, order, prompt, letters: 40 }],
    }))
  const isTold = (...titles: string[]) =>
    describeDesigns(designsWith(...titles))
      .join()
      .includes('with Capitals')
  const [first, ...others] = ['Owls of the North', 'What They Hunt', 'Nests and Young Owls', 'Owls in Old Barns']
  expect(isTold(first ?? '', ...others)).toBe(true)
  // Two of the four titles now have small letters in their main words, and half isn't enough to
  // count as most.
  expect(isTold('Owls of the north', 'What they hunt', ...others.slice(1))).toBe(false)
})
