import { expect, test } from 'vitest'
import type { DesignPlace, NamedDesign } from '../../../shared/slides/template-designs'
import type { DeckPage, Remark } from './place'
import { normalizeSlide } from './slide'

const title: DesignPlace = { kind: 'title', order: 0, letters: 40 }
const figures: DesignPlace[] = [1, 2].flatMap(() => [
  { kind: 'figure', order: 0, letters: 6 },
  { kind: 'text', order: 0, letters: 90, prompt: 'What it means' },
])
const beside: DesignPlace[] = [
  { kind: 'text', order: 0, letters: 30, prompt: 'Chapter' },
  { kind: 'content', order: 0, letters: 400 },
  { kind: 'text', order: 0, letters: 200 },
  { kind: 'picture', order: 0, letters: 100 },
]
const withSigns: DesignPlace[] = ['text', 'text', 'text', 'text', 'picture', 'picture'].map((kind, i) => ({
  kind: kind as DesignPlace['kind'],
  order: i + 1,
  letters: 40,
}))
const line: DesignPlace = { kind: 'text', order: 1, letters: 90 }
const designs: NamedDesign[] = [
  { name: 'Two figures (Dark)', part: 'a', places: [title, ...figures] },
  { name: 'Two figures (Light)', part: 'b', places: [title, ...figures] },
  { name: 'Chart & words', part: 'c', places: [title, ...beside] },
  { name: 'Signs', part: 'e', slide: 's', places: [title, ...withSigns], signs: [5, 6] },
  { name: 'Title only', part: 'd', places: [title, line, { kind: 'room', order: -1, letters: 400 }] },
]

function read(slide: object, page: DeckPage = { w: 960, h: 540, designs }) {
  const [errors, remarks]: [string[], Remark[]] = [[], []]
  const made = normalizeSlide(slide, 1, errors, value => String(value), page, remarks)
  return { ...made, errors, notes: remarks.map(({ text }) => text) }
}

const chart = { type: 'bar', labels: ['a'], series: [{ name: 'S', values: [1] }] }
const four = [{ text: '4' }, { text: 'stars' }, { text: '2 %' }, { text: 'returns' }]

test.each([{ image: 'i1' }, { svg: '<svg/>' }])(
  "a picture for a slide that keeps the company's own leaves the words in their places, and is told: %j",
  picture => {
    const owl: NamedDesign = { name: 'Owl', part: 'f', slide: 's', places: [title, line, line] }
    const written = { layout: 'design', design: 'Owl', title: 'T', places: ['a', picture, 'b'] }
    const { notes, ...made } = read(written, { w: 960, h: 540, designs: [owl] })
    expect(made).toMatchObject({ places: [{ text: 'a' }, { text: 'b' }] })
    expect(notes).toEqual([expect.stringContaining("isn't shown")])
  },
)

test('points in a place may come with a heading of their own', () => {
  const page = {
    w: 960,
    h: 540,
    designs: [{ name: 'Two', part: 'f', places: [title, { ...line, kind: 'content' as const }] }],
  }
  const written = { layout: 'bullets', title: 'Why they leave', bullets: ['Too cold', 'Too wet'] }
  const made = read({ layout: 'design', design: 'Two', title: 'T', places: [written] }, page)
  expect(made).toMatchObject({
    notes: [],
    places: [{ bullets: [{ text: 'Why they leave', sub: ['Too cold', 'Too wet'] }] }],
  })
})

test("words stay in their order after a place that keeps the company's own picture", () => {
  const picture: DesignPlace = { kind: 'picture', order: 3, letters: 100, housePicture: 'owl.png' }
  const night: NamedDesign = { name: 'Night', part: 'f', places: [title, picture, line, { ...line, order: 2 }] }
  const written = { layout: 'design', design: 'Night', title: 'T', places: ['', 'Owls of the north', '3 May'] }
  const { places } = read(written, { w: 960, h: 540, designs: [night] }) as { places?: object[] }
  expect(places).toEqual([{}, { text: 'Owls of the north' }, { text: '3 May' }])
  // It may be named by the number that the model was told.
  const named = read({ ...written, places: [{ image: 'p2' }, 'Owls', '3 May'] }, { w: 960, h: 540, designs: [night] })
  expect(named).toMatchObject({ errors: [], places: [{}, { text: 'Owls' }, { text: '3 May' }] })
  const pictures = { p1: 'owl.png', p2: 'barn.png' }
  const others = ['p1', 'p2'].map(image =>
    read({ ...written, places: [{ image }, 'Owls', '3 May'] }, { w: 960, h: 540, designs: [night], pictures }),
  )
  expect(others).toMatchObject([{ places: [{}, {}, {}] }, { places: [{ image: 'p2' }, {}, {}] }])
  const coded = read({ ...written, places: ['p2', 'P1', '3 May'] }, { w: 960, h: 540, designs: [night] })
  expect(coded).toMatchObject({ errors: [], places: [{}, { text: 'P1' }, { text: '3 May' }] })
  // A logo that stays is no place, though somebody may leave one for it.
  const spare = read({ ...written, places: ['', '', 'Owls', '3 May'] }, { w: 960, h: 540, designs: [night] })
  expect(spare).toMatchObject({ notes: [], places: [{}, { text: 'Owls' }, { text: '3 May' }] })
  const more = read(
    { ...written, places: [{ svg: '<svg/>' }, 'Owls', '3 May', {}, 'Bats'] },
    { w: 960, h: 540, designs: [night] },
  )
  expect(more.notes).toEqual([expect.stringContaining(`takes 3 in places, and you gave 5: "Bats" isn't shown`)])
})

