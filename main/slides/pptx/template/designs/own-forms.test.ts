/*
 * Builds small decks from slide XML in memory and checks which slides are taken as designs to
 * reuse, and which of their shapes are filled anew, kept or dropped. A typical test draws one
 * telling slide among plain ones, lets `formsOn` read the deck and compares `places`, `parts`,
 * `gone` or `signs`; several hand the forms on to `describeDesigns` and match the text that a
 * model would get. Expected numbers are positions in a slide's drawing order with the title as 0,
 * so moving a shape within a test changes them.
 */
import { expect, test } from 'vitest'
import {
  type At,
  block,
  fill,
  picture,
  placeholder,
  shape,
  sheet,
  words,
  xfrm,
} from '../../../../../shared/office/template.fixture'
import { describeDesigns } from './describe-designs'
import { withJudgedSides } from './judged-sides'
import { readOwnForms, withOwnIcons } from './own-forms'
import { OwnSlides } from './own-slides'

/**
 * Master and layout hold a title and nothing else, so whatever a test draws besides it has no
 * counterpart there.
 */
const part = (name: string, kind: string) => ({ part: name, rels: {}, xml: sheet(kind, [placeholder('title')]) })
const sheets = [{ theme: '', master: part('master', 'sldMaster'), layouts: [part('layout', 'sldLayout')] }]
const title = placeholder('title', [40, 30, 880, 60], 'Our year')

/**
 * The title goes in front of the shapes of each slide, so the first shape that a test passes has
 * order 1. One `rels` serves the whole deck: the same picture id means the same file on any of its
 * slides.
 */
const formsOn = (drawn: string[][], rels = {}) => {
  const slides = drawn.map((shapes, i) => ({
    part: `s${i + 1}`,
    layout: 'layout',
    rels,
    xml: sheet('sld', [title, ...shapes]),
  }))
  // The size is in EMU, 12700 to a point, while the boxes in these tests are in points: the page
  // is 960 by 540. A box at x 880 that is 40 wide ends 40 short of the right edge.
  return readOwnForms(new OwnSlides(sheets, slides, { cx: 12192000, cy: 6858000 }))
}

