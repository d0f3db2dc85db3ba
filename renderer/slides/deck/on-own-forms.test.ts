/*
 * Checks when onOwnForms moves a slide from a general layout such as metrics or cards onto a
 * design of the template, and what inFewerParts then leaves of a design that has more places than
 * the slide fills. Designs are built by hand, mostly with `form`, and most tests go through
 * `placedOn`, which turns a moved slide into a list of the design's name and the values in its
 * places, and one that stayed into the name of its layout. Where both functions run, inFewerParts
 * takes the job that onOwnForms returns. The designs at the top are shared between tests, so a
 * test that needs another kind spreads them into a copy.
 */
import { expect, test } from 'vitest'
import type { DeckSpec } from '../../../shared/slides/deck'
import type { TemplateParts } from '../../../shared/slides/template'
import type { DesignPlace, NamedDesign } from '../../../shared/slides/template-designs'
import { inFewerParts } from './fewer-parts'
import { onOwnForms } from './on-own-forms'

/** Each part has a short place and one for a line. */
function form(name: string, prompts: string[], more: Partial<NamedDesign> = {}): NamedDesign {
  // Order 0 is the title's, so part i has the orders 2i + 1 and 2i + 2: three prompts give [1, 2],
  // [3, 4] and [5, 6].
  const parts = prompts.map((_, i) => [2 * i + 1, 2 * i + 2])
  // The short place holds 8 letters and is the one with the prompt; the second holds 40 and has
  // none. With `hasFigures` the short one is a figure.
  const places = prompts.flatMap((prompt, i) => [
    { kind: more.hasFigures ? ('figure' as const) : ('text' as const), order: 2 * i + 1, letters: 8, prompt },
    { kind: 'text' as const, order: 2 * i + 2, letters: 40 },
  ])
  const title = { kind: 'title' as const, order: 0, letters: 40 }
  return { name, part: 'layout', slide: name, parts, isForm: true, places: [title, ...places], ...more }
}

/**
 * Tests take these by position, figures as the first and columns as the third, so a new one
 * belongs at the end. It also has to leave the expected lists below as they are, since some tests
 * offer the whole array.
 */
const designs = [
  form('figures', ['310', '4,5 %', '44'], { hasFigures: true }),
  form('dates', ['3 May', '12 June', '1 July', '8 July']),
  form('columns', ['Barn', 'Wood', 'Tower']),
  form('steps', ['1', '2', '3', '4'], { hasFigures: true }),
  form('sides', ['Today', 'Later']),
]

/**
 * Its order is beyond those of the parts and no part lists it, so it counts as a place beside
 * them.
 */
const line = { kind: 'text' as const, order: 90, letters: 60 }
const withPlace = (design: NamedDesign, more: Partial<DesignPlace>) => ({
  ...design,
  places: [...design.places, { ...line, ...more }],
})

/**
 * Places are flattened to their bare values: an empty place adds nothing to the list, and one with
 * a flag besides its text adds two entries. The title isn't listed.
 */
function placedOn(designs: NamedDesign[], slides: object[]) {
  const job = { deck: { slides } as unknown as DeckSpec, template: { designs, slides: [] } as unknown as TemplateParts }
  return onOwnForms(job).deck.slides.map(slide => {
    return slide.layout === 'design' ? [slide.design, ...(slide.places ?? []).flatMap(Object.values)] : slide.layout
  })
}

const metricsOf = (...values: string[]) => ({
  layout: 'metrics',
  title: 'Owls',
  metrics: values.map(value => ({ value, label: 'seen' })),
})

test("what isn't about a company's partners doesn't go under their logos", () => {
  const [figures] = designs
  // The same design as in `designs` but for `things`, so that alone keeps the figures off it.
  const partners = { ...figures, things: ['Barn Ltd', 'Wood Ltd', 'Tower Ltd'] } as NamedDesign
  const slides = [metricsOf('1', '2', '3')]
  expect([placedOn([partners], slides), placedOn(designs, slides)[0]?.[0]]).toEqual([['metrics'], 'figures'])
})