test('two sides stand in the two places of the design they ask for, or it is told that they are drawn without it', () => {
  const content = (order: number): DesignPlace => ({ kind: 'content', order, letters: 300 })
  const sides: NamedDesign = { name: 'Two sides', part: 'h', places: [title, line, content(1), content(2)] }
  const page = { w: 960, h: 540, designs: [sides] }
  const readIn = (written: object) => read({ ...written, design: 'Two sides', places: ['A1'], title: 'Owls' }, page)
  const found = { places: [{ text: 'A1' }, { bullets: ['**Day**', 'Sleeps'] }, { bullets: ['**Night**', 'Hunts'] }] }
  const [left, right] = [['Sleeps'], { bullets: ['Hunts'] }]
  expect(readIn({ layout: 'two-column', leftTitle: 'Day', left, rightTitle: 'Night', right })).toMatchObject(found)
  const columns = [
    { heading: 'Day', points: ['Sleeps'] },
    { heading: 'Night', points: ['Hunts'] },
  ]
  expect(readIn({ layout: 'comparison', columns })).toMatchObject(found)
  const drawn = { layout: 'two-column', leftTitle: 'Day', left, rightTitle: 'Night', right: { chart } }
  const notes = expect.arrayContaining([expect.stringContaining('drawn without that design')])
  expect(readIn(drawn)).toMatchObject({ layout: 'two-column', notes })
})

test("a table or another layout stands in a design's place for a chart, or in the one that was left for it", () => {
  const chartPlace: DesignPlace = { kind: 'chart', order: 1, letters: 100 }
  const content: DesignPlace = { kind: 'content', order: 1, letters: 300 }
  const [remarked, sides, worded] = [
    [chartPlace, line],
    [content, line, content],
    [line, line],
  ].map((places, i) => ({
    name: `D${i}`,
    part: `p${i}`,
    places: [title, ...places],
  })) as [NamedDesign, NamedDesign, NamedDesign]
  const page = { w: 960, h: 540, designs: [remarked, sides, worded] }
  const table = { layout: 'table', title: 'Owls by night', header: ['Owl', 'h'], rows: [['Barn owl', '4 h']] }
  const steps = { layout: 'timeline', steps: [{ label: 'May', text: 'Eggs' }] }
  expect(read({ ...table, design: 'D0', places: ['', 'They hunt'] }, page)).toMatchObject({
    places: [{ table: { rows: [['Barn owl', '4 h']] } }, { text: 'They hunt' }],
  })
  expect(read({ layout: 'design', design: 'D0', title: 'T', places: [steps, 'They hunt'] }, page)).toMatchObject({
    places: [steps, { text: 'They hunt' }],
  })
  // The layout may only name what is among the places.
  const placed = { table: { rows: [['Barn owl', '4 h']] } }
  expect(read({ layout: 'table', title: 'T', design: 'D0', places: [placed, 'They hunt'] }, page)).toMatchObject({
    places: [placed, { text: 'They hunt' }],
    errors: [],
  })
  for (const places of [
    ['All', 'They hunt', ''],
    ['All', 'They hunt'],
  ])
    expect(read({ ...table, design: 'D1', places }, page)).toMatchObject({
      places: [{ text: 'All' }, { text: 'They hunt' }, { table: { header: ['Owl', 'h'] } }],
    })
  // Without such a place, it is drawn in another way, and what was said around it is told.
  const { notes, ...other } = read({ ...table, design: 'D2', places: ['', ['They hunt']] }, page)
  expect(other).toMatchObject({ layout: 'table', rows: [['Barn owl', '4 h']] })
  expect(notes).toEqual([expect.stringContaining('drawn without that design, and "They hunt" is left out')])
  const drawn = { svg: '<svg>\n<path d="M0 0"/>\n</svg>' }
  expect(read({ ...table, design: 'D2', places: [drawn, ['They hunt', 'They rest']] }, page).notes).toEqual([
    expect.stringContaining('and the svg, "They hunt" are left out'),
  ])
  const footed = { ...page, foot: 'Owls | They hunt' }
  expect(read({ ...table, design: 'D2', places: ['', ['They hunt']] }, footed).notes).toEqual([
    expect.stringMatching(/drawn without that design$/),
  ])
})

test('what is written for a design with nothing but a title is drawn without that design, but for a few words', () => {
  const page = { w: 960, h: 540, designs: [...designs, { name: 'Chapter', part: 'i', places: [title] }] }
  const steps = [
    { label: 'May', text: 'The lease is signed' },
    { label: 'June', text: 'The shop opens' },
  ]
  const timeline = { layout: 'timeline', steps }
  const notes = ['slide 1 (design): "Chapter" holds nothing but a title, so the slide is drawn without that design']
  const onChapter = { design: 'Chapter', title: 'Our year' }
  expect(read({ ...onChapter, ...timeline }, page)).toMatchObject({ ...timeline, notes })
  expect(read({ ...onChapter, layout: 'design', places: [timeline] }, page)).toMatchObject({ ...timeline, notes })
  expect(read({ ...onChapter, layout: 'design', places: ['Part one'] }, page)).toMatchObject({ layout: 'design' })
})