test('a slide on which people have drawn several parts alike is a design for new ones of that kind', () => {
  const figures = [0, 1, 2].flatMap(i => [
    words(`${i + 3}00`, [40 + 300 * i, 120, 280, 60]),
    words(`owls in valley ${i + 1}`, [40 + 300 * i, 200, 280, 80]),
  ])
  const [list, note] = [words('More owls', [40, 120, 800, 300]), words('All counted by night', [40, 320, 600, 30])]
  // Each number lies in the middle of its wheel: the first wheel spans x 40 to 240 and y 120 to
  // 320, its number x 100 to 180 and y 180 to 260. The wheel is one picture used three times.
  const wheels = [0, 1, 2].flatMap(i => [
    picture('wheel', [40 + 300 * i, 120, 200, 200]),
    words(`${i + 3}00`, [100 + 300 * i, 180, 80, 80]),
    words(`owls in valley ${i + 1}`, [40 + 300 * i, 340, 200, 60]),
  ])
  // The numbers grow from part to part and still have to count as alike. Their boxes have sides of
  // 40, 80 and 120 and letters of 14, 18 and 22, but all end at y 200, as 200 - 40 × i + 40 × i
  // shows.
  const steps = [1, 2, 3].flatMap(i => [
    words(`${i}`, [300 * i - 200, 200 - 40 * i, 40 * i, 40 * i], 10 + 4 * i),
    words('Listen to the owls', [300 * i - 260, 220, 280, 60]),
  ])
  // Three texts of three different sizes are no parts alike, so this slide, the fourth, must be
  // missing from the result.
  const few = [list, note, words('In May', [40, 400, 200, 60])]
  const drawn = [[list], [...figures, note], [list], few, wheels, steps, [list]]
  const forms = formsOn(drawn)
  // The second slide has a title, six texts in its parts and the note, which makes 8 places. The
  // fifth has ten shapes but 7 places, because its three wheels are not to be filled.
  expect(forms.map(({ slide, places }) => [slide, places.length])).toEqual([
    ['s2', 8],
    ['s5', 7],
    ['s6', 7],
  ])
  expect(describeDesigns(forms).join('\n')).toMatch(
    /have drawn "slide 2", "slide 5", "slide 6"\..*\n.*\n.*"slide 2": title "Our year" \(90\)(?:.*\n)+.*3 × \(number "1", text/,
  )
})

// With the title as 0, the cards take orders 1 to 9, the photograph 10 and the message on it 11.
// The second and third text of a card have equal boxes and no size of their own, so only their
// position tells them apart.
test('cards may have two texts of one kind below each other, and a message beside them its own photograph', () => {
  const cards = [0, 1, 2].flatMap(i => [
    words(`Owl ${i}`, [40 + 300 * i, 120, 280, 40], 24),
    words(`seen ${i}`, [40 + 300 * i, 180, 280, 60]),
    words(`heard ${i}`, [40 + 300 * i, 260, 280, 60]),
  ])
  const message = [picture('barn', [40, 360, 880, 110]), words('A barn of their own', [60, 380, 500, 70])]
  const list = [words('More owls', [40, 120, 800, 300])]
  const [form] = formsOn([list, [...cards, ...message], list, list, list], { barn: 'barn.jpg' })
  expect(form?.parts).toEqual([
    [1, 2, 3],
    [4, 5, 6],
    [7, 8, 9],
  ])
  // The message does without.
  expect([form?.places.map(({ order }) => order).slice(9), form?.gone]).toEqual([[9, 11], [10]])
})

// The parts stand below each other on the left. The picture beside them spans y 120 to 460 and its
// caption y 420 to 460, so the caption lies wholly on the picture and must not cost it its place.
test('a picture beside such parts, with its caption on it, has a place, and what the company makes may stay there', () => {
  const parts = [0, 1, 2].flatMap(i => [
    words(`${i + 3}00`, [40, 120 + 120 * i, 200, 60], 24),
    words(`owls in valley ${i + 1}`, [40, 180 + 120 * i, 200, 40]),
  ])
  // The description is put in by replacing the empty `name` attribute, so this relies on how the
  // fixture writes its XML. If that text changed, the replacement would do nothing and the picture
  // would be without a description.
  const shown = (at: At) => picture('hut', at).replace('name=""', 'name="" descr="Owl hut"')
  const beside = [shown([500, 120, 400, 340]), words('Our hut', [520, 420, 360, 40])]
  const list = words('More owls', [40, 120, 400, 300])
  const pictureOn = (...more: string[]) => {
    const others = [[list, ...more], ...Array(7).fill([list])]
    const [form] = formsOn([[list], [...parts, ...beside], ...others], { hut: 'hut.jpg' })
    // A picture's place is either one that has to be filled or one that names the file which may
    // stay there.
    return form?.places.flatMap(({ kind, isNeeded, housePicture }) =>
      kind === 'picture' ? [isNeeded ? 'needed' : housePicture] : [],
    )
  }
  // The second deck shows the same file on one more slide at three quarters of its size: 300 by
  // 255 against 400 by 340. That one repeat turns a place that must be filled into one that can
  // keep its picture.
  expect([pictureOn(), pictureOn(shown([600, 200, 300, 255]))]).toEqual([['needed'], ['hut.jpg']])
})

// A row takes four orders: strokes, heading, text and number. The number has letters of 20, the
// same as the text beside it, and that is why it is expected as a text and not as a number.
test('strokes that count the parts stay with them as they are, and numbers as small as other words are no figures', () => {
  // Draws all strokes of a row as one shape with several closed outlines, so their count can be
  // read from the path alone. A stroke is 8 wide and starts 16 after the one before; three of them
  // end at 32 + 8 = 40, which is the width 16 × 3 - 8.
  const strokesAt = (y: number, count: number) => {
    const strokes = [...Array(count).keys()].map(i => {
      const [first, ...others] = [0, 8, 8, 0].map((x, at) => `<a:pt x="${16 * i + x}" y="${at < 2 ? 0 : 48}"/>`)
      return `<a:moveTo>${first}</a:moveTo>${others.map(corner => `<a:lnTo>${corner}</a:lnTo>`).join('')}<a:close/>`
    })
    return shape(
      `${xfrm([48, y, 16 * count - 8, 48])}<a:custGeom><a:pathLst><a:path>${strokes.join('')}</a:path></a:pathLst></a:custGeom>${fill('225544')}`,
    )
  }
  const formWith = (...counts: number[]) => {
    const rows = counts.flatMap((count, i) => [
      strokesAt(120 + 100 * i, count),
      words('Barn owls', [132, 120 + 100 * i, 290, 48], 26),
      words('They fly without a sound', [435, 120 + 100 * i, 400, 48], 20),
      words(`${3 * i + 3}`, [850, 120 + 100 * i, 60, 48], 20),
    ])
    const list = [words('More owls', [40, 120, 800, 300])]
    return formsOn([list, rows, list, list, list])
  }
  // One, two and three strokes agree with the positions of the rows, so they count the parts and
  // nothing is dropped. With 2, 3 and 5 the slide is still read, but the strokes do not count its
  // rows.
  const [counted] = formWith(1, 2, 3)
  expect([counted?.isCounted, counted?.gone]).toEqual([true, undefined])
  expect(describeDesigns(formWith(1, 2, 3)).join()).toMatch(/text "3" \(\d+\)\)$/)
  expect(formWith(2, 3, 5)[0]?.isCounted).toBeUndefined()
})