test("a company's slide without a title is taken only where there is room for one, and loses none of its places", () => {
  const untitled = (more: Partial<NamedDesign>, heads = ['Today', 'Later']) => {
    const sides = form('sides', heads, more)
    // `form` puts the title first, so the slice takes away just that and leaves the orders of the
    // parts alone.
    return { ...sides, places: sides.places.slice(1) }
  }
  const columns = ['Barn', 'Wood'].map(heading => ({ heading, points: ['Mice'] }))
  const slides = [{ layout: 'comparison', title: 'Where', columns }]
  expect(placedOn([untitled({})], slides)).toEqual(['comparison'])
  const onIt = placedOn([untitled({ hasRoomForTitle: true })], slides)
  expect(onIt).toEqual([['sides', 'Barn', 'Mice', 'Wood', 'Mice']])
  // Nothing would fill its fourth part.
  const steps = ['Look', 'Count', 'Report'].map(label => ({ label, text: 'Mice' }))
  // Compare the titled "steps" in the next test, which also has four parts and does take three
  // steps. Without a title of its own the design has to be filled whole.
  const ofFour = untitled({ hasRoomForTitle: true }, ['Today', 'Later', 'Soon', 'Never'])
  expect(placedOn([ofFour], [{ layout: 'pipeline', title: 'How', steps }])).toEqual(['pipeline'])
})

test("figures, steps, dates and columns go on the company's own slides for such, unless their words don't fit there", () => {
  const steps = ['Look', 'Count', 'Report'].map(label => ({ label }))
  const dates = ['3 June', '4 June', '9 July'].map(label => ({ label, text: 'A walk' }))
  const columns = ['Barn', 'Wood'].map(heading => ({ heading, points: ['Mice', 'Voles'] }))
  const cards = ['Nests', 'Food', 'Quiet'].map(title => ({ title, text: 'For all' }))
  // The last three stay as they are, for a reason each: no design has four parts for key figures,
  // as the numbers in "steps" merely count; "12 million" has ten characters for a place of eight;
  // and a caption has no place on "figures".
  const slides = [
    metricsOf('12', '9', '3'),
    { layout: 'pipeline', title: 'How', steps },
    { layout: 'timeline', title: 'When', steps: dates },
    { layout: 'comparison', title: 'Where', columns },
    { layout: 'cards', title: 'What', cards },
    metricsOf('12', '9', '3', '1'),
    metricsOf('12 million', '9', '3 of the old ones'),
    { ...metricsOf('12', '9', '3'), caption: 'All of May' },
  ]
  // Steps without a text put their label into the longer place, beside a number that is counted
  // up. Dates and headings go into the short one. Points become lines of one text.
  expect(placedOn(designs, slides)).toEqual([
    ['figures', '12', 'seen', '9', 'seen', '3', 'seen'],
    ['steps', '1', 'Look', '2', 'Count', '3', 'Report'],
    ['dates', '3 June', 'A walk', '4 June', 'A walk', '9 July', 'A walk'],
    ['sides', 'Barn', 'Mice\nVoles', 'Wood', 'Mice\nVoles'],
    ['columns', 'Nests', 'For all', 'Food', 'For all', 'Quiet', 'For all'],
    'metrics',
    'metrics',
    'metrics',
  ])
  // Nobody writes into the colours that a company shows there.
  const swatches = form('swatches', ['Forest\n#1E4D3A', 'Sun\n#F5B81F', 'Sky\n#2F7891'])
  // The slice holds the cards alone, which "columns" took above with as many parts. So it is the
  // prompts with colours that keep them off here.
  expect(placedOn([swatches], slides.slice(4, 5))).toEqual(['cards'])
})

// The three slides have falling numbers, the same kind of numbers out of order, and a mix of units
// with one below zero. The answers below are in that order.
test('key figures go on shapes that are as large as their numbers only where these are right for them', () => {
  const [figures] = designs
  const numbers = [1, 3, 5]
  // Each bar points to the figure in its part by order, 1, 3 or 5, and they get narrower: 300,
  // 200, 100.
  const bars = numbers.map((place, i) => ({ order: 10 + i, place, x: 0, w: 300 - 100 * i, words: [] }))
  const slides = [metricsOf('90 m', '20 m', '4 m'), metricsOf('4 m', '90 m', '20 m'), metricsOf('9 m', '-3%', '2%')]
  const namesOn = (drawn: NamedDesign['drawn']) =>
    placedOn(figures ? [{ ...figures, drawn }] : [], slides).map(placed => placed[0] === 'figures')
  // Circles one in the other, bars, and the parts of one bar.
  expect(namesOn({ places: numbers })).toEqual([true, false, false])
  // Shapes without bars need the numbers to fall, as 90, 20, 4 do. Bars accept 4, 90, 20 as well,
  // but not the mix; marked as a stack, the same bars accept none of the three.
  expect(namesOn({ places: numbers, bars })).toEqual([true, true, false])
  expect(namesOn({ places: numbers, bars, isStack: true })).toEqual([false, false, false])
})