test('dates that were all written before what happens on them stand with it', () => {
  const places = [1, 2, 3, 4].map((order): DesignPlace => ({ kind: 'text', order, letters: order % 2 ? 14 : 120 }))
  const days: NamedDesign = {
    name: 'Days',
    part: 'g',
    slide: 's',
    places: [title, ...places],
    parts: [
      [1, 2],
      [3, 4],
    ],
  }
  const readIn = (...said: string[]) =>
    read({ layout: 'design', design: 'Days', title: 'T', places: said }, { w: 960, h: 540, designs: [days] })
  const [first, second] = ['Every town sets its limits for gardens', 'The mayors look at the level of the lake again']
  const expected = { places: ['21 June', first, '15 July', second].map(text => ({ text })) }
  expect(readIn('21 June', '15 July', first, second)).toMatchObject(expected)
  expect(readIn('21 June', first, '15 July', second)).toMatchObject(expected)
  // Here the figures come first, and then each name with its words.
  const order = [1, 4, 2, 3, 5, 6]
  const mixed = {
    ...days,
    parts: [
      [1, 2, 3],
      [4, 5, 6],
    ],
    places: [title, ...order.map(at => figureAt(at))],
  }
  const readMixed = (...said: string[]) =>
    read({ layout: 'design', design: 'Days', title: 'T', places: said }, { w: 960, h: 540, designs: [mixed] })
  const found = { places: ['8', '9', 'Lake', first, 'Town', second].map(text => ({ text })) }
  expect(readMixed('8', '9', 'Lake', 'Town', first, second)).toMatchObject(found)
  expect(readMixed('8', 'Lake', first, '9', 'Town', second)).toMatchObject(found)
  expect(readMixed('Lake', 'Town', first, second, '8', '9')).toMatchObject(found)
  expect(readMixed('8', '9', 'Lake', first, 'Town', second)).toMatchObject(found)
})

test('of a slide with three parts two or four may be written, in any order, and its foot keeps its place', () => {
  const parts = [0, 3, 6].map(at => [at + 1, at + 2, at + 3])
  const foot: DesignPlace = { kind: 'text', order: 10, letters: 60 }
  const places = [title, ...parts.flat().map(figureAt), foot]
  const designs: NamedDesign[] = [{ name: 'Lakes', part: 'g', slide: 's', places, parts }]
  const [first, second] = ['Every town sets its limits for gardens', 'The mayors look at the level of the lake again']
  const said = ['8', '9', 'Lake', 'Town', first, second, 'Water 2026']
  const made = read({ layout: 'design', design: 'Lakes', title: 'T', places: said }, { w: 960, h: 540, designs })
  const found = ['8', 'Lake', first, '9', 'Town', second].map(text => ({ text }))
  expect(made).toMatchObject({ places: [...found, {}, {}, {}, { text: 'Water 2026' }] })
  const nested = (count: number) => Array.from({ length: count }, (_, i) => [`${i + 1}`, 'Lake', 'Clean'])
  const partsOf = (count: number) => nested(count).flat()
  const readIn = (places: unknown[]) =>
    read({ layout: 'design', design: 'Lakes', title: 'T', places }, { w: 960, h: 540, designs })
  const readAll = (count: number) => readIn([...partsOf(count), 'Water 2026'])
  const texts = (said: string[]) => said.map(text => ({ text }))
  expect(readAll(2)).toMatchObject({ places: [...texts(partsOf(2)), {}, {}, {}, { text: 'Water 2026' }] })
  const notes = [expect.stringContaining('shows 3 parts, and you gave 4')]
  expect(readAll(4)).toMatchObject({ places: texts([...partsOf(3), 'Water 2026']), notes })
  expect(readIn(Array(12).fill(''))).toMatchObject({ notes: [] })
  for (const count of [2, 3, 4]) expect(readIn([...nested(count), 'Water 2026'])).toEqual(readAll(count))
  const signs = [11, 12, 13].map((order): DesignPlace => ({ kind: 'picture', order, letters: 0 }))
  const pictured = { name: 'Lakes', part: 'g', slide: 's', parts, signs: [11, 12, 13] }
  const ownPictures = {
    w: 960,
    h: 540,
    designs: [{ ...pictured, places: [title, ...parts.flat().map(figureAt), ...signs] }],
  }
  const withoutPictures = { layout: 'design', design: 'Lakes', title: 'T', places: partsOf(3) }
  expect(read(withoutPictures, ownPictures)).toMatchObject({ places: texts(partsOf(3)), notes: [] })
  // Each place has its points.
  const points = [...partsOf(3), 'Water 2026'].map(text => [text, 'b', 'c'])
  expect(readIn(points)).toMatchObject({ notes: [], places: points.map(() => ({ bullets: expect.any(Array) })) })
})

