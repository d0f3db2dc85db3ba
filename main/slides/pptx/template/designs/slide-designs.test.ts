/*
 * Builds small decks as slide XML in memory and checks which designs are read from them: the
 * places that a new slide can fill, their order, and what stays, goes or is counted on. Most tests
 * hand a whole deck to OwnSlides and readSlideDesigns, while some take the leaves from the XML
 * themselves and call designsOn; describeDesigns turns the result into the lines of text that a
 * few of them match. Boxes are written [x, y, w, h] on a page of 960 by 540, for which the reader
 * gets 12192000 by 6858000. The tests share no state, so a deck can be changed without touching
 * another test.
 */
import { expect, test } from 'vitest'
import {
  type At,
  block,
  picture,
  placeholder,
  shape,
  sheet,
  textBody,
  words,
  xfrm,
} from '../../../../../shared/office/template.fixture'
import { describeDesigns } from './describe-designs'
import { leavesOf, treeOf, withOneTitle } from './leaves'
import { OwnSlides } from './own-slides'
import { designsOn, readSlideDesigns } from './slide-designs'

// Three slides have their own position typed in the same box, as 02, 03 and 05. The fourth has a
// number field elsewhere and a large 01 that does not match its position, so that one has to
// remain a place.
test('the page number that a finished deck has typed on each slide is counted on, and no place to fill', () => {
  // The two bars come first on every slide, so a slide's own shapes start at order 2. The orders
  // expected below count from there: title 2, typed number 3.
  const slideOf = (shapes: string[], i: number) => ({
    part: `slide${i + 1}`,
    layout: 'blank',
    rels: {},
    xml: sheet('sld', [block([0, 0, 960, 10]), block([0, 500, 960, 10]), ...shapes]),
  })
  // Title and number keep their boxes from page to page, and only the text below moves, to x 60,
  // 260 and 460.
  const page = (title: string, number: string, x: number) => [
    words(title, [130, 24, 640, 40], 28),
    words(number, [30, 28, 70, 40], 20),
    words(`${title}?`, [x, 200, 300, 200], 14),
  ]
  const slides = [
    [words('Owls', [60, 200, 400, 60], 44)],
    page('What', '02', 60),
    page('Why', '03', 260),
    [
      words('01', [60, 200, 200, 200], 80),
      words('Part', [400, 200, 400, 60], 44),
      placeholder('sldNum', [900, 500, 40, 20], '‹#›'),
    ],
    page('How', '05', 460),
  ].map(slideOf)
  // One empty sheet is both the master and the layout that the slides name, so whatever look is
  // found comes from the slides themselves.
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const designs = readSlideDesigns(
    new OwnSlides([{ theme: '', master: part, layouts: [part] }], slides, {
      cx: 12192000,
      cy: 6858000,
    }),
  )
  // Order is the index of the shape on its slide, from zero: on slide 4 the bars are 0 and 1, the
  // large 01 is 2, Part is 3 and the field is 4. That slide is expected to be padded although its
  // field shows no digits, as the typed numbers of the others are. The cover has no number at all.
  expect(designs.map(({ name, number, places }) => [name, number, places.map(({ prompt }) => prompt)])).toEqual([
    ['slide 1', undefined, ['Owls']],
    ['slide 2', { order: 3, isPadded: true }, ['What', 'What?']],
    ['slide 3', { order: 3, isPadded: true }, ['Why', 'Why?']],
    ['slide 4', { order: 4, isPadded: true }, ['Part', '01']],
    ['slide 5', { order: 3, isPadded: true }, ['How', 'How?']],
  ])
})

// One slide has a typed 3 exactly where the other three have a field, and it is the third slide.
test('a number typed on one slide is its page number where the other slides have theirs, and no place to fill', () => {
  // The 9 stored in the field is the position of none of the four slides, so the field can't be
  // recognised by its text, just by its type.
  const counted = shape(
    xfrm([880, 500, 40, 20]),
    '<p:txBody><a:p><a:fld type="slidenum"><a:t>9</a:t></a:fld></a:p></p:txBody>',
  )
  const slides = [counted, counted, words('3', [880, 500, 40, 20], 10), counted].map((number, i) => ({
    part: `slide${i + 1}`,
    layout: 'blank',
    rels: {},
    xml: sheet('sld', [
      block([0, 0, 960, 10]),
      block([0, 530, 960, 10]),
      words(`Owls ${i}`, [60, 20, 640, 60], 40),
      words('Why?', [60 + 90 * i, 200, 300, 60], 14),
      number,
    ]),
  }))
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const size = { cx: 12192000, cy: 6858000 }
  const designs = readSlideDesigns(new OwnSlides([{ theme: '', master: part, layouts: [part] }], slides, size))
  const typed = designs.find(({ slide }) => slide === 'slide3')
  // Two places are left, the title and the question. The number is the fifth shape after two bars
  // and two texts, hence order 4.
  expect([typed?.places.length, typed?.number?.order]).toEqual([2, 4])
})

// Both lines start with a number that differs from slide to slide and keep their height. The
// temperatures 7, 9, 12 and 15 do not follow the slides' positions and stand mid-page at y 300;
// the line at y 500 counts 1, 2, 3, 4.
test('of what stands at one height with another number on each slide, only a line at the foot is no place to fill', () => {
  const slides = [7, 9, 12, 15].map((count, i) => ({
    part: `slide${i + 1}`,
    layout: 'blank',
    rels: {},
    xml: sheet('sld', [
      block([0, 0, 960, 10]),
      block([0, 530, 960, 10]),
      words(`Owls ${'of the north '.repeat(i)}`, [60, 20, 640, 60], 40),
      words(`${count} °C`, [60 + 40 * i, 300, 200, 40], 14),
      words(`${i + 1}   Our owls`, [60, 500, 200, 20], 10),
    ]),
  }))
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const sheets = [{ theme: '', master: part, layouts: [part] }]
  const [, second] = readSlideDesigns(new OwnSlides(sheets, slides, { cx: 12192000, cy: 6858000 }))
  // On the second slide the repeated words occur once and end in a blank, which the expected
  // prompt does not have. The line at the foot, here starting with 2, is missing from the places.
  expect(second?.places.map(({ prompt }) => prompt)).toEqual(['Owls of the north', '9 °C'])
})