test('key figures without notes go on cards that have room for one more line, and not for a sentence', () => {
  // The two sizes are the letters of the third place in each part, the one for a note; nothing
  // else differs between the two designs.
  const sizes = [40, 120].map(letters => {
    const parts = [1, 4, 7].map(order => [order, order + 1, order + 2])
    const places = parts.flatMap(([figure = 0, label = 0, note = 0]) => [
      { kind: 'figure' as const, order: figure, letters: 8, prompt: '31%' },
      { kind: 'text' as const, order: label, letters: 30 },
      { kind: 'text' as const, order: note, letters },
    ])
    const title = { kind: 'title' as const, order: 0, letters: 40 }
    const cards = { name: 'cards', part: 'layout', slide: 's', hasFigures: true, parts, places: [title, ...places] }
    const slide = metricsOf('12', '9', '3')
    const noted = { ...slide, metrics: slide.metrics.map(one => ({ ...one, note: 'in May' })) }
    // A slide that stayed is the string "metrics", and destructuring takes its first letter: the
    // "m" below means that it was not moved.
    return placedOn([cards], [slide, noted]).map(([name]) => name)
  })
  // With 40 letters the note's place may stay empty. With 120 it may not, so only the slide with
  // "in May" in each part goes there.
  expect(sizes).toEqual([
    ['cards', 'cards'],
    ['m', 'cards'],
  ])
})

test('a line under the parts may be missing and a place beside them may not, arrows are for steps, and rows for as many parts as they have', () => {
  const [figures] = designs
  if (!figures) return
  const [slide, remarked] = [metricsOf('12', '9', '3'), { ...metricsOf('12', '9', '3'), caption: 'All of May' }]
  const counts = ['12', 'seen', '9', 'seen', '3', 'seen']
  // Two designs, the extra place being under the parts in the first and merely beside them in the
  // second, each tried without a caption and with one.
  const placed = [{ isUnderParts: true as const }, {}].map(more =>
    placedOn([withPlace(figures, more)], [slide, remarked]),
  )
  // A caption is no message.
  const forMessage = withPlace(figures, { isUnderParts: true, isForMessage: true })
  // Both slides say the same words, one as a caption and one as a kicker. Destructuring takes the
  // caption off the second but keeps its text for the expected list.
  const { caption, ...summedUp } = { ...remarked, kicker: 'All of May' }
  expect(placedOn([forMessage], [remarked, summedUp])).toEqual(['metrics', ['figures', ...counts, caption]])
  // Here the extra place is a large one of the layout, and the slide has nothing for it, so the
  // figures stay off.
  const besideText = { ...withPlace(figures, { isOfLayout: true, letters: 400 }), name: 'besideText' }
  expect(placedOn([besideText], [slide])).toEqual(['metrics'])
  expect(placed).toEqual([
    [
      ['figures', ...counts],
      ['figures', ...counts, 'All of May'],
    ],
    ['metrics', ['figures', ...counts, 'All of May']],
  ])
  const walk = {
    layout: 'pipeline',
    title: 'How',
    steps: ['Look', 'Count', 'Go'].map(label => ({ label, text: 'All' })),
  }
  // Same number of parts as "columns", which is offered first below. The steps still go to the
  // chain and the cards still to the columns, so the kind of slide decides here and not the order
  // of the designs.
  const chain = form('chain', ['Plan', 'Build', 'Open'], { isChain: true })
  const asked = { layout: 'cards', title: 'What', cards: walk.steps.map(({ label: title, text }) => ({ title, text })) }
  const [, , columns] = designs
  expect(placedOn(columns ? [columns, chain] : [], [walk, asked]).map(([name]) => name)).toEqual(['chain', 'columns'])
  expect(placedOn(columns ? [{ ...columns, isJoined: true }] : [], [asked])).toEqual(['cards'])
  // Gives the longer place of each part a prompt of two lines, a heading and a text. The title has
  // 40 letters too and takes the same prompt. Cards with a one-line text then stay off.
  const headed = columns?.places.map(place =>
    place.letters === 40 ? { ...place, prompt: 'Why\nThey hunt here' } : place,
  )
  expect(placedOn(columns && headed ? [{ ...columns, places: headed }] : [], [asked])).toEqual(['cards'])
  // Two figures for three parts: a grid is taken only when its parts are all filled.
  expect(placedOn([{ ...figures, isGrid: true }], [metricsOf('12', '9')])).toEqual(['metrics'])
  // Its large numbers are years.
  expect(placedOn([form('history', ['2014', '2018', '2025'], { hasFigures: true })], [slide])).toEqual(['metrics'])
})