/** A figure, a name and its words, for two parts. */
const figureAt = (order: number): DesignPlace => ({
  kind: order % 3 === 1 ? 'figure' : 'text',
  order,
  letters: { 0: 120, 1: 4, 2: 14 }[order % 3] ?? 0,
})

test.each<[string, object, string, unknown[]]>([
  ['in a list', { places: [4, 'stars', '2 %', 'returns'] }, 'Two figures (Dark)', four],
  [
    'with the title among them',
    { title: undefined, places: ['T', 4, 'stars', '2 %', 'returns'] },
    'Two figures (Dark)',
    four,
  ],
  [
    'in the fields of a layout that was meant instead',
    {
      layout: 'metrics',
      design: 'two figures (light)',
      metrics: [
        { value: '4', label: 'stars' },
        { value: '2 %', label: 'returns' },
      ],
    },
    'Two figures (Light)',
    four,
  ],
  [
    'by the names of the places',
    {
      layout: 'Chart & words',
      design: undefined,
      places: { chart: { chart }, Chapter: 'One', words: ['a', 'b'], photo: 'i1' },
    },
    'Chart & words',
    [{ text: 'One' }, { chart }, { bullets: ['a', 'b'] }, { image: 'i1' }],
  ],
  [
    'in fields of its own, with the line under the title as another',
    { layout: 'Chart & words', design: undefined, subtitle: 'One', chart },
    'Chart & words',
    [{ text: 'One' }, { chart }],
  ],
  [
    'the wrong way round, and without those that nobody needs',
    { design: 'Chart & words', places: [['long enough for a list', 'b'], { chart }] },
    'Chart & words',
    [{}, { chart }, { bullets: ['long enough for a list', 'b'] }],
  ],
  [
    'with points under a text without a list around it',
    { places: [4, { text: 'stars', sub: ['in May'] }] },
    'Two figures (Dark)',
    [{ text: '4' }, { bullets: [{ text: 'stars', sub: ['in May'] }] }],
  ],
  [
    'with an empty line between others',
    { places: [4, ['stars', '', 'in May']] },
    'Two figures (Dark)',
    [{ text: '4' }, { text: 'stars\n\nin May' }],
  ],
  [
    'with each picture written at its part',
    { design: 'Signs', places: [{ image: 'i1' }, 'Look', 'at night', '', 'Count', 'by day'] },
    'Signs',
    [{ text: 'Look' }, { text: 'at night' }, { text: 'Count' }, { text: 'by day' }, { image: 'i1' }],
  ],
])('a design of the template is filled %s', (_, written, design, places) => {
  expect(read({ layout: 'design', design: 'Two figures', title: 'T', ...written })).toEqual({
    layout: 'design',
    design,
    title: 'T',
    places,
    errors: [],
    notes: [],
  })
})

test.each<[string, object]>([
  [
    'as one of its places',
    { layout: 'design', places: ['This year', { layout: 'timeline', steps: [{ label: 'May' }] }] },
  ],
  [
    'with the line beside them',
    { layout: 'design', subtitle: 'This year', places: [{ layout: 'timeline', steps: ['May'] }] },
  ],
  ['as the layout of the slide', { layout: 'timeline', subtitle: 'This year', steps: [{ label: 'May' }] }],
  [
    'as the layout of a slide that names no design',
    { layout: 'timeline', design: '', places: ['This year'], steps: ['May'] },
  ],
  ['with its place left empty', { layout: 'timeline', places: ['This year', ''], steps: ['May'] }],
])('another layout stands in the free room of a design, written %s', (_, written) => {
  expect(read({ design: 'Title only', title: 'Plan', ...written })).toEqual({
    layout: 'design',
    design: 'Title only',
    title: 'Plan',
    places: [{ text: 'This year' }, { layout: 'timeline', steps: [{ label: 'May' }] }],
    errors: [],
    notes: [],
  })
})

test('what a layout lacks is told with its place, and without a template it is a slide of its own', () => {
  const slide = { layout: 'design', design: 'Title only', title: 'Plan', places: ['', { layout: 'timeline' }] }
  expect(read(slide).errors).toEqual(['slide 1 (design) place 2: steps [{label, text}] are needed'])
  const whole = { ...slide, places: ['', { layout: 'timeline', steps: ['May'] }] }
  expect(read(whole, { w: 960, h: 540 })).toMatchObject({
    layout: 'timeline',
    title: 'Plan',
    steps: [{ label: 'May' }],
  })
})

test('an unknown design is told with those that there are, and without a template its content stays', () => {
  const slide = { layout: 'design', design: 'Three', title: 'T', places: [['a', 'b'], { chart }] }
  expect(read(slide).errors).toEqual([
    'slide 1 (design): the template has no design "Three" — its designs: "Two figures (Dark)", "Two figures (Light)", "Chart & words", "Signs", "Title only"',
  ])
  expect(read(slide, { w: 960, h: 540 })).toMatchObject({
    layout: 'two-column',
    left: { chart },
    right: { bullets: ['a', 'b'] },
  })
})