// The slide is found as a form, since its parts are alike, but the description leaves it out: its
// headings spell out colour values. Both halves are checked, so that an empty description cannot
// come from a form that was not found.
test('a page that shows the colours of a house is no design that a model hears of', () => {
  const tiles = ['#1E4D3A', '#F5B81F', '#B8532F'].flatMap((color, i) => [
    words(`Owl ${color}`, [40 + 300 * i, 120, 280, 160]),
    words('for what it is used', [40 + 300 * i, 300, 280, 80]),
  ])
  const list = [words('More owls', [40, 120, 800, 300])]
  const forms = formsOn([list, tiles, list, list, list])
  expect([forms.length, describeDesigns(forms)]).toEqual([1, []])
})

// The three small words end at y 24, above the title at y 30, and stand on all five slides. They
// are drawn before the figures but get no places: 7 are left for the title and the six texts, and
// 3 shapes are gone.
test('what stands over the titles of most slides is no part of what such a slide says', () => {
  const heads = ['Nests', 'Food', 'May 2025'].map((word, i) => words(word, [40 + 120 * i, 8, 100, 16], 10))
  const figures = [0, 1, 2].flatMap(i => [
    words(`${i + 3}00`, [40 + 300 * i, 120, 280, 60]),
    words(`owls in valley ${i + 1}`, [40 + 300 * i, 200, 280, 80]),
  ])
  const list = [...heads, words('More owls', [40, 120, 800, 300])]
  const [form] = formsOn([list, [...heads, ...figures], list, list, list])
  expect([form?.places.length, form?.gone?.length]).toEqual([7, 3])
})

test('a tab of the old talk goes, and a number typed over the one that counts by itself is that of the page', () => {
  const figures = [0, 1, 2].flatMap(i => [
    words(`${i + 3}00`, [40 + 300 * i, 120, 280, 60]),
    words(`owls in valley ${i + 1}`, [40 + 300 * i, 200, 280, 80]),
  ])
  // A rotation of 16200000 is 270 degrees in units of 60000. The box turns about its centre, so
  // 110 by 60 becomes 60 wide and 110 high; steps of 110 then stack the tabs edge to edge down the
  // right side.
  const tab = (name: string, i: number) =>
    words(name, [870, 20 + 110 * i, 110, 60], 12).replace('<a:xfrm', '<a:xfrm rot="16200000"')
  const number = (text: string) => words(text, [880, 500, 40, 20], 11)
  // Turns the text run into a slide number field, in its opening and its closing tag. The field
  // has the same box and letter size as the typed number, which is how the two can be matched.
  const counted = number('‹#›').replaceAll('a:r>', 'a:fld>').replace('<a:fld>', '<a:fld type="slidenum">')
  const list = (...more: string[]) => [words('More owls', [40, 120, 700, 300]), ...more, counted]
  const parts = ['Nests', 'Food', 'Mice', 'Wood'].map(tab)
  const [nests = '', food = '', ...others] = parts
  // The form is the third slide, and the number typed on it is 3. Its orders are 0 for the title,
  // 1 to 6 for the figures, 7 for the tab and 8 for the number. No tab occurs twice in the deck:
  // they have in common where they stand and how they look, not their words.
  const [form] = formsOn([
    list(),
    list(nests),
    [...figures, food, number('3')],
    ...others.map(one => list(one)),
    list(),
  ])
  expect([form?.places.length, form?.gone, form?.number?.order]).toEqual([7, [7], 8])
})