test("an agenda goes on the company's own, on which nothing else does, and what is said of each part there stays empty", () => {
  const agendaIn = (title: string, first: string, ...rest: string[]) => {
    // Parts have the orders 10, 11, 12, then 20, 21, 22 and so on, with as many places as there
    // are prompts.
    const parts = [0, 1, 2].map(i => [first, ...rest].map((_, at) => 10 * (i + 1) + at))
    const places = parts.flatMap((part, i) =>
      part.map((order, at) => {
        // When the first prompt is "1", the parts are numbered 1, 2, 3; the other prompts are the
        // same in each part.
        const prompt = at === 0 && first === '1' ? `${i + 1}` : [first, ...rest][at]
        return { kind: 'text' as const, order, letters: 30, prompt }
      }),
    )
    const heading = { kind: 'title' as const, order: 0, letters: 40, prompt: title }
    return { name: title, part: 'layout', slide: 's2', parts, places: [heading, ...places] }
  }
  const items = ['Barn', 'Wood', 'Tower']
  const cards = items.map(title => ({ title, text: 'Mice' }))
  const slides = [
    { layout: 'agenda', items },
    { layout: 'agenda', items, current: 2 },
    { layout: 'cards', title: 'Where', cards },
  ]
  const on = (...form: [string, string, ...string[]]) => placedOn([agendaIn(...form)], slides)
  // The item goes where "Nests" is, and the places of "in the barn" and "Ann" add nothing to the
  // list. `current` counts from one: with 2 it is "Wood" that gets true, and the flag follows its
  // text.
  expect(on('Agenda', '1', 'Nests', 'in the barn', 'Ann')).toEqual([
    ['Agenda', '1', 'Barn', '2', 'Wood', '3', 'Tower'],
    // What the talk has come to stands out there.
    ['Agenda', '1', 'Barn', false, '2', 'Wood', true, '3', 'Tower', false],
    'cards',
  ])
  expect(on('Agenda', 'Nests', 'in the barn')[0]).toEqual(['Agenda', ...items])
  // Whoever counts what goes on says more of it in the same place.
  expect(on('How we work', '1', 'Look\nin the barn', 'May')).toEqual(['agenda', 'agenda', 'cards'])
  const steps = items.map(label => ({ label, text: 'Mice' }))
  // The same form that refuses an agenda and cards does take steps. Label and text share the
  // second place as two lines, as its prompt has them, and the place of "May" stays empty.
  expect(placedOn([agendaIn('How we work', '1', 'Look\nin the barn', 'May')], [{ layout: 'pipeline', steps }])).toEqual(
    [['How we work', '1', 'Barn\nMice', '2', 'Wood\nMice', '3', 'Tower\nMice']],
  )
})