test('without the picture that a finished slide is made around, another of its deck takes the words, or a usual layout', () => {
  const [head, text]: DesignPlace[] = [
    { kind: 'text', order: 1, letters: 14 },
    { kind: 'text', order: 2, letters: 120 },
  ]
  const photo: DesignPlace = { kind: 'picture', order: 3, letters: 9, isNeeded: true }
  const slideOf = (number: number, ...rest: (DesignPlace | undefined)[]): NamedDesign => {
    return {
      name: `slide ${number}`,
      part: 'a',
      slide: `s${number}`,
      places: [title, ...rest.flatMap(one => one ?? [])],
    }
  }
  const around = slideOf(2, photo, head, text, head, text)
  const [cover, end] = [slideOf(1, head), slideOf(9)]
  const places = ['Dawn', 'We start with the first light', 'Landing', 'Breakfast with cheese and bread']
  const written = { layout: 'design', design: 'slide 2', title: 'The flight' }
  const page = (...designs: NamedDesign[]) => ({ w: 960, h: 540, designs: [cover, around, ...designs, end] })
  const like = page(slideOf(3, head, text, head, text))
  expect(read({ ...written, places: ['i1', ...places] }, like)).toMatchObject({ design: 'slide 2', notes: [] })
  expect(read({ ...written, places: ['', ...places] }, like)).toMatchObject({ design: 'slide 3', errors: [] })
  expect(read({ ...written, places: ['', ...places] }, page())).toMatchObject({
    layout: 'two-column',
    leftTitle: 'Dawn',
    right: { text: 'Breakfast with cheese and bread' },
    notes: [expect.stringContaining('"slide 2" is made around a picture')],
  })
})

test('without its picture, a numbered list whose texts have their own headings is shown as cards over whom to ask', () => {
  const texts = ['One\nFirst', 'Two\nNext', 'Six\nLast', 'Ann Lee\nann@example.org']
  const foot: DesignPlace = { kind: 'text', order: 9, letters: 60, prompt: 'Our summer', isSmall: true }
  const rest = texts.flatMap((_, order): DesignPlace[] => [
    { kind: 'figure', order, letters: 3 },
    { kind: 'text', order, letters: 60 },
  ])
  const photo: DesignPlace = { kind: 'picture', order: 8, letters: 9, isNeeded: true }
  const designs = [[], [...rest, photo, foot], [foot, photo], [foot]].map((places, i): NamedDesign => {
    return { name: `slide ${i + 1}`, part: 'a', slide: `s${i + 1}`, places: [title, ...places] }
  })
  const places = [...texts.flatMap((text, i) => [`${i + 1}`, text]), '', 'Our winter']
  const written = { layout: 'design', design: 'slide 2', title: 'Dates', places }
  expect(read(written, { w: 960, h: 540, designs })).toMatchObject({
    layout: 'cards',
    cards: [{ title: 'One', text: 'First' }, { title: 'Two' }, { title: 'Six' }],
    kicker: 'Ann Lee · ann@example.org',
  })
})

test('what another layout says stands in the long text of a finished slide, or goes without the design', () => {
  const label: DesignPlace = { kind: 'text', order: 1, letters: 60 }
  const body: DesignPlace = { kind: 'text', order: 2, letters: 310 }
  const photo: DesignPlace = { kind: 'picture', order: 3, letters: 9, isNeeded: true }
  const places = [[photo, label], [label, body], [label]]
  const finished = places.map((rest, i): NamedDesign => {
    return { name: `slide ${i + 1}`, part: 'a', slide: `s${i + 1}`, places: [title, ...rest] }
  })
  const page = { w: 960, h: 540, designs: finished }
  const written = { layout: 'chart', title: 'T', chart, takeaway: 'Up' }
  const placed = { layout: 'chart', chart, takeaway: 'Up' }
  expect(read({ ...written, design: 'slide 2', places: ['Now', ''] }, page)).toMatchObject({
    design: 'slide 2',
    places: [{ text: 'Now' }, placed],
    notes: [],
  })
  expect(read({ layout: 'design', design: 'slide 2', title: 'T', places: ['', placed] }, page)).toMatchObject({
    places: [{}, placed],
    notes: [],
  })
  expect(read({ ...written, design: 'slide 3', places: ['Now'] }, page)).toMatchObject({
    ...placed,
    notes: [expect.stringMatching(/"slide 3" has no place for .*"Now" is left out/)],
  })
  // Only that layout keeps the pictures of a cover.
  expect(
    read({ layout: 'design', design: 'slide 1', title: 'T', places: ['', ['Ann', 'Owls Ltd']] }, page),
  ).toMatchObject({
    layout: 'title',
    authors: 'Ann',
    affiliation: 'Owls Ltd',
  })
})