// The footer is drawn before the figures here and so has order 1. It is a placeholder for which
// the layout has no match, and the same words stand on every slide of the deck.
test("the house's name in the footer of such a slide makes room for what new slides write there", () => {
  const foot = placeholder('ftr', [40, 500, 400, 20], 'Owls Ltd | Spring 2025')
  const figures = [0, 1, 2].flatMap(i => [
    words(`${i + 3}00`, [40 + 300 * i, 120, 280, 60]),
    words(`owls in valley ${i + 1}`, [40 + 300 * i, 200, 280, 80]),
  ])
  const plain = [words('More owls', [40, 120, 800, 300]), foot]
  expect(formsOn([plain, [foot, ...figures], plain, plain, plain])[0]?.gone).toEqual([1])
})

test('pictures at each part or beneath them all belong to such a slide, where those of its old words can be replaced', () => {
  const owls = [0, 1, 2].flatMap(i => [
    words('Listen', [40 + 300 * i, 200, 280, 30], 24),
    words('to the owls at night', [40 + 300 * i, 240, 280, 80]),
  ])
  // The pictures stand above the headings of their parts. `told` gives their descriptions, and its
  // length also sets how many pictures there are.
  const row = (...told: string[]) =>
    told.map((one, i) => picture(`p${i}`, [40 + 300 * i, 100, 100, 60]).replace('name=""', `name="" descr="${one}"`))
  const beneath = picture('p0', [20, 90, 920, 300]).replace('name=""', 'name="" descr="Wood"')
  const signs = row('Barn owl', 'Tawny owl', 'Eagle owl')
  const pages = [row('', '', ''), row('Nest', 'Nest', 'Nest'), signs, [beneath]]
  const plain = words('More owls', [40, 120, 800, 300])
  // The result has one entry for each form found. An empty list means that the slide is no form at
  // all, while `[0]` means that it is one but has no pictures that new ones could replace.
  const keptOn = (pictures: string[], rels: Record<string, string>) =>
    formsOn([[plain], [...pictures, ...owls], [plain], [plain], [plain]], rels).map(({ signs = [] }) => signs.length)
  const apart = { p0: '0.png', p1: '1.png', p2: '2.png' }
  // Three different files without descriptions rule the slide out. With one description for all of
  // them, or as one picture beneath all parts, they leave the form as it is; with a description
  // each they become signs.
  expect(pages.map(pictures => keptOn(pictures, apart))).toEqual([[], [0], [3], [0]])
  // One file used at each part is accepted without a description, unlike three different files.
  expect(keptOn(row('', '', ''), { p0: '0.png', p1: '0.png', p2: '0.png' })).toEqual([0])
  // One of the three pictures comes back, smaller, on another of ten slides. That must not take it
  // out of the signs.
  const again = picture('p0', [700, 400, 60, 40]).replace('name=""', 'name="" descr="Barn owl"')
  const others = [[again, plain], ...Array(7).fill([plain])]
  expect(formsOn([[plain], [...signs, ...owls], ...others], apart)[0]?.signs?.length).toBe(3)
  const [form] = formsOn([[plain], [...signs, ...owls], [plain], [plain], [plain]], apart)
  // The pictures are drawn before the texts, with orders 1 to 3, yet their places come last, each
  // with the old description as its prompt.
  expect(form?.places.map(({ kind, prompt }) => (kind === 'picture' ? prompt : kind))).toEqual([
    ...['title', ...Array(6).fill('text')],
    ...['Barn owl', 'Tawny owl', 'Eagle owl'],
  ])
})