test('dates stand in a form that names a place, too, without that', () => {
  const dates = ['3 June', '4 June', '9 July']
  const title = { kind: 'title' as const, order: 0, letters: 40 }
  // Three places to a part, the orders being [1, 2, 3], [4, 5, 6] and [7, 8, 9]. A step has two
  // texts, so one place of each is left over.
  const parts = dates.map((_, i) => [1, 2, 3].map(place => 3 * i + place))
  const places = parts.flatMap((part, i) =>
    part.map((order, at) => ({ kind: 'text' as const, order, letters: 20, prompt: at ? 'Barn' : dates[i] })),
  )
  const design = { name: 'own', part: 'layout', slide: 'own', parts, places: [title, ...places], isForm: true }
  const slides = [{ layout: 'timeline', title: 'When', steps: dates.map(label => ({ label, text: 'A walk' })) }]
  const job = {
    deck: { slides } as unknown as DeckSpec,
    template: { designs: [design], slides: [] } as unknown as TemplateParts,
  }
  const { deck, template } = inFewerParts(onOwnForms(job))
  expect(deck.slides[0]).toMatchObject({ places: dates.flatMap(text => [{ text }, { text: 'A walk' }]) })
  // The middle places go, 2, 5 and 8, so date and text keep the first and the third. The orders
  // aren't counted anew: the parts still name places by their old ones.
  expect(template?.designs?.at(-1)).toMatchObject({
    gone: [2, 5, 8],
    parts: [
      [1, 3],
      [4, 6],
      [7, 9],
    ],
  })
})

test("the house's picture at the side of such a slide stays, unless the new one has its own", () => {
  // `design` holds this very object, so the prompt assigned to it further down changes the design
  // as well. The checks depend on their order for that reason.
  const side = { kind: 'picture' as const, order: 9, letters: 0, housePicture: 'moss.png' }
  const steps = ['3 May', '1 July', '8 July'].map(label => ({ label, text: 'Mice' }))
  const dates = form('dates', ['4 May', '2 June', '9 July'])
  const design = { ...dates, places: [...dates.places, side] }
  // Counts the places of the design that the slide ends up on. Undefined means that it stayed on
  // its general layout and names none.
  const countWith = (slide: object) => {
    const deck = { slides: [slide] } as unknown as DeckSpec
    const job = inFewerParts(
      onOwnForms({ deck, template: { designs: [design], slides: [] } as unknown as TemplateParts }),
    )
    const [own] = job.deck.slides
    return job.template.designs?.find(({ name }) => own?.layout === 'design' && name === own.design)?.places.length
  }
  // Seven are the title and two texts for each of three dates. The picture is no longer among the
  // places to fill, so the house's own stays.
  expect(countWith({ layout: 'timeline', title: 'When', steps })).toBe(7)
  // Nobody asked for a photograph that tells of something else.
  Object.assign(side, { prompt: 'Mice in a barn' })
  expect(countWith({ layout: 'timeline', title: 'When', steps })).toBeUndefined()
  // Six texts and then an image, in the order of the design's places, so the image meets the
  // picture at the side. That place is kept: 7 + 1 = 8.
  const places = [...steps.flatMap(({ label, text }) => [{ text: label }, { text }]), { image: 'i1' }]
  expect(countWith({ layout: 'design', design: 'dates', title: 'When', places })).toBe(8)
})

test('a portrait stays beside the name of whom it shows, and no other', () => {
  const text = (order: number) => ({ kind: 'text' as const, order, letters: 40 })
  // `order` in `person` is that of the text with the name; the picture itself comes two later, so
  // the names at 1 and 2 have their portraits at 3 and 4.
  const portrait = (order: number, name: string) => ({
    ...text(order + 2),
    kind: 'picture' as const,
    person: { name, order },
  })
  const places = [
    { ...text(0), kind: 'title' as const },
    text(1),
    text(2),
    portrait(1, 'Ann Lee'),
    portrait(2, 'Bo Ray'),
  ]
  const template = { designs: [{ name: 'team', part: 'layout', slide: 'team', places }], slides: [] }
  const placesFor = (...texts: string[]) => {
    const slides = [{ layout: 'design', design: 'team', title: 'Us', places: texts.map(text => ({ text })) }]
    const job = inFewerParts({
      deck: { slides } as unknown as DeckSpec,
      template: template as unknown as TemplateParts,
    })
    return job.template.designs?.at(-1)?.places.map(({ order }) => order)
  }
  // An order missing from the list is a portrait that stays as it is; one still listed is open for
  // another picture. A second line under the name and marks for bold don't hinder the match. With
  // "Cy Roe" in Bo Ray's place, 4 is open, and with the names swapped both are.
  expect(placesFor('Ann Lee\nKeeper', '**Bo Ray**')).toEqual([0, 1, 2])
  expect(placesFor('Ann Lee', 'Cy Roe')).toEqual([0, 1, 2, 4])
  expect(placesFor('Bo Ray', 'Ann Lee')).toEqual([0, 1, 2, 3, 4])
  // Whoever is left out takes it along.
  const [third, face] = [text(5), { ...portrait(5, 'Cy Roe'), order: 6 }]
  // Changes the shared template, so this has to come after the checks with two people. The third
  // name goes in after the second, and its portrait last.
  Object.assign(template.designs[0] ?? {}, { places: [...places.slice(0, 3), third, ...places.slice(3), face] })
  Object.assign(template.designs[0] ?? {}, { parts: [[1], [2], [5]] })
  expect(placesFor('Ann Lee', 'Bo Ray')).toEqual([0, 1, 2])
})