test('people and day stand on a finished cover where its old ones did, or else the cover stays as it was written', () => {
  const day: DesignPlace = { kind: 'text', order: 1, letters: 10, prompt: '11.03.2009' }
  const people: DesignPlace = { kind: 'text', order: 2, letters: 40, prompt: 'Dr. Ann Lee' }
  const designs = [{ name: 'slide 1', part: 'a', slide: 's1', places: [title, day, people] }]
  const placed = (more: object) => read({ layout: 'title', title: 'Owls', ...more }, { w: 960, h: 540, designs })
  expect(placed({ authors: 'Bo Berg', date: '12.03.2026' })).toMatchObject({
    design: 'slide 1',
    places: [{ text: '12.03.2026' }, { text: 'Bo Berg' }],
  })
  expect(placed({ authors: 'Bo Berg' })).toMatchObject({ places: [{}, { text: 'Bo Berg' }] })
  expect(placed({ authors: 'Bo Berg', date: 'Thursday, 12 March 2026' })).toMatchObject({ layout: 'title' })
  // A line with more than the day is under the title, and what follows may belong to a drawing.
  Object.assign(day, { letters: 60, prompt: 'Owls need barns.\nSpring meeting 2009' })
  Object.assign(people, { prompt: 'Barn 4 is free' })
  expect(placed({ subtitle: 'Why barns?', date: 'May 2026' })).toMatchObject({
    places: [{ text: 'Why barns?\nMay 2026' }],
  })
})

test('a page that the model draws itself stands on a design with what goes into its places', () => {
  const html = '<p>Owls</p>'
  const onDesign = { layout: 'design', design: 'Title only', title: 'T', places: [{ text: 'This year' }] }
  const slide = { ...onDesign, html, errors: [], notes: [] }
  expect(read({ layout: 'html', design: 'Title only', title: 'T', places: ['This year', ''], html })).toEqual(slide)
  expect(read({ layout: 'html', title: 'T', places: ['This year'], html })).toEqual(slide)
  expect(read(slide)).toEqual(slide)
  const elements = [{ type: 'box', x: 1, y: 100, w: 9, h: 9 }]
  expect(read({ ...onDesign, layout: 'canvas', elements })).toMatchObject({ ...onDesign, elements, notes: [] })
  expect(read({ ...onDesign, layout: 'canvas' }).errors).toEqual([expect.stringContaining('elements are needed')])
  expect(read(slide, { w: 960, h: 540 })).toMatchObject({ layout: 'html', title: 'T', html })
})

test.each([
  { layout: 'design', places: ['', { layout: 'quote', quote: 'It rained.', author: '— Ann' }] },
  { layout: 'quote', places: ['', ''], quote: 'It rained.', author: '— Ann' },
])('a quote may stand in a place for content, also as the layout of the slide: $layout', slide => {
  expect(read({ design: 'Title only', title: 'T', ...slide })).toMatchObject({
    places: [{}, { text: 'It rained.\n— Ann' }],
    errors: [],
    notes: [],
  })
})

test('a quote without a title keeps its own layout, though it names a design for a title, with or without content', () => {
  const quote = { layout: 'quote', quote: 'It rained.', author: 'Ann' }
  const page = { w: 960, h: 540, designs: [...designs, { name: 'Statement', part: 's', places: [title] }] }
  for (const design of ['Title only', 'Statement'])
    expect(read({ ...quote, design, places: [''] }, page)).toEqual({ ...quote, errors: [], notes: [] })
})

test('the source that a usual layout names stands where the template has its sources', () => {
  const [head, words]: DesignPlace[] = beside
  const source: DesignPlace = { kind: 'text', order: 3, letters: 90, prompt: 'Quelle: …' }
  const usual: NamedDesign = {
    name: 'Usual',
    part: 'a',
    places: [title, ...[head, words].flatMap(one => one ?? []), source],
  }
  const slide = { layout: 'chart', title: 'T', subtitle: 'Now', chart, caption: 'Quelle: eigene Zahlen' }
  const page = { w: 960, h: 540, designs: [usual] }
  expect(read(slide, page)).toMatchObject({
    design: 'Usual',
    places: [{ text: 'Now' }, { chart }, { text: 'Quelle: eigene Zahlen' }],
    notes: [],
  })
  expect(read({ ...slide, caption: 'Only barns' }, page)).toMatchObject({ layout: 'chart', caption: 'Only barns' })
})

test('letters may be larger than in the design, on a whole slide or in one place', () => {
  const places = ['One', { table: { rows: [['a']] } }, { text: 'Words', size: 30 }]
  const { notes, ...slide } = read({ layout: 'design', design: 'Chart & words', title: 'T', size: '24 pt', places })
  expect(notes).toEqual([])
  expect(slide).toMatchObject({
    places: [{ text: 'One', size: 24 }, { table: { size: 24 } }, { text: 'Words', size: 30 }],
  })
  expect(read(slide)).toEqual({ ...slide, notes })
  const lines = ['Owls', { text: 'They hunt', size: 16 }]
  const listed = read({ layout: 'design', design: 'Chart & words', title: 'T', places: [lines] })
  expect(listed).toMatchObject({ places: [{}, { bullets: ['Owls', 'They hunt'], sizes: [undefined, 16] }] })
  expect(read(listed)).toEqual(listed)
})