test('icons belong to such a slide by their names, and without them leave their place to numbers', () => {
  const plain = words('More owls', [40, 120, 800, 300])
  // Draws a disc, a picture, a heading and a text for each part, so the pictures have orders 2, 6
  // and 10. `side` is the picture's width about the point (80, 140), the middle of a disc 80 wide
  // at its usual height; `discsAt` can move the disc away, and `again` repeats the pictures on the
  // next slide.
  const iconsOn = (
    told: string[],
    side: number,
    { kind = 'png', discsAt = 100, head = 'Listen', again = false } = {},
  ) => {
    const parts = told.flatMap((one, i) => [
      shape(`${xfrm([40 + 300 * i, discsAt, 80, 80])}<a:prstGeom prst="ellipse"/>${fill('205040')}`),
      picture(`p${i}`, [80 + 300 * i - side / 2, 140 - side / 2, side, side]).replace(
        'name=""',
        `name="" descr="${one}"`,
      ),
      words(head, [40 + 300 * i, 200, 280, 30], 24),
      words('to the owls at night', [40 + 300 * i, 240, 280, 80]),
    ])
    const rels = Object.fromEntries(told.map((_, i) => [`p${i}`, `${i}.${kind}`]))
    const elsewhere = again ? parts.filter(part => part.includes('<p:pic>')) : []
    return formsOn([[plain], parts, [plain, ...elsewhere], [plain], [plain]], rels).map(({ signs, gone, oldIcons }) => [
      signs,
      gone,
      oldIcons,
    ])
  }
  const orders = [2, 6, 10]
  const named = ['Bar chart with solid fill', 'Owl with solid fill', 'Clock outline']
  // Icons whose descriptions name them are signs, whether or not they come back on another slide.
  for (const again of [false, true]) expect(iconsOn(named, 40, { again })).toEqual([[orders, undefined, undefined]])
  // Without descriptions the same pictures are dropped and remembered as old icons, so that
  // something else can take their place. This holds with the disc behind them and with the disc
  // moved down to y 400.
  expect(iconsOn(['', '', ''], 40)).toEqual([[undefined, orders, orders]])
  expect(iconsOn(['', '', ''], 40, { discsAt: 400 })).toEqual([[undefined, orders, orders]])
  // These pictures may be faces, and then the slide is no form. Reasons are a picture that nearly
  // fills its disc, 76 of 80, a photograph's file type, or a person's name as the heading where no
  // disc is behind the picture.
  const faces = [iconsOn(['', '', ''], 76), iconsOn(['', '', ''], 40, { kind: 'jpg' })]
  expect([...faces, iconsOn(['', '', ''], 40, { discsAt: 400, head: 'Ann Lee' })]).toEqual([[], [], []])
})