test('the pictures at the parts of such a slide stay there, but for those that a new one has its own for', () => {
  const [, , columns] = designs
  const signs = [20, 21, 22]
  const pictures = signs.map(order => ({ kind: 'picture' as const, order, letters: 0 }))
  // `signs` lists the picture for each part in order, 20 for the first and 22 for the third. They
  // follow the six texts among the places, which is how a slide's own list has to count them.
  const design = { ...columns, name: 'signs', signs, places: [...(columns?.places ?? []), ...pictures] }
  const own = { image: 'i1' }
  const placedWith = (...texts: object[]) => {
    const slides = [{ layout: 'design', design: 'signs', title: 'Owls', places: texts }]
    const job = {
      deck: { slides } as unknown as DeckSpec,
      template: { designs: [design], slides: [] } as unknown as TemplateParts,
    }
    const { deck, template } = inFewerParts(job)
    const [slide] = deck.slides
    return [
      template?.designs
        ?.at(-1)
        ?.places.slice(1)
        .map(({ order }) => order),
      slide && 'places' in slide && slide.places,
    ]
  }
  const [barn, wood, tower] = ['Barn', 'Wood', 'Tower'].map(text => [{ text }, { text: 'Mice' }])
  if (!barn || !wood || !tower) return
  expect(placedWith(...barn, ...wood, ...tower)).toEqual([
    [1, 2, 3, 4, 5, 6],
    [...barn, ...wood, ...tower],
  ])
  // The empty places stand for 5, 6 and 20, so the image falls on 21, the sign of the second part.
  // The third part goes with its sign, 20 keeps the house's picture, and the empty places are
  // dropped from the slide as well.
  expect(placedWith(...barn, ...wood, {}, {}, {}, own)).toEqual([
    [1, 2, 3, 4, 21],
    [...barn, ...wood, own],
  ])
})

test("figures and cards go on the company's layout for as many, if their words fill it", () => {
  // Builds places from pairs of sizes. A first place under 8 letters is a figure, so [6, 90] is a
  // figure with a text and [30, 300] a heading with one.
  const places = (...letters: number[][]) =>
    letters.flatMap(([head = 0, text = 0], i) => [
      { kind: head < 8 ? ('figure' as const) : ('text' as const), order: 2 * i + 1, letters: head },
      { kind: 'text' as const, order: 2 * i + 2, letters: text },
    ])
  const title = { kind: 'title' as const, order: 0, letters: 40 }
  const layout = (name: string, ...letters: number[][]) => ({
    name,
    part: name,
    places: [title, ...places(...letters)],
  })
  const layouts = [
    layout('three figures', [6, 90], [6, 90], [6, 90]),
    layout('long columns', [30, 300], [30, 300], [30, 300]),
    layout('two texts', [60, 80], [60, 80]),
  ]
  // The text has 36 characters. That is too little for a place of 300, so the cards stay as they
  // are until a layout with 100 is offered.
  const cards = ['Nests', 'Food', 'Quiet'].map(title => ({ title, text: 'Every barn has one by the end of May' }))
  const slides = [metricsOf('12', '9', '3'), metricsOf('12', '9'), { layout: 'cards', title: 'What', cards }]
  const figures = ['three figures', '12', 'seen', '9', 'seen', '3', 'seen']
  expect(placedOn(layouts, slides)).toEqual([figures, 'metrics', 'cards'])
  const short = layout('short columns', [30, 100], [30, 100], [30, 100])
  expect(placedOn([...layouts, short], slides)[2]?.[0]).toBe('short columns')
})