test('a cover and an end stand on those of a finished deck, where what they say has its place there', () => {
  const slideOf = (number: number, letters: number, prompt = 'Why'): NamedDesign => {
    const text: DesignPlace = { kind: 'text', order: 1, letters }
    return { name: `slide ${number}`, part: 'a', slide: `s${number}`, places: [{ ...title, prompt }, text] }
  }
  const designs = [slideOf(1, 60), slideOf(2, 400), slideOf(3, 12, 'Thank you!'), slideOf(4, 400)]
  const page = { w: 960, h: 540, designs }
  const table = [
    [{ layout: 'title', title: 'Owls', subtitle: 'In spring', date: 'May' }, 'slide 1', 'In spring\nMay'],
    [{ layout: 'title', title: 'Owls', subtitle: 'In spring. '.repeat(9) }, undefined, undefined],
    [{ layout: 'end', title: 'Thanks', contact: 'Ann' }, 'slide 3', 'Ann'],
    [{ layout: 'end', title: 'Thanks', contact: 'ann.novak@example.org' }, 'slide 1', 'ann.novak@example.org'],
  ] as const
  expect(table.map(([slide]) => read(slide, page))).toEqual(
    table.map(([, design, text]) =>
      design ? expect.objectContaining({ design, places: [{ text }] }) : expect.objectContaining({ layout: 'title' }),
    ),
  )
  // Of two people beside each other on the last page, a lone line would take the place of one.
  const [asked, person] = [table[2][0], { ...line, prompt: 'Ann Novak\nann@example.org' }]
  const people = { ...slideOf(3, 60, 'Thank you!'), places: [{ ...title, prompt: 'Thank you!' }, person, person] }
  expect(read(asked, { ...page, designs: [slideOf(1, 60), people] })).toMatchObject({ design: 'slide 1' })
  // A cover is none of the last page's.
  const last = { ...slideOf(9, 60), end: 'last' as const }
  expect(read(table[0][0], { ...page, designs: [last] })).toMatchObject({ layout: 'title' })
  // The company's name stays beside the title, and a layout for thanks comes before its cover.
  const name: DesignPlace = { kind: 'text', order: 2, letters: 20, prompt: 'Owl Ltd' }
  const named = slideOf(1, 60)
  const cover = { ...named, places: [...named.places, name] }
  const thanks = { ...slideOf(5, 60), name: 'Closing', slide: undefined }
  const own = { ...page, designs: [cover, thanks], houseNames: ['Owl Ltd'] }
  expect([read(table[0][0], own), read(table[2][0], own)]).toMatchObject([
    { design: 'slide 1', places: [{ text: 'In spring\nMay' }, { text: 'Owl Ltd' }] },
    { design: 'Closing', places: [{ text: 'Ann' }] },
  ])
  // Where the company's last slide stands on that, it says best where words go.
  const onLayout = { ...slideOf(9, 60, 'Ask us'), end: 'last' as const, isUntold: true }
  expect(read(table[2][0], { ...own, designs: [cover, onLayout, thanks] })).toMatchObject({ design: 'slide 9' })
  const contacts = { ...thanks, name: 'Contatti' }
  expect(read(table[2][0], { ...own, designs: [cover, contacts] })).toMatchObject({ design: 'Contatti' })
  const chosen = { layout: 'design', design: 'slide 1', title: 'Owls', places: ['In spring'] }
  const withEnd = { ...own, designs: [{ ...cover, end: 'cover' as const }] }
  expect(read(chosen, withEnd)).toMatchObject({ places: [{ text: 'In spring' }, { text: 'Owl Ltd' }] })
  expect(read({ ...chosen, places: ['In spring', ''] }, withEnd)).toMatchObject({ places: [{ text: 'In spring' }] })
  // In its logo or a stamp, it has no place, and some write it all the same.
  const stamped = { ...own, designs: [{ ...named, end: 'cover' as const, says: ['FOR MEMBERS'] }] }
  expect(read({ ...chosen, places: ['Owl Ltd', 'In spring', 'FOR MEMBERS'] }, stamped)).toMatchObject({
    places: [{ text: 'In spring' }],
    notes: [],
  })
  // Only a cover that is drawn on its slide keeps that also under far more words.
  const long = { layout: 'title', title: 'Owls', subtitle: 'How owls hunt in winter. '.repeat(6) }
  const drawn = { ...slideOf(1, 60), end: 'cover' as const }
  expect(read(long, { ...page, designs: [drawn] })).toMatchObject({ design: 'slide 1' })
  expect(read(long, { ...page, designs: [slideOf(1, 60)] })).toMatchObject({ layout: 'title' })
  // So does the picture of its page for chapters.
  const picture: DesignPlace = { kind: 'picture', order: 2, letters: 400, housePicture: 'barn.jpg' }
  const chapter = { ...thanks, name: 'Chapter', places: [title, picture, { ...name, letters: 3, prompt: 'I' }] }
  const section = { layout: 'section', number: '2', title: 'Barns' }
  expect(read(section, { ...page, designs: [cover, chapter] })).toMatchObject({ design: 'Chapter', title: 'Barns' })
  expect(read(section, { ...page, designs: [cover, thanks] })).toMatchObject({ layout: 'section' })
  // The company's own slides may end on it as well.
  const closed = { ...page, designs: [cover, { ...thanks, name: 'Chapter' }], closing: 'Chapter' }
  expect(read(table[2][0], closed)).toMatchObject({ design: 'Chapter', places: [{ text: 'Ann' }] })
  // A number without a place of its own stands before the title.
  const plain = { ...chapter, places: [title, picture] }
  expect(read(section, { ...page, designs: [cover, plain] })).toMatchObject({ design: 'Chapter', title: '2  Barns' })
  // The last slide is none for thanks if it is made for much more than these, but one that only tells whom to write to is.
  const end = { layout: 'end', title: 'Thanks', contact: 'Ann' }
  const full = { ...slideOf(7, 400), end: 'last' as const }
  const asking = { ...slideOf(8, 60, 'Join us'), places: [title, { ...name, prompt: 'Bo Berg\nbo@example.org' }] }
  expect(read(end, { ...page, designs: [slideOf(1, 60), full] })).toMatchObject({ design: 'slide 1' })
  expect(read(end, { ...page, designs: [slideOf(1, 60), asking] })).toMatchObject({ design: 'slide 8' })
})