// The pictures have no descriptions, so in both cases the model is asked for three new icons. What
// differs is the heading below them: figures in letters of 40 leave a blank row above when the
// icons are missing, words do not.
test('a page whose icons told of old words asks for new ones, and is known to have a blank row over figures without them', () => {
  const plain = words('More owls', [40, 120, 800, 300])
  const toldWith = (...figures: string[]) => {
    const parts = figures.flatMap((figure, i) => [
      picture(`p${i}`, [60 + 300 * i, 120, 40, 40]),
      words(figure, [40 + 300 * i, 200, 280, 50], 40),
      words('owls at night', [40 + 300 * i, 260, 280, 80]),
    ])
    const rels = Object.fromEntries(figures.map((_, i) => [`p${i}`, `${i}.png`]))
    const forms = formsOn([[plain], parts, [plain], [plain], [plain]], rels)
    expect(describeDesigns(forms).join('\n')).toMatch(/have drawn.*icons: \["truck".* · 3 icons$/s)
    return forms.map(({ hasBlankRow }) => !!hasBlankRow)
  }
  expect(toldWith('31%', '44%', '8%')).toEqual([true])
  expect(toldWith('Nest', 'Hunt', 'Fly')).toEqual([false])
})

// Builds the design by hand, without a deck, so that `parts` can be set freely over the same five
// places. The design's own line is the last one of the description.
test('parts whose headings all come before their texts are told in this order, too', () => {
  const place = (order: number, prompt: string) => ({ kind: 'text' as const, order, letters: 20, prompt })
  const said = ['Look', 'Count', 'in the barn', 'the nests'].map((prompt, i) => place(i + 1, prompt))
  const places = [{ ...place(0, 'How'), kind: 'title' as const }, ...said]
  const design = { name: 'slide 1', part: 'layout', slide: 's1', places }
  const toldOf = (...parts: number[][]) => describeDesigns([{ ...design, parts }]).at(-1)
  // Parts 1, 3 and 2, 4 have both headings first and then both texts in the same order, so each
  // kind can be told once with a count. With 1, 4 and 2, 3 the texts are crossed, and a count
  // would put the wrong text to a heading; the places are then listed one by one.
  expect(toldOf([1, 3], [2, 4])).toMatch(/2 × \(text "Look" \(20\)\), then 2 × \(text "in the barn" \(20\)\)$/)
  expect(toldOf([1, 4], [2, 3])).toMatch(/"Look".*"Count".*"in the barn".*"the nests"/)
  // What stands between two parts is filled there.
  expect(toldOf([1], [3])).toMatch(/"Look".*"Count".*"in the barn".*"the nests"/)
})

// Each mark has the top and height of its request and ends 20 to the left of it. One text alone is
// too little to make a part: with no marks, or with two marks for three requests, there are no
// parts.
test('requests in one text each are parts where something is drawn at every one of them', () => {
  const asked = [0, 1, 2].map(i => words('Count owls\nby the end of May', [160, 120 + 90 * i, 400, 70]))
  const marks = [0, 1, 2].map(i => block([40, 120 + 90 * i, 100, 70]))
  const contact = words('Ann Lee\n0123 456', [700, 120, 200, 120])
  const plain = words('More owls', [40, 120, 800, 300])
  const partsOn = (...shapes: string[]) => formsOn([[plain], [...shapes, contact], [plain], [plain], [plain]])[0]?.parts
  expect([partsOn(...marks, ...asked)?.length, partsOn(...asked), partsOn(...marks.slice(1), ...asked)]).toEqual([
    3,
    undefined,
    undefined,
  ])
})

// The steps are drawn row by row: Look and Count above, Draw and Tell below. The numbers 1, 3, 2,
// 4 go to them in this order, so Draw is second although it stands in the lower row. That case has
// cards too, which shows that numbers outweigh them.
test.each([
  ['row by row where each lies on a card', true, [], ['Look', 'Count', 'Draw', 'Tell']],
  ['as they are numbered', true, ['1', '3', '2', '4'], ['Look', 'Draw', 'Count', 'Tell']],
  ['down the columns without either', false, [], ['Look', 'Draw', 'Count', 'Tell']],
])('parts in two rows and two columns are filled %s', (_, hasCards, numbers, order) => {
  const steps = ['Look', 'Count', 'Draw', 'Tell'].flatMap((step, i) => {
    const [x, y] = [40 + 460 * (i % 2), 120 + 180 * Math.floor(i / 2)]
    return [
      ...(hasCards ? [block([x, y, 400, 160])] : []),
      words(step, [x + 20, y + 10, 300, 30], 24),
      words(`for owls in the ${step} week`, [x + 20, y + 50, 300, 80]),
      ...numbers.slice(i, i + 1).map(number => words(number, [x + 340, y + 10, 40, 40], 20)),
    ]
  })
  const plain = words('More owls', [40, 120, 800, 300])
  const [form] = formsOn([[plain], steps, [plain], [plain], [plain]])
  expect(form?.places.flatMap(({ prompt = '' }) => (order.includes(prompt) ? prompt : []))).toEqual(order)
  // The parts must follow the same order as the places. If one were sorted and the other not, a
  // text would be filled in beside another step's heading.
  expect(form?.parts?.map(([, text]) => text)).toEqual(
    form?.places.flatMap(one => (one.prompt?.startsWith('for owls') ? one.order : [])),
  )
})

// Each box starts 10 after the end of the one before, and the text below starts at the same x. For
// 200, 360 and 200 that is 40, 250 and 620. One width out of three may differ; in 160, 160, 300
// and 220 two do, so the four must not come out as four equal parts.
test('of parts in a row, one may be wider for a longer number, but widths of their own tell something', () => {
  const partsWith = (...widths: number[]) => {
    const figures = widths.flatMap((w, i) => {
      const x = 40 + widths.slice(0, i).reduce((sum, one) => sum + one + 10, 0)
      return [words(`${i + 3}%`, [x, 120, w, 60], 40), words(`owls in valley ${i + 1}`, [x, 200, 150, 80])]
    })
    const plain = words('More owls', [40, 120, 800, 300])
    return formsOn([[plain], figures, [plain], [plain], [plain]])[0]?.parts
  }
  expect(partsWith(200, 360, 200)).toEqual([
    [1, 2],
    [3, 4],
    [5, 6],
  ])
  expect(partsWith(160, 160, 300, 220)?.length).not.toBe(4)
})

// The orders are 1 to 3 for the boxes, 4 to 9 for the texts and 10 for the mark. The boxes come
// back together on the last of ten slides and their descriptions are the very headings of the
// parts, so they stay without a place for a new picture. The mark is on two slides and is dropped.
test('what the house makes stays on such a slide, and a mark that is stamped on several goes', () => {
  const named = (id: string, told: string, x: number, y: number, w: number) =>
    picture(id, [x, y, w, 90]).replace('name=""', `name="" descr="${told}"`)
  const boxes = ['Barn box', 'Tawny box', 'Eagle box']
  const shownFrom = (x: number, y: number, gap: number) =>
    boxes.map((told, i) => named(`p${i}`, told, x + gap * i, y, 40 + 20 * i))
  const parts = boxes.flatMap((told, i) => [
    words(told, [40 + 300 * i, 260, 280, 30], 24),
    words('for the owls of one valley', [40 + 300 * i, 300, 280, 60]),
  ])
  const mark = named('mark', 'Northwind', 600, 400, 90)
  const plain = [words('More owls', [40, 120, 800, 300])]
  const rels = { p0: '0.png', p1: '1.png', p2: '2.png', mark: 'mark.png' }
  const drawn = [plain, [...shownFrom(140, 150, 300), ...parts, mark], [...plain, mark], ...Array(6).fill(plain)]
  const [form] = formsOn([...drawn, [...plain, ...shownFrom(500, 300, 60)]], rels)
  expect([form?.slide, form?.gone, form?.things]).toEqual(['s2', [10], boxes])
  expect(form?.places.map(({ kind }) => kind)).toEqual(['title', ...Array(6).fill('text')])
})

// The deck is built here and not through `formsOn`, because `withJudgedSides` needs the same
// `OwnSlides` from which the forms were read.
test('of two sides on a slide, one green and one red, a model hears what each is for', () => {
  const side = (head: string, i: number, color: string) => [
    block([40 + 460 * i, 110, 420, 50], color),
    words(head, [60 + 460 * i, 120, 300, 30], 24),
    words('Owls came back to the old barn in May', [60 + 460 * i, 180, 380, 200]),
  ]
  const toldOn = (...colors: string[]) => {
    const sides = ['Went well', 'Went wrong'].flatMap((head, i) => side(head, i, colors[i] ?? ''))
    const slides = [[], sides, [], [], []].map((shapes, i) => {
      return { part: `s${i + 1}`, layout: 'layout', rels: {}, xml: sheet('sld', [title, ...shapes]) }
    })
    const own = new OwnSlides(sheets, slides, { cx: 12192000, cy: 6858000 })
    return describeDesigns(withJudgedSides(readOwnForms(own), sheets, own)).at(-1)
  }
  // The colour decides, not the words: "Went well" stands on red here and is still told as the red
  // side. Blue beside green gives no such hint.
  expect(toldOn('CC2222', '22AA44')).toMatch(/first heading is red, .*"Went well".* second green, .*"Went wrong"/)
  expect(toldOn('2222CC', '22AA44')).not.toContain('heading is')
})

// The line is 4 above the small text and as wide as its box. It needs the word "Signed" below it
// to become a line to sign on; over other words it narrows nothing.
test('a page with stars, or with lines to sign on, is for nothing else', () => {
  const rows = (drawn: (y: number) => string, said = 'the keeper') =>
    [120, 240, 360].flatMap(y => [
      words('Owls of the year', [140, y, 300, 80]),
      words(said, [500, y + 70, 200, 20], 12),
      drawn(y),
    ])
  const star = (y: number) => shape(`${xfrm([60, y, 40, 40])}<a:prstGeom prst="star5"/>${fill('AA8800')}`)
  const line = (y: number) => block([500, y + 66, 200, 0])
  const plain = [words('More owls', [40, 120, 800, 300])]
  const told = (...shapes: string[]) => describeDesigns(formsOn([plain, shapes, plain, plain, plain])).join('\n')
  expect(told(...rows(star))).toMatch(/each part has a star: only for awards/)
  expect(told(...rows(line, 'Signed by the keeper'))).toMatch(/a line to sign on: only for/)
  expect(told(...rows(line, 'Signed by the keeper'))).not.toMatch(/before any other/)
  expect(told(...rows(line))).not.toMatch(/only for/)
})

test('a little drawing that shows how far the old talk had come goes, and one in the same colours on all slides stays', () => {
  const figures = [0, 1, 2].flatMap(i => [
    words(`${i + 3}00`, [40 + 300 * i, 120, 280, 60]),
    words(`owls in valley ${i + 1}`, [40 + 300 * i, 200, 280, 80]),
  ])
  // Four bars in a group, of which `lit` picks the one in another colour. The group's inner space
  // equals its outer frame, 880 × 12700 = 11176000 and 20 × 12700 = 254000, so the bars keep the
  // places given here.
  const floors = (lit: number) => {
    const rows = [0, 1, 2, 3].map(i => block([880, 20 + 10 * i, 40, 10], i === lit ? 'CC8800' : 'EEEEEE'))
    const space = '<a:chOff x="11176000" y="254000"/><a:chExt cx="508000" cy="508000"/>'
    const frame = `<p:nvGrpSpPr/><p:grpSpPr>${xfrm([880, 20, 40, 40], '', space)}</p:grpSpPr>`
    return `<p:grpSp>${frame}${rows.join('')}</p:grpSp>`
  }
  // The first number is for the form itself, the others for the plain slides before it. The bars
  // have orders 7 to 10, after the title and six texts; the group takes no order of its own.
  const goneWith = (lit: number[]) => {
    const [first = 0, ...others] = lit
    const list = others.map(one => [words('More owls', [40, 120, 700, 300]), floors(one)])
    return formsOn([...list, [...figures, floors(first)], [], []])[0]?.gone
  }
  expect([goneWith([0, 1, 2, 3]), goneWith([0, 0, 0, 0])]).toEqual([[7, 8, 9, 10], undefined])
})

test('who asks for a layout onto which people put their icons gets such a slide, with new ones', () => {
  const placesSaying = (head: string, text: string) =>
    [0, 1, 2].flatMap(i => [
      placeholder('body', [40 + 300 * i, 200, 280, 40], head),
      placeholder('body', [40 + 300 * i, 260, 280, 160], text),
    ])
  // The layout `cards` has the six text places on which the slides write, `other` has just a
  // title. Four plain slides on `other` come first, so the first slide on `cards` is `s5`.
  const layouts = [['cards', ...placesSaying('', '')], ['other']].map(([name = '', ...places]) => {
    return { part: name, rels: {}, xml: sheet('sldLayout', [placeholder('title'), ...places]) }
  })
  const all = ['sun', 'moon', 'heart'].map((name, i) =>
    shape(`${xfrm([40 + 300 * i, 140, 30, 30])}<a:prstGeom prst="${name}"/>${fill('AA0000')}`),
  )
  const asked = (...drawn: string[][]) => {
    const list = [title, words('More owls', [40, 120, 800, 300])]
    const onCards = drawn.map(icons => [title, ...icons, ...placesSaying('Owls', 'They hunt by night')])
    const slides = [...Array<string[]>(4).fill(list), ...onCards].map((shapes, i) => {
      return { part: `s${i + 1}`, layout: i < 4 ? 'other' : 'cards', rels: {}, xml: sheet('sld', shapes) }
    })
    const sheetsOf = [{ theme: '', master: part('master', 'sldMaster'), layouts }]
    const own = new OwnSlides(sheetsOf, slides, { cx: 12192000, cy: 6858000 })
    const places = Array.from({ length: 7 }, (_, order) => ({ kind: 'text' as const, order, letters: 40 }))
    // The design passed in stands for the bare layout. When a slide with icons replaces it, the
    // name "Cards" must stay, since that is what is asked for; `slide` shows whether it was
    // replaced.
    const [design] = withOwnIcons([{ name: 'Cards', part: 'cards', places }], readOwnForms(own), own)
    return [design?.name, design?.slide, design?.oldIcons?.length]
  }
  expect(asked(all)).toEqual(['Cards', 's5', 3])
  // They also do without.
  expect(asked(all, [])).toEqual(['Cards', undefined, undefined])
})