test("two sides with headings go on the company's layout for such, as points, with the line that it has under its titles", () => {
  const places = (['title', 'text', 'content', 'text', 'content'] as const).map((kind, order) => {
    return { kind, order, letters: kind === 'content' ? 400 : 40 }
  })
  const points = ['Mice', 'Voles']
  const sides = { layout: 'comparison', title: 'Where', subtitle: 'Both are fine' }
  // For the first column `i` is 0, and spreading that adds nothing; the second is marked good and
  // gets the tick before its heading.
  const columns = ['Barn', 'Wood'].map((heading, i) => ({ heading, points, ...(i && { good: true }) }))
  const beside = { leftTitle: 'Barn', left: { bullets: points }, rightTitle: 'Wood', right: { chart: {} } }
  // A comparison, two columns with a chart on the right, and two columns with points on both
  // sides. The chart keeps the second on its own layout.
  const deck = {
    slides: [
      { ...sides, columns },
      { ...sides, ...beside, layout: 'two-column' },
      { ...sides, ...beside, layout: 'two-column', right: { bullets: points } },
    ],
  } as unknown as DeckSpec
  const designs = [{ name: 'two', part: 'layout', places }]
  const template = { designs, slides: [], line: { x: 0, y: 0, w: 9, h: 9 } } as unknown as TemplateParts
  const [compared, charted, worded] = onOwnForms({ deck, template }).deck.slides
  const contents = (second: string) => [{ text: 'Barn' }, { bullets: points }, { text: second }, { bullets: points }]
  expect(compared).toMatchObject({ design: 'two', subtitle: 'Both are fine', places: contents('✓ Wood') })
  expect(charted?.layout).toBe('two-column')
  expect(worded).toMatchObject({ design: 'two', places: contents('Wood') })
})

test("at the foot of a company's slide its name stays, and an old talk's gives way to the new one", () => {
  const footOf = (prompt: string) => {
    const [columns = form('columns', [])] = designs.filter(({ name }) => name === 'columns')
    // The foot is appended last, so `at(-1)` below reads what was written into it.
    const own = { ...columns, places: [...columns.places, { ...line, prompt, isFoot: true }] }
    const parts = ['Barn', 'Wood', 'Tower'].map(heading => ({ heading, points: ['Mice'] }))
    const slides = [{ layout: 'comparison', title: 'Where', columns: parts }]
    const deck = { title: 'Owls in autumn', slides } as unknown as DeckSpec
    const [slide] = onOwnForms({ deck, template: { designs: [own], slides: [] } as unknown as TemplateParts }).deck
      .slides
    return slide?.layout === 'design' ? slide.places?.at(-1) : undefined
  }
  expect(['OWLTRUST', 'Valley Owls Ltd', 'Mice in spring'].map(footOf)).toEqual(
    ['OWLTRUST', 'Valley Owls Ltd', 'Owls in autumn'].map(text => ({ text })),
  )
})

test('two sides go on a layout that a finished deck never uses only if it is more than places on the bare page', () => {
  const bare = { ...form('sides', ['Today', 'Later']), slide: undefined, part: 'idle' }
  const fill = '<a:prstGeom prst="rect"/><a:solidFill/>'
  const columns = ['Barn', 'Wood'].map(heading => ({ heading, points: ['Mice, voles and moles'] }))
  const deck = { slides: [{ layout: 'comparison', title: 'Where', columns }] } as unknown as DeckSpec
  // Twelve slides, all on another layout than "idle", so the design's layout counts as unused.
  const slides = Array.from({ length: 12 }, (_, i) => ({ part: `${i}`, layout: 'usual' }))
  // The design stays the same and just the XML of its layout differs: bare shape properties in the
  // first case, a filled rectangle in the second.
  const layoutOn = (xml: string) => {
    const template = { designs: [bare], slides, others: [], layouts: [{ part: 'idle', xml }] }
    return onOwnForms({ deck, template: template as unknown as TemplateParts }).deck.slides[0]?.layout
  }
  expect([layoutOn('<p:spPr/>'), layoutOn(`<p:spPr>${fill}</p:spPr>`)]).toEqual(['comparison', 'design'])
})