test('the pictures of a cover and a last page stay, and a large year has the new one or a short line in its place', () => {
  const extent = { w: 300, h: 300 }
  const house: DesignPlace = { kind: 'picture', order: 1, letters: 400, extent, housePicture: 'jar.png' }
  const year: DesignPlace = { kind: 'figure', order: 2, letters: 12, prompt: '2009' }
  const foot: DesignPlace = { kind: 'text', order: 4, letters: 60, prompt: 'SECTION', isSmall: true }
  const designOf = (name: string, ...rest: DesignPlace[]) => ({ name, part: name, places: [title, ...rest] })
  const text = { ...line, letters: 60 }
  const page = (...designs: NamedDesign[]) => ({ w: 960, h: 540, designs })
  const cover = { layout: 'title', title: 'Owls', subtitle: 'In spring' }
  expect(read(cover, page(designOf('Cover', house, text)))).toMatchObject({ places: [{}, { text: 'In spring' }] })
  const drawn = page({ ...designOf('slide 1', year, text, house), slide: 's1', end: 'cover' })
  expect(read({ ...cover, date: 'May 2026' }, drawn)).toMatchObject({
    places: [{ text: '2026' }, { text: 'In spring\nMay 2026' }],
  })
  expect(read({ ...cover, authors: 'Ann' }, drawn)).toMatchObject({ places: [{ text: 'In spring' }, { text: 'Ann' }] })
  const inTwo = page({
    ...designOf('slide 1', year, { ...text, letters: 20 }, { ...line, order: 3 }),
    slide: 's1',
    end: 'cover',
  })
  const people = { authors: 'Ann Lee and Bo Berg', affiliation: 'Barn Owl Trust', venue: 'Leeds' }
  expect(read({ ...cover, ...people }, inTwo)).toMatchObject({
    places: [{ text: 'In spring' }, { text: 'Ann Lee and Bo Berg\nBarn Owl Trust' }, { text: 'Leeds' }],
  })
  // A place for a name has one line, where the next one has room for the others.
  const name: DesignPlace = { ...line, letters: 25, isLine: true }
  const toAsk = page(designOf('Contact', name, { ...text, letters: 400, order: 3 }))
  const asked = (contact: string, subtitle?: string) =>
    read({ layout: 'end', title: 'Thanks', subtitle, contact }, toAsk)
  expect(asked('ann@example.org', 'Do you agree?')).toMatchObject({
    places: [{ text: 'Do you agree?' }, { text: 'ann@example.org' }],
  })
  expect(asked('Ann Lee\nLeeds\nann@example.org')).toMatchObject({
    places: [{ text: 'Ann Lee' }, { text: 'Leeds\nann@example.org' }],
  })
  // Names that are too long for one place go on in the other, also where no subtitle comes first.
  const inShort = page({
    ...designOf('Cover', { ...text, letters: 20 }, { ...text, letters: 20, order: 3 }),
    slide: 's1',
  })
  const long = { authors: 'Ann Lee and Bo Berg', affiliation: 'Barn Owl Trust' }
  expect(read({ layout: 'title', title: 'Owls', ...long }, inShort)).toMatchObject({
    places: [{ text: 'Ann Lee and Bo Berg' }, { text: 'Barn Owl Trust' }],
  })
  // The place of the old address is for the new one, and what is drawn for steps stays without words.
  const address = { ...text, letters: 80, order: 3, prompt: 'Owl Ltd\n+44 20 5555 0100' }
  const steps = [5, 6].map(order => ({ ...line, order, prompt: 'Say yes' }))
  const last = { ...designOf('slide 9', text, ...steps, address), slide: 's9', end: 'last' as const, parts: [[5], [6]] }
  const spoken = { layout: 'end', title: 'Thanks', contact: 'Ann Lee\nann@example.org' }
  expect(read({ ...spoken, subtitle: 'Do you agree?' }, page(last))).toMatchObject({
    places: [{ text: 'Do you agree?' }, {}, {}, { text: 'Ann Lee\nann@example.org' }],
  })
  // What every page has at its foot doesn't make one for more than thanks.
  const contact = designOf('Contact', text, { ...text, order: 3 }, foot)
  const withFeet = page(designOf('Cover', text, foot), designOf('Text', line, foot), contact)
  const end = { ...cover, layout: 'end' }
  expect(read({ ...end, contact: 'Ann' }, withFeet)).toMatchObject({
    design: 'Contact',
    places: [{ text: 'In spring\nAnn' }],
  })
  // Without anybody to ask, that would be half empty.
  expect(read(end, withFeet)).not.toMatchObject({ design: 'Contact' })
})