// The words of the cards are body placeholders and not free text boxes, which the other three
// slides use. Finding parts alike must not depend on the kind of box that holds the words.
test('several parts alike are told as such on a finished slide that has all its words in places for text', () => {
  // The cards are 300 wide and 300 apart, so their blocks touch without a gap: 0 to 300, 300 to
  // 600, 600 to 900. The words keep 20 clear on both sides.
  const cards = [0, 1, 2].flatMap(i => [
    block([300 * i, 120, 300, 300]),
    placeholder('body', [20 + 300 * i, 160, 260, 40], `Owl ${i}`),
    placeholder('body', [20 + 300 * i, 220, 260, 160], `flies by night ${i}`),
  ])
  const slide = (i: number, shapes: string[]) => ({
    part: `slide${i}`,
    layout: 'blank',
    rels: {},
    xml: sheet('sld', [block([0, 0, 960, 10]), block([0, 530, 960, 10]), ...shapes]),
  })
  const others = [1, 2, 3].map(i => slide(i, [words('Owls', [60 * i, 20, 640, 60], 40)]))
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const sheets = [{ theme: '', master: part, layouts: [part] }]
  const designs = readSlideDesigns(new OwnSlides(sheets, [...others, slide(4, cards)], { cx: 12192000, cy: 6858000 }))
  // The three cards are told once, with the words of the first as the example and the count in
  // front.
  expect(describeDesigns(designs).join('\n')).toMatch(/3 × \(text "Owl 0".*, text "flies by night 0"/)
})

test("steps above and below a line are told along it, and after them what stands at the foot of the pages, unless the company's address is named so", () => {
  // Odd steps stand below the line and even ones above it. The boxes are 210 wide but just 170
  // apart, so neighbours share 40 in x: the first ends at 240 and the second starts at 200. No
  // clean column separates them, and reading row by row would tell steps 1, 3 and 5 before 2 and
  // 4.
  const steps = [0, 1, 2, 3, 4].flatMap(i => [
    words(`${i + 1} May`, [30 + 170 * i, i % 2 ? 340 : 140, 210, 26], 16),
    words(`Owl ${i + 1}`, [30 + 170 * i, i % 2 ? 370 : 170, 210, 60], 22),
  ])
  const slides = [[], steps, [], []].map((drawn, i) => ({
    part: `slide${i + 1}`,
    layout: 'blank',
    rels: {},
    xml: sheet('sld', [
      block([0, 0, 960, 10]),
      block([60, 270, 840, 10]),
      words(`Owls ${i}`, [60 + 30 * i, 30, 640, 60], 40),
      ...drawn,
      words('Búho', [85, 490, 150, 24], 14),
    ]),
  }))
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  // Takes the deck as an argument so that the same reading can be repeated with one slide changed.
  // The steps are on the second slide, and its places are given in the order in which they are
  // filled.
  const promptsOn = (all: typeof slides) =>
    readSlideDesigns(new OwnSlides([{ theme: '', master: part, layouts: [part] }], all, { cx: 12192000, cy: 6858000 }))
      .find(({ slide }) => slide === 'slide2')
      ?.places.map(({ prompt }) => prompt)
  const along = [1, 2, 3, 4, 5].flatMap(i => [`${i} May`, `Owl ${i}`])
  expect(promptsOn(slides)).toEqual(['Owls 1', ...along, 'Búho'])
  // The title of the last slide becomes an address whose domain is the word at the foot without
  // its accent and capital. That is enough to make the foot line the company's name, so it is no
  // longer a place.
  const [last] = slides.slice(-1)
  const xml = last?.xml.replace('Owls 3', 'Write to ann@buho.example') ?? ''
  // The comparison by identity works because slice copies references and not the slides. The
  // changed slide is a new object, so the deck read first keeps its XML.
  expect(promptsOn(slides.map(slide => (slide === last ? { ...slide, xml } : slide)))).toEqual(['Owls 1', ...along])
})

test('what stands on a map belongs to the words of its list that say the same, or have its colour, and else to none', () => {
  const colors = ['AA0000', '00AA00', '0000AA']
  // The marks are out of step with the list on purpose: from the top, and from the left too, they
  // come as second, third, first. Pairing them with the list by position would give wrong parts.
  const marks = [
    [300, 400],
    [100, 150],
    [200, 290],
  ]
  // The marks on the map keep their three colours in every case, and what varies is their labels
  // and the colours of the little bars in the list. If fewer colours are passed than there are
  // marks, the remaining bars are drawn with none given.
  const partsWith = (labels: string[], dots = colors) => {
    const places = marks.flatMap(([x = 0, y = 0], i) => [
      block([x - 40, y - 30, 110, 90], colors[i]),
      words(labels[i] ?? '', [x, y, 30, 30], 12),
      block([540, 120 + 120 * i, 8, 30], dots[i]),
      words(`${i + 1}`, [560, 120 + 120 * i, 30, 30], 20),
      words(`Owl ${'abc'[i]}`, [600, 120 + 120 * i, 300, 60], 18),
    ])
    const slides = [[], places, [], []].map((drawn, i) => ({
      part: `slide${i + 1}`,
      layout: 'blank',
      rels: {},
      xml: sheet('sld', [
        block([0, 0, 960, 10]),
        block([0, 530, 960, 10]),
        words(`Owls ${i}`, [60, 30, 640, 60], 40),
        ...drawn,
      ]),
    }))
    const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
    const size = { cx: 12192000, cy: 6858000 }
    const read = readSlideDesigns(new OwnSlides([{ theme: '', master: part, layouts: [part] }], slides, size))
    const found = read.find(({ slide }) => slide === 'slide2')
    // Parts hold the orders of shapes, which are turned back into words here. Sorting the words of
    // a part makes the comparison independent of the order inside it, though not of the order of
    // the parts.
    const saidAt = (order: number) => found?.places.find(place => place.order === order)?.prompt
    return [!!found?.isFixed, found?.parts?.map(orders => orders.map(saidAt).sort().join())]
  }
  // In the first case the labels equal the numbers of the list and the colours agree as well. In
  // the second the letters occur nowhere in the list, so colour alone has to pair them.
  expect(partsWith(['1', '2', '3'])).toEqual([true, ['1,1,Owl a', '2,2,Owl b', '3,3,Owl c']])
  expect(partsWith(['N', 'E', 'B'])).toEqual([true, ['1,N,Owl a', '2,E,Owl b', '3,B,Owl c']])
  // Just the first bar still has the colour of its mark. One match among three is not enough: even
  // that mark joins no part, and the design is no longer fixed.
  expect(partsWith(['N', 'E', 'B'], ['AA0000'])).toEqual([false, ['1,Owl a', '2,Owl b', '3,Owl c']])
})

// The title has 55 characters in a box of 400 by 60 at size 44, and 50 are granted. The label has
// 4 in one line on a disc 92 across, and 6 are granted, although the disc is high enough for more
// than one line.
test("a new title may be as long as the company's own, and a label on a disc has only the old one's lines", () => {
  const long = 'What our owls eat in a hard winter, and what they leave'
  const label = shape(`${xfrm([300, 300, 92, 92])}<a:prstGeom prst="ellipse"/>`, textBody('Mice', 16))
  const slides = [[words(long, [60, 200, 400, 60], 44), label], [], [], []].map((drawn, i) => ({
    part: `slide${i}`,
    layout: 'blank',
    rels: {},
    xml: sheet('sld', [block([0, 0, 960, 10]), block([0, 530, 960, 10]), ...drawn]),
  }))
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const sheets = [{ theme: '', master: part, layouts: [part] }]
  const [design] = readSlideDesigns(new OwnSlides(sheets, slides, { cx: 12192000, cy: 6858000 }))
  expect(design?.places.map(({ letters }) => letters)).toEqual([50, 6])
})

test('the number at the end of each bar belongs to the words on its line, and the bar to the number', () => {
  // A bar is 5 wide for each day and its number starts 5 after its end: 90 days give a bar from
  // 260 to 710 and a number at 715, while 4 days end at 280 with the number at 285. The numbers
  // therefore do not line up in a column, and only their row ties them to the words.
  const bar = (what: string, days: number, i: number) => [
    words(what, [60, 150 + 100 * i, 180, 60]),
    block([260, 150 + 100 * i, 5 * days, 60]),
    words(`${days} days`, [265 + 5 * days, 150 + 100 * i, 140, 60]),
  ]
  const xml = sheet('sld', [
    words('Milk', [60, 80, 700, 40], 40),
    ...[bar('Shops', 90, 0), bar('Markets', 50, 1), bar('Farms', 4, 2)].flat(),
  ])
  const slides = [1, 2, 3, 4].map(i => ({ part: `slide${i}`, layout: 'blank', rels: {}, xml }))
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const sheets = [{ theme: '', master: part, layouts: [part] }]
  const [design] = readSlideDesigns(new OwnSlides(sheets, slides, { cx: 12192000, cy: 6858000 }))
  const [title, ...rest] = design?.places.map(({ prompt }) => prompt) ?? []
  // The title is taken off first, then the rest is compared as one string: the words of all rows
  // from the top, followed by their numbers from the top.
  expect([title, rest.join()]).toEqual(['Milk', 'Shops,Markets,Farms,90 days,50 days,4 days'])
  // The title is shape 0, and every row adds words, bar and number: 1, 2, 3, then 4, 5, 6, then 7,
  // 8, 9. A part names the words and the number and leaves the bar out.
  expect(JSON.stringify(design?.parts)).toBe('[[1,3],[4,6],[7,9]]')
  // A bar refers to its number by order, and was drawn directly before it, so the difference is -1
  // in each row.
  expect(design?.drawn?.bars?.map(({ order, place }) => order - place)).toEqual([-1, -1, -1])
})

test('bars on two sides come with their numbers in the order of their rows, or not at all if one side cannot follow', () => {
  // The unit sets the scale of the right side alone; the left is always drawn at 2.5. At 2.5 the
  // first bar on the right is 130 wide for its 52, at 4 it is 208, and then equal values have
  // unequal lengths on the two sides.
  const designWith = (unit: number) => {
    const row = (what: string, x: number, value: number, i: number, unit: number) => [
      words(what, [x, 150 + 60 * i, 150, 30]),
      block([x + 160, 150 + 60 * i, unit * value, 30]),
      words(`${value}`, [x + 165 + unit * value, 150 + 60 * i, 40, 30]),
    ]
    const xml = sheet('sld', [
      words('Why people buy milk', [40, 40, 700, 40], 40),
      ...[78, 56, 45, 35].flatMap((value, i) => row(`For ${'abcd'[i]}`, 40, value, i, 2.5)),
      ...[52, 38, 24, 17].flatMap((value, i) => row(`Not ${'abcd'[i]}`, 490, value, i, unit)),
    ])
    const slides = [1, 2, 3, 4].map(i => ({ part: `slide${i}`, layout: 'blank', rels: {}, xml }))
    const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
    const sheets = [{ theme: '', master: part, layouts: [part] }]
    return readSlideDesigns(new OwnSlides(sheets, slides, { cx: 12192000, cy: 6858000 }))[0]
  }
  // Keeps the prompts that start with a digit, which drops the title and the words of the rows.
  // The left side is told from top to bottom before the right one.
  const numbers = designWith(2.5)?.places.flatMap(({ prompt = '' }) => (/^\d/.test(prompt) ? prompt : []))
  expect(numbers?.join()).toBe('78,56,45,35,52,38,24,17')
  // With one scale for both sides the design is told; with 4 on the right it is marked as untold.
  // The double negation makes a missing mark count as false.
  expect([2.5, 4].map(unit => !!designWith(unit)?.isUntold)).toEqual([false, true])
})

test('a stamp on one of several parts alike is filled after them', () => {
  const figures = [0, 1, 2].flatMap(i => [
    block([40 + 300 * i, 120, 280, 200]),
    words(`${i + 3}00`, [50 + 300 * i, 160, 260, 100], 60),
    words(`owls in ${'abc'[i]}`, [40 + 300 * i, 350, 280, 40], 22),
  ])
  // The stamp runs from 810 to 900 and from 285 to 311, inside the third block, which covers 640
  // to 920 and 120 to 320. By position alone it would belong to that part and make it unlike the
  // other two.
  const stamp = words('Fragile', [810, 285, 90, 26], 14)
  const slides = [['Owls'], ['Our owls', ...figures, stamp], ['Why'], ['How']].map(([title = '', ...drawn], i) => ({
    part: `slide${i + 1}`,
    layout: 'blank',
    rels: {},
    xml: sheet('sld', [
      block([0, 0, 960, 10]),
      block([0, 530, 960, 10]),
      words(title, [60, 20, 640, 60], 40),
      ...drawn,
    ]),
  }))
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const size = { cx: 12192000, cy: 6858000 }
  const designs = readSlideDesigns(new OwnSlides([{ theme: '', master: part, layouts: [part] }], slides, size))
  // The design is found by having parts, so the test also fails if the stamp keeps the three
  // figures from being recognised as alike.
  const filled = designs.find(({ parts }) => parts)?.places.map(({ prompt }) => prompt)
  expect(filled).toEqual(['Our owls', '300', '400', '500', 'owls in a', 'owls in b', 'owls in c', 'Fragile'])
})

// The same six texts are placed at two heights. From 200 there is room above them for a title, and
// the description offers one; from 40 there is none. In both cases all six places are plain text,
// the larger heads included.
test.each([
  [200, 'title (40) · '],
  [40, 'no title · '],
])('where several parts alike are all that a slide shows, none of their heads is its title: from %i', (top, title) => {
  const parts = [0, 1, 2].flatMap(i => [
    words(`Owl ${i}`, [40 + 300 * i, top, 280, 40], 20),
    words(`It hoots ${i} times`, [40 + 300 * i, top + 50, 280, 120], 12),
  ])
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const slide = { part: 'slide1', layout: 'blank', rels: {}, xml: sheet('sld', parts) }
  const size = { cx: 12192000, cy: 6858000 }
  // designsOn takes slides together with leaves that are already read, so a single slide can be
  // checked without a deck around it.
  const read = [{ slide, leaves: leavesOf(treeOf(slide.xml)) }]
  const designs = designsOn(read, size, [{ theme: '', master: part, layouts: [part] }])
  expect(designs[0]?.places.map(({ kind }) => kind)).toEqual(Array(6).fill('text'))
  expect(describeDesigns(designs).at(-1)).toContain(`"slide 1": ${title}text "Owl 0"`)
})

// The line has size 20 and the heads have 24, so size alone would choose wrongly. What speaks for
// the line is that it stands above both, and its span from 40 to 640 reaches over the first head
// and into the second. It is also drawn last, so being first among the places does not come from
// the order of the shapes.
test('the line over several parts is the title of their slide, though their heads are larger', () => {
  const heads = ['Yes', 'No'].map((head, i) => words(head, [40 + 460 * i, 100, 440, 40], 24))
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const shapes = [...heads, words('What do owls eat?', [40, 20, 600, 40], 20)]
  const slide = { part: 'slide1', layout: 'blank', rels: {}, xml: sheet('sld', shapes) }
  const read = [{ slide, leaves: leavesOf(treeOf(slide.xml)) }]
  const [design] = designsOn(read, { cx: 12192000, cy: 6858000 }, [{ theme: '', master: part, layouts: [part] }])
  expect(design?.places.map(({ kind, prompt }) => [kind, prompt])).toEqual([
    ['title', 'What do owls eat?'],
    ['text', 'Yes'],
    ['text', 'No'],
  ])
})

test('of a slide with several places for titles, none is the one of its layout, which may stay empty', () => {
  const titles = ['Owls at night', 'Barn', 'Wood'].map((text, i) =>
    placeholder('title', [40, 20 + 90 * i, 600, 60], text),
  )
  const part = { part: 'usual', rels: {}, xml: sheet('sldLayout', [placeholder('title', [40, 20, 880, 60])]) }
  const ofLayout = [titles, titles.slice(0, 1)].map(shapes => {
    const slide = { part: 'slide1', layout: 'usual', rels: {}, xml: sheet('sld', [...shapes, placeholder('body')]) }
    // withOneTitle has to run on the leaves before designsOn gets them, as the slide may have
    // three placeholders of the type title.
    const read = [{ slide, leaves: withOneTitle(leavesOf(treeOf(slide.xml))) }]
    const [design] = designsOn(read, { cx: 12192000, cy: 6858000 }, [{ theme: '', master: part, layouts: [part] }])
    return design?.places.map(({ isOfLayout }) => !!isOfLayout)
  })
  // The lists have three entries and one, so the body placeholder without any text adds no place.
  // None of the titles is marked as the layout's.
  expect(ofLayout).toEqual([[false, false, false], [false]])
})

// The same square picture is drawn 2 and 60 wide. Its id has no entry in the rels, and it is a
// place all the same when it is large enough.
test('a picture that is too small to be seen is no place to fill', () => {
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const kindsWith = (w: number) => {
    const xml = sheet('sld', [words('Owls', [130, 40, 640, 40], 28), picture('old', [480, 270, w, w])])
    const read = [{ slide: { part: 'slide1', layout: 'blank', rels: {}, xml }, leaves: leavesOf(treeOf(xml)) }]
    const [cover] = designsOn(read, { cx: 12192000, cy: 6858000 }, [{ theme: '', master: part, layouts: [part] }])
    return cover?.places.map(({ kind }) => kind)
  }
  expect([2, 60].map(kindsWith)).toEqual([['title'], ['title', 'picture']])
})

// Picture b is the middle one of three on the first slide and stands alone on the second. It comes
// again on both, but the row keeps its three places, while the second slide loses its picture.
// Picture d occurs once and stays a place.
test('a small picture that comes again is gone, but for one of several beside each other', () => {
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const rels = { a: 'a.jpg', b: 'b.jpg', c: 'c.jpg', d: 'd.jpg' }
  // The nine slides without pictures share one empty array, which does no harm as it is just
  // mapped over. They bring the deck to twelve slides, against which a repeated picture is
  // measured.
  const read = [['a', 'b', 'c'], ['b'], ['d'], ...Array<string[]>(9).fill([])].map((ids, i) => {
    const pictures = ids.map((id, at) => picture(id, [100 + 250 * at, 200, 180, 180]))
    const xml = sheet('sld', [words(`Owls ${'and others '.repeat(i)}`, [130, 40 + 20 * i, 640, 40], 28), ...pictures])
    return { slide: { part: `slide${i}`, layout: 'blank', rels, xml }, leaves: leavesOf(treeOf(xml)) }
  })
  const designs = designsOn(read, { cx: 12192000, cy: 6858000 }, [{ theme: '', master: part, layouts: [part] }])
  const counts = designs.map(({ places }) => places.filter(({ kind }) => kind === 'picture').length)
  expect(counts.slice(0, 3)).toEqual([3, 0, 1])
})

test('where layouts give words no look, the slides that do are the designs', () => {
  const titled = (title: string, at?: [number, number, number, number]) =>
    shape(at ? xfrm(at) : '', textBody(title, 40), '<p:ph type="title"/>')
  // The first slide has two title placeholders, and the second of them is expected as text. The
  // last one has a title without a box of its own.
  const slides = [
    [titled('Yellow', [400, 200, 400, 80]), titled('Lorem ipsum', [400, 300, 300, 30])],
    [titled('Ipsum', [40, 20, 800, 60]), words('Lorem ipsum', [40, 100, 300, 200], 14)],
    [titled('Ipsum', [40, 20, 800, 60]), words('Lorem ipsum', [500, 100, 300, 200], 14)],
    [titled('Ipsum'), words('Lorem ipsum', [40, 300, 700, 100], 14)],
  ].map((shapes, i) => ({ part: `slide${i + 1}`, layout: 'layout', rels: {}, xml: sheet('sld', shapes) }))
  const designsOf = (style: string) => {
    // The style goes in before the first paragraph, where a text body keeps its list style. With
    // an empty string the sheets hold a title place that says nothing about its letters.
    const shapes = [block([0, 0, 960, 540]), placeholder('title', [40, 20, 880, 60]).replace('<a:p>', `${style}<a:p>`)]
    const sheetOf = (part: string, root: string) => ({ part, rels: {}, xml: sheet(root, shapes) })
    const design = { theme: '', master: sheetOf('master', 'sldMaster'), layouts: [sheetOf('layout', 'sldLayout')] }
    return readSlideDesigns(new OwnSlides([design], slides, { cx: 12192000, cy: 6858000 }))
  }
  const designs = designsOf('')
  expect(designs.map(({ places }) => places.map(({ kind }) => kind))).toEqual(Array(4).fill(['title', 'text']))
  // At size 40 the count comes to one letter per 25 of width: 400 gives 16, 800 gives 32, and the
  // layout's 880 gives 35.2, cut to 35.
  expect(designs.map(({ places }) => places[0]?.letters)).toEqual([16, 32, 32, 35]) // the last stands where its layout says
  // Once the layout sets the title's size, here 40 points, no slide is taken as a design.
  expect(designsOf('<a:lstStyle><a:lvl1pPr><a:defRPr sz="4000"/></a:lvl1pPr></a:lstStyle>')).toEqual([])
})

// In the first case arrows 160 wide stand 150 apart and their texts alternate above and below. In
// the second a text ends at 172 while the next date starts at 170 on the other side, so the rows
// run into each other. In the third neither left to right nor top to bottom gives the right order,
// and only the years do: the first is at the left near the foot, the last near the top.
test.each([
  [
    'dates in arrows, and texts over and under these',
    (i: number): At => [40 + 150 * i, 270, 160, 50],
    (i: number): At => [40 + 150 * i, i % 2 ? 360 : 140, 150, 100],
  ],
  [
    'dates on both sides of an upright line, each over its text',
    (i: number): At => [i % 2 ? 500 : 160, 90 + 80 * i, 80, 20],
    (i: number): At => [i % 2 ? 500 : 160, 112 + 80 * i, 300, 60],
  ],
  [
    'dates all over the page',
    (i: number): At => [[40, 300, 700, 420, 120][i] ?? 0, [400, 300, 340, 180, 110][i] ?? 0, 200, 24],
    (i: number): At => [[40, 300, 700, 420, 120][i] ?? 0, [425, 325, 365, 205, 135][i] ?? 0, 200, 40],
  ],
])('%s are told one after the other', (_, dateAt, textAt) => {
  const drawn = [0, 1, 2, 3, 4].flatMap(i => [words(`${2016 + i}`, dateAt(i), 16), words(`Owl ${i}`, textAt(i), 12)])
  const slides = [[], [block([478, 90, 4, 400]), ...drawn], [], []].map((shapes, i) => ({
    part: `slide${i + 1}`,
    layout: 'blank',
    rels: {},
    xml: sheet('sld', [
      block([0, 0, 960, 10]),
      block([0, 530, 960, 10]),
      words(`Owls ${i}`, [60 + 30 * i, 20, 640, 50], 40),
      ...shapes,
    ]),
  }))
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const size = { cx: 12192000, cy: 6858000 }
  const designs = readSlideDesigns(new OwnSlides([{ theme: '', master: part, layouts: [part] }], slides, size))
  const told = designs.find(({ slide }) => slide === 'slide2')?.places.map(({ prompt }) => prompt)
  expect(told).toEqual(['Owls 1', ...[0, 1, 2, 3, 4].flatMap(i => [`${2016 + i}`, `Owl ${i}`])])
})

test('what the old talk was about is no name of the house, and a photograph that one slide shows is no look', () => {
  const photo = (id: string) => picture(id, [500, 100, 300, 300])
  // The rotation is given in 60000ths of a degree, so this is a tilt of 30 degrees to the left, as
  // of a mark across the page.
  const draft = words('Draft', [200, 200, 500, 90], 60).replace('<a:xfrm', '<a:xfrm rot="-1800000"')
  const page = (title: string, ...more: string[]) => [
    words('收购蓝鲸科技公司', [400, 515, 200, 16], 9),
    ...[words('Sale of Zeta GmbH', [40, 515, 300, 16], 9), words('Owl AG', [700, 515, 200, 16], 9)],
    ...[block([0, 0, 960, 9]), words(title, [40, 24, 640, 40], 28), picture('logo', [880, 20, 60, 30]), ...more],
  ]
  // All slides have the photograph's file among their rels, and twice at that, but a single slide
  // shows it. What counts is the pictures drawn and not the files listed.
  const rels = { logo: 'logo.png', photo: 'photo.png', again: 'photo.png' }
  const slides = [
    [words('Sale of Zeta GmbH', [40, 200, 800, 90], 44)],
    page('What', photo('photo'), draft),
    page('Why', words('Because', [40, 100, 300, 200])),
    page('How', block([40, 100, 300, 200])),
  ].map((shapes, i) => ({ part: `slide${i + 1}`, layout: 'blank', rels, xml: sheet('sld', shapes) }))
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const size = { cx: 12192000, cy: 6858000 }
  const [, what] = readSlideDesigns(new OwnSlides([{ theme: '', master: part, layouts: [part] }], slides, size))
  // Of the three lines at the foot, the one that repeats the cover's title and the Chinese one are
  // to be replaced; Owl AG stays with the logo, and the tilted word is no place. A picture without
  // a prompt is listed by its kind, and the plain sort puts capitals before small letters and
  // Chinese last.
  expect(what?.places.map(({ kind, prompt }) => prompt ?? kind).sort()).toEqual([
    'Sale of Zeta GmbH',
    'What',
    'picture',
    '收购蓝鲸科技公司',
  ])
})

test('a picture on a few slides of a finished deck is no look of its house, as one on most slides is', () => {
  const slides = Array.from({ length: 10 }, (_, i) => ({
    part: `slide${i + 1}`,
    layout: 'blank',
    rels: { logo: 'logo.png', chat: 'chat.png', face: 'face.png' },
    xml: sheet('sld', [
      block([0, 0, 960, 10]),
      words(`Owls ${'abcdefghij'[i]}`, [60, 20, 640, 60], 40),
      words('Why?', [60, 100 + 30 * i, 300, 60], 14),
      picture('logo', [880, 20, 60, 30]),
      ...(i === 3 || i === 4 ? [picture('chat', [400, 100, 400, 400]), picture('face', [880, 460, 60, 60])] : []),
    ]),
  }))
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const designs = readSlideDesigns(
    new OwnSlides([{ theme: '', master: part, layouts: [part] }], slides, {
      cx: 12192000,
      cy: 6858000,
    }),
  )
  const [usual, shown] = [designs[2], designs[3]]
  expect([usual?.places.map(({ kind }) => kind), usual?.gone]).toEqual([['title', 'text'], undefined])
  // Both pictures are on two of ten slides. The large one, 400 square, becomes a place, and the
  // small one is gone: bar 0, title 1, text 2, logo 3, large picture 4, small picture 5. The logo,
  // on all ten, is neither.
  expect([shown?.places.map(({ kind }) => kind), shown?.gone]).toEqual([['title', 'text', 'picture'], [5]])
})

test('what a house is named after, works with or shows on both of its ends stays there, and no photograph on its cover', () => {
  const picturesIn = (told: string, on: number[], { end = 'Any questions?', h = 240, isDrawn = false } = {}) => {
    // The description is added by replacing the empty name in the fixture's XML. If the fixture
    // wrote something else there, replace would leave the text unchanged and the picture would
    // have no description.
    const own = picture('own', [600, 200, 300, h]).replace('name=""', `name="" descr="${told}"`)
    const slides = Array.from({ length: 10 }, (_, i) => ({
      part: `slide${i + 1}`,
      layout: 'blank',
      rels: { logo: 'logo.png', ...(on.includes(i) && { own: 'own.png' }) },
      ...(isDrawn && { drawings: ['own.png'] }),
      xml: sheet('sld', [
        block([0, 0, 960, 10]),
        words(`Nests ${'abcdefghij'[i]}`, [60, 20, 640, 60], 40),
        words(i === 9 ? end : i === 0 ? 'Lower Craneford Crane Rental' : 'Why?', [60, 100 + 30 * i, 300, 60], 14),
        picture('logo', [880, 20, 60, 30]),
        ...(on.includes(i) ? [own] : []),
      ]),
    }))
    const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
    const size = { cx: 12192000, cy: 6858000 }
    const designs = readSlideDesigns(new OwnSlides([{ theme: '', master: part, layouts: [part] }], slides, size))
    // A picture that is neither gone nor a place counts as staying. A slide for which no design is
    // found also ends up there, so the expected lists need cases with the other two answers as
    // well.
    return on.map(i => {
      const { gone, places = [] } = designs.find(({ name }) => name === `slide ${i + 1}`) ?? {}
      return gone ? 'gone' : places.some(({ kind }) => kind === 'picture') ? 'replaced' : 'stays'
    })
  }
  const small = { h: 80 }
  // The last slide gives the described name together with a phone number, as a company signs
  // itself, so the small picture is its logo. When the same name is merely thanked, it is gone
  // from all three slides.
  expect(picturesIn('Barnowl', [0, 1, 9], { ...small, end: 'Barnowl Movers, 0341 555-0127' })).toEqual(
    Array(3).fill('stays'),
  )
  expect(picturesIn('Barnowl', [0, 1, 9], { ...small, end: 'Thanks to Barnowl' })).toEqual(Array(3).fill('gone'))
  // The word lorry is nowhere in the deck. Drawn and on both the first and the last slide, the
  // picture stays; as a photograph it is replaced on both.
  expect(picturesIn('lorry', [0, 9], { isDrawn: true })).toEqual(['stays', 'stays'])
  expect(picturesIn('lorry', [0, 9])).toEqual(['replaced', 'replaced'])
  // The cover's text speaks of crane rental, which the plural in the description matches. The
  // drawing stays on the cover but not amid the talk, and the photograph stays on the last slide
  // but not on the cover. A person whose surname is that word does not count as a match.
  expect(picturesIn('cranes', [0, 4], { isDrawn: true })).toEqual(['stays', 'replaced'])
  expect(picturesIn('cranes', [0, 9])).toEqual(['replaced', 'stays'])
  expect(picturesIn('Jane Crane', [0, 9], { isDrawn: true })).toEqual(['replaced', 'replaced'])
  // Amid the talk, its photograph may be another one, and its pattern not.
  const amid = [1, 2, 3, 4, 5, 6]
  expect(picturesIn('The old mill', amid)).toEqual(amid.map(() => 'replaced'))
  expect(picturesIn('Pattern of mills', amid)).toEqual(amid.map(() => 'stays'))
})

test('a picture behind a page, along its side or alone on the last one stays unless a slide has its own there', () => {
  const page = (title: string, ...more: string[]) => [
    block([0, 0, 960, 9]),
    words(title, [40, 24, 640, 40], 28),
    ...more,
  ]
  // The picture fills the right side of the page from top to bottom. Two slides use this box, so
  // moss and a portrait differ by their description and not by their place.
  const told = (id: string, text: string) =>
    picture(id, [600, 0, 360, 540]).replace('name=""', `name="" descr="${text}"`)
  const slides = [
    page('Owls', words('Ann Lee', [40, 100, 300, 200])),
    [picture('sea', [0, 0, 960, 540]), ...page('At the sea', words('We swam', [40, 400, 300, 40]))],
    page('Nests', told('nest', 'Moss'), words('They are soft', [40, 120, 300, 40])),
    page('Who', told('face', 'Portrait of Ann Lee'), words('She counts', [40, 140, 300, 40])),
    page('Where', picture('map', [500, 100, 300, 300]), words('In barns', [40, 160, 300, 40])),
    page('Call us', words('ann@owls.example', [40, 300, 500, 40]), picture('barn', [500, 100, 300, 300])),
  ].map((shapes, i) => ({
    part: `slide${i + 1}`,
    layout: 'blank',
    rels: Object.fromEntries(['sea', 'nest', 'face', 'map', 'barn'].map(id => [id, `${id}.png`])),
    xml: sheet('sld', [...shapes, block([0, 530, 960, 10])]),
  }))
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const size = { cx: 12192000, cy: 6858000 }
  const designs = readSlideDesigns(new OwnSlides([{ theme: '', master: part, layouts: [part] }], slides, size))
  const pictures = designs.flatMap(({ places }) => places.filter(({ kind }) => kind === 'picture'))
  // Three pictures can be kept: the one behind the page, the one along the side and the one on the
  // last slide. The map has the same box as the last slide's picture but stands amid the deck, so
  // it needs a new one, as does the portrait.
  expect(pictures.map(({ housePicture, isNeeded }) => (isNeeded ? 'needed' : housePicture))).toEqual([
    'sea.png',
    'nest.png',
    'needed',
    'needed',
    'barn.png',
  ])
  expect(describeDesigns(designs).join('\n')).toContain('· picture (360 × 540 px; "" keeps its own, "Moss")')
})

test('all pictures on a cover are part of it, unless there are words under each', () => {
  // The captions start at 405, just 5 below the pictures, which end at 400, and have the same x
  // and width. With them the pictures are about something on this slide, and none is kept as the
  // house's own.
  const housePictures = (...captions: string[]) => {
    const shown = ['cup', 'jar'].map((id, i) => picture(id, [400 + 240 * i, 100, 200, 300]))
    const under = captions.map((text, i) => words(text, [400 + 240 * i, 405, 200, 30]))
    const slides = [[...shown, ...under], [], [], []].map((more, i) => ({
      part: `slide${i + 1}`,
      layout: 'blank',
      rels: { cup: 'cup.png', jar: 'jar.png' },
      xml: sheet('sld', [
        block([0, 0, 960, 9]),
        block([0, 530, 960, 9]),
        words('Owls', [40, 24, 340, 40], 28),
        ...more,
      ]),
    }))
    const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
    const size = { cx: 12192000, cy: 6858000 }
    const [cover] = readSlideDesigns(new OwnSlides([{ theme: '', master: part, layouts: [part] }], slides, size))
    return cover?.places.flatMap(({ housePicture }) => housePicture ?? [])
  }
  expect([housePictures(), housePictures('Ann', 'Bo')]).toEqual([['cup.png', 'jar.png'], []])
})

test('portraits belong to the people who are named next to them, unless one of them shows something else', () => {
  // The pictures have no description, so who they show can be told from the first line of the
  // words below them. The bank's name at y 440 looks like a person's too, but is next to no
  // picture and must not be listed.
  const peopleOn = (...names: string[]) => {
    const cards = names.flatMap((name, i) => [
      picture(`face${i}`, [40 + 300 * i, 120, 120, 120]),
      words(`${name}\nKeeper`, [40 + 300 * i, 250, 220, 60]),
    ])
    const slides = [[], [], [], cards].map((more, i) => ({
      part: `slide${i + 1}`,
      layout: 'blank',
      rels: Object.fromEntries(names.map((_, i) => [`face${i}`, `face${i}.png`])),
      xml: sheet('sld', [
        block([0, 0, 960, 9]),
        block([0, 530, 960, 9]),
        words('Whom to ask', [40, 24, 340, 40], 28),
        ...more,
        words('Owl Bank', [40, 440, 300, 40]),
      ]),
    }))
    const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
    const size = { cx: 12192000, cy: 6858000 }
    const designs = readSlideDesigns(new OwnSlides([{ theme: '', master: part, layouts: [part] }], slides, size))
    return describeDesigns(designs).join('\n')
  }
  expect(peopleOn('Ann Lee', 'Bo Ray', 'Cy Roe')).toContain('· the portraits of "Ann Lee", "Bo Ray", "Cy Roe" stay')
  // One caption that names no person is enough to drop the sentence for all three, the two real
  // names included.
  expect(peopleOn('Ann Lee', 'Bo Ray', 'Our barn at night')).not.toContain('portraits')
})

test('a sign that returns goes, but for one that a disc was drawn for', () => {
  // The picture is 40 wide on a disc of 80, which lies between the 50 and 120 that discUnder
  // allows. Its middle is at 740, 340, and the middle fifth of the disc runs from 732 to 748 and
  // from 332 to 348.
  const disc = shape(`${xfrm([700, 300, 80, 80])}<a:prstGeom prst="ellipse"/>`)
  const signs = [[disc, picture('owl', [720, 320, 40, 40])], [picture('owl', [800, 100, 40, 40])]]
  const slides = Array.from({ length: 12 }, (_, i) => ({
    part: `slide${i + 1}`,
    layout: 'blank',
    rels: { owl: 'owl.png' },
    xml: sheet('sld', [
      block([0, 0, 960, 9]),
      block([0, 530, 960, 10]),
      words(`Owls ${i}`, [40, 24, 640, 40], 28),
      words('By night', [40, 100, 300 + 30 * i, 40]),
      ...(signs[i - 1] ?? []),
    ]),
  }))
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const size = { cx: 12192000, cy: 6858000 }
  const designs = readSlideDesigns(new OwnSlides([{ theme: '', master: part, layouts: [part] }], slides, size))
  // The same file is on slides 2 and 3. On the third it has no disc and goes, as shape 4 after two
  // bars and two texts; on the second it stays.
  expect(designs.slice(0, 4).map(({ gone }) => gone)).toEqual([undefined, undefined, [4], undefined])
})

test("Office's own icons on a finished slide stay unless a new one has others, and a title has to stand over them", () => {
  // An empty title adds nothing to the sheet, which gives a slide with the three parts alone. The
  // icons have three different files but one description.
  const placesWith = (title: string, told: string) => {
    const parts = [0, 1, 2].flatMap(i => [
      picture(`p${i}`, [40 + 300 * i, 100, 40, 40]).replace('name=""', `name="" descr="${told}"`),
      words('Listen', [40 + 300 * i, 200, 280, 30], 20),
      words('to the owls at night', [40 + 300 * i, 240, 280, 80]),
    ])
    const slides = [[], [], [], [title, ...parts], []].map((more, i) => ({
      part: `slide${i + 1}`,
      layout: 'blank',
      rels: { p0: '0.png', p1: '1.png', p2: '2.png' },
      xml: sheet('sld', [block([0, 0, 960, 9]), block([0, 530, 960, 9]), ...more]),
    }))
    const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
    const size = { cx: 12192000, cy: 6858000 }
    const designs = readSlideDesigns(new OwnSlides([{ theme: '', master: part, layouts: [part] }], slides, size))
    const { signs, places = [] } = designs.find(({ slide }) => slide === 'slide4') ?? {}
    return { signs: signs?.length, last: places.at(-1)?.prompt }
  }
  const title = words('Owls', [40, 24, 340, 40], 28)
  // The signs are filled last, after all words, with the icon's description as their prompt.
  expect(placesWith(title, 'Owl with solid fill')).toEqual({ signs: 3, last: 'Owl with solid fill' })
  // Each case changes one thing: a description that is not worded like that of an Office icon, or
  // a slide without its title. In both, signs is missing altogether and not an empty list.
  for (const [over, told] of [
    [title, 'Barn owl'],
    ['', 'Owl with solid fill'],
  ] as const)
    expect(placesWith(over, told).signs).toBeUndefined()
})
