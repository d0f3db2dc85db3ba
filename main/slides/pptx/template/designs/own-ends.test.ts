/*
 * Builds short presentations as XML strings and checks which first and last slides `readOwnEnds`
 * turns into designs of their own. Each test wraps its sheets and slides in `OwnSlides` and looks
 * at the `end`, the `places` or the `gone` that come back. Some hand the result on to
 * `withOwnEnds`, which pairs it with layouts, and to `describeDesigns`, which puts it into words.
 * Positions are in points on a page of 960 by 540, as 12192000 / 12700 = 960. The shared `sheets`
 * are copied with changes where a test needs others, so that no test alters them for the next.
 */
import { expect, test } from 'vitest'
import {
  type At,
  background,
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
import { readOwnEnds, withOwnEnds } from './own-ends'
import { readOwnForms } from './own-forms'
import { OwnSlides } from './own-slides'

/**
 * The size is in hundredths of a point, so titles are 40 pt here. A slide that sets `sz="4000"`
 * itself looks just like its layout, while `sz="6000"` departs from it.
 */
const styles = `<p:txStyles><p:titleStyle><a:lvl1pPr algn="ctr"><a:defRPr sz="4000"/></a:lvl1pPr></p:titleStyle></p:txStyles>`
/**
 * The master's title and body have boxes, those of the layout below are given none and take them
 * from here. Moving one of these shifts every slide that relies on them.
 */
const places = [placeholder('title', [40, 200, 880, 100]), placeholder('body', [40, 320, 880, 100])]
/**
 * Slides find their layout by the name of its `part`, so what a slide has in `layout` must match
 * the one here.
 */
const sheets = [
  {
    theme: '',
    master: { part: 'master', rels: {}, xml: sheet('sldMaster', places, { after: styles }) },
    layouts: [{ part: 'layout', rels: {}, xml: sheet('sldLayout', [placeholder('title'), placeholder('body')]) }],
  },
]

/**
 * The title comes first, so what is in `more` counts from 1, which the numbers expected in `gone`
 * rely on. `look` goes before the first `<a:t>`, where run properties have to stand, and changes
 * that one run.
 */
const page = (title: string, look = '', more: string[] = [], bg = '') =>
  sheet('sld', [placeholder('title', undefined, title).replace('<a:t>', `${look}<a:t>`), ...more], { bg })

/** Five boxes in a row. */
const drawing = (size: number) =>
  [0, 1, 2, 3, 4].map(i => shape(`${xfrm([40 + i * size, 40, size, size])}<a:prstGeom prst="rect"/>${fill('C00060')}`))

/**
 * The three plain pages between are what the ends are compared with. They hold nothing but a
 * title.
 */
function endsOf(first: string, last: string) {
  const slides = [first, page('One'), page('Two'), page('Three'), last].map((xml, i) => {
    // One id, `photo`, leads to another file on each slide, from `photo0.png` to `photo4.png`. A
    // picture on both ends is thus not taken for one that repeats.
    return { part: `s${i + 1}`, layout: 'layout', rels: { photo: `photo${i}.png` }, xml }
  })
  // The second argument names the slides that may be ends. Tests that are about the cover alone
  // pass just `s1`.
  return readOwnEnds(new OwnSlides(sheets, slides, { cx: 12192000, cy: 6858000 }), ['s1', 's5'])
}

test('a cover and a last page that people set on the slides themselves are designs, and those that are as their layout has them are not', () => {
  // It differs from the master's title in size, weight and colour, which is enough for a design
  // without any picture.
  const large = `<a:rPr sz="6000" b="1">${fill('C00060')}</a:rPr>`
  // 68 characters with the last space. Four times that, 272, is what keeps the last page of the
  // final row from being a design, although its title is as large as the first cover's.
  const said = 'What the old talk said of owls, at such length that no cover would. '
  // Each row holds the first slide, the last slide and the ends that should be found. In the
  // fourth, five squares of 150 reach over 750 of the 960 points and make a cover, while five of
  // 15 reach over 75 and make no last page. `as const` keeps the rows tuples, so that
  // `table[0][0]` is known to be a string.
  const table = [
    [
      page('Owls', large),
      page('Questions', '', [words('Ann', [40, 400, 300, 40])], background('111111')),
      'cover last',
    ],
    [page('Owls', '', [picture('photo', [500, 0, 460, 540])]), page('Thanks'), 'cover'],
    [
      page('Owls'),
      page('Thanks', '', [shape(xfrm([500, 40, 400, 400]) + fill('C00060')), picture('photo', [620, 60, 160, 360])]),
      'last',
    ],
    [page('Owls', '', drawing(150)), page('Thanks', '', drawing(15)), 'cover'],
    [
      page('Owls'),
      page('Join', '', [words('Come by May', [40, 400, 300, 40]), words('ann@owls.example', [400, 400, 300, 40])]),
      'last',
    ],
    [page('Owls', '<a:rPr sz="4000"/>'), page('Owls', large, [words(said.repeat(4), [40, 320, 800, 100])]), ''],
  ] as const
  expect(
    table.map(([first, last]) =>
      endsOf(first, last)
        .map(({ end }) => end)
        .join(' '),
    ),
  ).toEqual(table.map(([, , ends]) => ends))
  // The first row gives both ends, the cover before the last page, so the two can be taken apart
  // by their order.
  const [cover, last] = endsOf(table[0][0], table[0][1])
  // Its box is the master's, its size the slide's.
  expect(cover?.places).toEqual([{ kind: 'title', order: 0, prompt: 'Owls', letters: 23 }])
  expect(describeDesigns([cover ?? [], last ?? []].flat()).join('\n')).toContain(
    'Take for the cover "slide 1" and for the last page "slide 5", and no other design there',
  )
  // Who asks for the layout that was made for covers gets theirs, too.
  const forCover = { part: 'first', rels: {}, xml: '<p:sldLayout type="title">' }
  // Neither layout has places, so nothing in these can tell which is meant for covers.
  const layouts = ['first', 'layout'].map(part => ({ name: part, part, places: [] }))
  // `type="title"` in the XML of `first` is what marks it as the layout for covers. It therefore
  // gets `s1`, while `layout` stays without a slide.
  const all = withOwnEnds([cover ?? []].flat(), layouts, [{ theme: '', master: forCover, layouts: [forCover] }])
  expect(all.map(({ name, slide }) => [name, slide])).toEqual([
    ['slide 1', 's1'],
    ['first', 's1'],
    ['layout', undefined],
  ])
  // The layout can still be asked for by name, but is not offered beside the slide that now
  // answers for it.
  expect(describeDesigns(all).join('\n')).not.toContain('"first"')
  // And for the last page, from its layout that says goodbye.
  const places = (prompt: string) => [{ kind: 'title' as const, order: 0, letters: 30, prompt }]
  // Both have the same `part` and differ in name and prompt alone. With no sheets passed below,
  // the words of goodbye must decide.
  const closings = ['See you soon', 'Title'].map(name => ({ name, part: 'layout', places: places(name) }))
  const closed = withOwnEnds([last ?? []].flat(), closings, [])
  expect(closed.map(({ name, slide }) => [name, slide])).toEqual([
    ['slide 5', 's5'],
    ['See you soon', 's5'],
    ['Title', undefined],
  ])
})

test("the addresses of a company's offices stay on its last page, also for who asks for its layout, and those of people don't", () => {
  const lastWith = (...heads: string[]) => {
    // The separator closes a paragraph and opens the next, so each field is one box of three
    // lines, such as "Owlham", "Barn Road 12" and "3080 Owlham".
    const fields = heads.map((head, i) =>
      words([head, 'Barn Road 12', `308${i} Owlham`].join('</a:t></a:r></a:p><a:p><a:r><a:t>'), [
        40 + 300 * i,
        400,
        280,
        80,
      ]),
    )
    return endsOf(page('Owls'), page('Visit us', '', [placeholder('body', undefined, 'Ann Lee'), ...fields]))
  }
  const [last] = lastWith('Owlham', 'New Owlham', 'Barn')
  // The two places are the title and the body. The three offices are in `says` instead, as words
  // that stay on the page and are not to be filled.
  expect([last?.end, last?.places.length, last?.says?.length]).toEqual(['last', 2, 3])
  const layout = { name: 'Contact', part: 'layout', places: last?.places ?? [] }
  // The layout has the same places as the slide, and whoever asks for "Contact" gets `s5` as well,
  // with the offices on it.
  expect(withOwnEnds([last ?? []].flat(), [layout], []).map(({ slide }) => slide)).toEqual(['s5', 's5'])
  // With people's names over the same kind of address, there is no design at all, rather than one
  // with the addresses taken out.
  expect(lastWith('Ann Lee', 'Bo Reed')).toEqual([])
})

test('over a bare layout, a cover may say much in few words, and the name that is typed into its logo stays', () => {
  const group = (at: At, ...shapes: string[]) =>
    `<p:grpSp><p:nvGrpSpPr/><p:grpSpPr>${xfrm(at)}</p:grpSpPr>${shapes.join('')}</p:grpSp>`
  // Gives the corners 10,10 and 90,50 and 50,90, a freeform in a path of 100 by 100.
  const points = [10, 90, 50].map((x, i) => `<a:lnTo><a:pt x="${x}" y="${10 + 40 * i}"/></a:lnTo>`).join('')
  const outline = `<a:custGeom><a:pathLst><a:path w="100" h="100">${points}</a:path></a:pathLst></a:custGeom>`
  // The drawing and both words fill the group from 40 to 240 across. Its words are typed text like
  // any other, so being part of the logo is what must keep them from becoming places.
  const logo = group(
    [40, 40, 200, 40],
    shape(xfrm([40, 40, 40, 40]) + outline + fill('C00060')),
    words('Owl Valley', [90, 40, 150, 20]),
    words('TRUST', [90, 60, 150, 20]),
  )
  const lines = ['2026', 'Speaker', 'Ann Lee', 'Date', '4 May', 'Place', 'The old barn']
  // Lines of 25 at steps of 30 do not touch, so the seven remain separate places.
  const said = lines.map((line, i) => words(line, [40, 240 + 30 * i, 300, 25]))
  const coverOn = (drawn: string[]) => {
    const shapes = [picture('photo', [500, 0, 460, 540]), block([30, 30, 220, 60]), logo, ...said]
    const all = [page('Owls', '', shapes), ...Array(4).fill(page('One'))]
    const slides = all.map((xml, i) => ({
      part: `s${i + 1}`,
      layout: i === 0 ? 'first' : 'layout',
      rels: { photo: 'photo.png' },
      xml,
    }))
    const layoutWith = (part: string, shapes: string[]) => ({
      part,
      rels: {},
      xml: sheet('sldLayout', [placeholder('title'), ...shapes]),
    })
    // The logo is on the layout of the inner slides, while the cover's own layout has just what
    // the caller draws there.
    const own = sheets.map(one => ({ ...one, layouts: [layoutWith('first', drawn), layoutWith('layout', [logo])] }))
    return readOwnEnds(new OwnSlides(own, slides, { cx: 12192000, cy: 6858000 }), ['s1'])
  }
  const [cover] = coverOn([])
  // The title and the seven lines are places. "Owl Valley" and "TRUST" are not among them, and the
  // next check shows that nothing is taken away either.
  expect([cover?.end, ...(cover?.places.map(({ prompt }) => prompt) ?? [])]).toEqual(['cover', 'Owls', ...lines])
  expect(cover?.gone ?? []).toEqual([])
  // The same slide is no design once its layout has a band of 960 by 200, as the layout is then no
  // longer bare.
  expect(coverOn([block([0, 0, 960, 200])])).toEqual([])
})

test('a last page that says whom to ask is a design, with the parts that are drawn there for each', () => {
  // The line has no height and lies 12 points over its text, so the two must be recognised as one
  // part that repeats.
  const person = (name: string, x: number) => [
    shape(`${xfrm([x, 120, 280, 0])}<a:prstGeom prst="line"/>`),
    words(`${name}\nLooks after the owls of the valley\n${name.toLowerCase()}@owls.example`, [x, 132, 280, 120]),
  ]
  const people = ['Ann', 'Ben', 'Eve'].flatMap((name, i) => person(name, 40 + 300 * i))
  const dates = words('Next walks\n4 May: the old barn\n11 May: the wood behind the mill', [40, 320, 880, 100])
  // 49 characters eight times over are 392, a body of real content. It ends at 540 across, which
  // leaves room for the one person at 600.
  const list = placeholder('body', [40, 120, 500, 300], 'Owls need old trees, and farmers who leave them. '.repeat(8))
  const stamp = words('FOR MEMBERS', [40, 480, 120, 20], 8)
  const stamped = sheets.map(one => ({
    ...one,
    master: { ...one.master, xml: sheet('sldMaster', [...places, stamp], { after: styles }) },
  }))
  // The forms are read from the same `OwnSlides` and passed on. The tests that count `parts` do
  // this too.
  const lastOf = (...more: string[]) => {
    const all = [...['Owls', 'One', 'Two', 'Three'].map(said => page(said)), page('Ask us', '', more)]
    const slides = all.map((xml, i) => ({ part: `s${i + 1}`, layout: 'layout', rels: {}, xml }))
    const own = new OwnSlides(stamped, slides, { cx: 12192000, cy: 6858000 })
    return readOwnEnds(own, ['s1', 's5'], readOwnForms(own))
  }
  expect(describeDesigns(lastOf(...people, dates)).join('\n')).toMatch(
    /for the last page "slide 5"(?:.*\n)+.*3 × \(text "Ann/,
  )
  // One person is enough and need not repeat, as long as the page has no long body.
  expect(lastOf(...person('Ann', 600), dates).map(({ end }) => end)).toEqual(['last'])
  // What the master writes on all other pages stays.
  const onLast = lastOf(...people, stamp, words('FOR ALL', [300, 480, 120, 20], 8))[0]?.places.map(
    ({ prompt }) => prompt,
  )
  // Both stamps have the same size and height on the page. What tells them apart is that the
  // master has "FOR MEMBERS" as well, so that one is no place to fill.
  expect([onLast?.includes('FOR ALL'), onLast?.includes('FOR MEMBERS')]).toEqual([true, false])
  // There the address only ends a page of content.
  expect(lastOf(list, ...person('Ann', 600))).toEqual([])
})

test('a layout on which only the last slide stands is the last page, whatever it is called, if that says thanks', () => {
  const lastOf = (title: string, layout: string) => {
    const all = ['Owls', 'One', 'Two', 'Three', title].map(said => page(said))
    // `other` is no layout in `sheets`, so the result cannot come from anything drawn or named
    // there.
    const slides = all.map((xml, i) => ({ part: `s${i + 1}`, layout: i === 4 ? layout : 'layout', rels: {}, xml }))
    return readOwnEnds(new OwnSlides(sheets, slides, { cx: 12192000, cy: 6858000 }), ['s1', 's5'])
  }
  expect(lastOf('Thank you', 'other')).toMatchObject([{ name: 'slide 5', end: 'last', isUntold: true }])
  // The model knows it by the name of its layout.
  const title = { kind: 'title' as const, order: 0, letters: 30, prompt: 'Thank you' }
  const told = describeDesigns(
    withOwnEnds(lastOf('Thank you', 'other'), [{ name: 'Fin', part: 'other', places: [title] }], []),
  )
  expect(told.join()).toContain('for the last page "Fin"')
  // Neither sign is enough alone: thanks on the layout that all share give nothing, nor does a
  // layout of its own under the title "Barns".
  expect([lastOf('Thank you', 'layout'), lastOf('Barns', 'other')]).toEqual([[], []])
})

test('what people add to a layout that has only a title, or to their thanks, and no other slide has, is how they end a talk', () => {
  // Three rows of a date and a word, 60 points apart, which should be read as three parts and not
  // as six texts.
  const steps = ['Book', 'Walk', 'Rest'].flatMap((said, i) => [
    words(`${i + 1} May`, [40, 240 + 60 * i, 80, 40], 12),
    words(said, [140, 240 + 60 * i, 300, 40], 18),
  ])
  const endOn = (layout: string[], title = 'If you say yes') => {
    const design = { theme: '', master: sheets[0]?.master ?? { part: '', rels: {}, xml: '' } }
    // `l0`, with a title and a body, is for the first four slides. `l1` is for the last one and
    // has what the caller passes.
    const layouts = [placeholder('body'), ''].map((more, i) => {
      return { part: `l${i}`, rels: {}, xml: sheet('sldLayout', i ? layout : [placeholder('title'), more]) }
    })
    const all = ['Owls', 'One', 'Two', 'Three'].map(said => page(said)).concat(page(title, '', steps))
    const slides = all.map((xml, i) => ({ part: `s${i + 1}`, layout: i === 4 ? 'l1' : 'l0', rels: {}, xml }))
    const own = new OwnSlides([{ ...design, layouts }], slides, { cx: 12192000, cy: 6858000 })
    return readOwnEnds(own, ['s1', 's5'], readOwnForms(own)).map(({ end, parts }) => [end, parts?.length])
  }
  expect(endOn([placeholder('title')])).toEqual([['last', 3]])
  // A slide number on the layout is already more than a title, and the same steps no longer make
  // an end.
  expect(endOn([placeholder('title'), placeholder('sldNum')])).toEqual([])
  // With a body on the layout, it is the thanks in the title that let the steps count.
  expect(endOn([placeholder('title'), placeholder('body')], 'Thank you')).toEqual([['last', 3]])
})

test("the cover's own logo stays where its description is that of the logo on all slides, and a customer's doesn't", () => {
  const logo = (told: string, h = 60) =>
    picture('logo', [40, 150, 200, h]).replace('name=""', `name="Bild" descr="${told}"`)
  const [design] = sheets
  // `told` describes the logo on the cover, `usual` the one on the master, and `inner` is what the
  // second slide has besides its title.
  const kindsWith = (told: string, h?: number, usual = 'Owl Ltd', inner: string[] = []) => {
    const shapes = [...places, logo(usual)]
    const master = { part: 'master', rels: {}, xml: sheet('sldMaster', shapes, { after: styles }) }
    const slides = [
      page('Owls', '<a:rPr sz="6000"/>', [logo(told, h)]),
      page('One', '', inner),
      ...['Two', 'Three', 'Four', 'Five', 'Six', 'Seven', 'Eight'].map(said => page(said)),
    ]
    // The slides' logo leads to `cover.png`, while the master has no file for its own. The two can
    // be matched by their description and shape, not by their file.
    const parts = slides.map((xml, i) => ({ part: `s${i + 1}`, layout: 'layout', rels: { logo: 'cover.png' }, xml }))
    const [cover] = readOwnEnds(
      new OwnSlides([{ layouts: [], ...design, theme: '', master }], parts, { cx: 12192000, cy: 6858000 }),
      ['s1'],
    )
    // A logo that stays shows up in neither list. One to be replaced adds "picture", and one taken
    // away adds "gone".
    return [...(cover?.places.map(({ kind }) => kind) ?? []), ...(cover?.gone ?? []).map(() => 'gone')]
  }
  expect(kindsWith('Owl Ltd')).toEqual(['title'])
  // Without capitals, as some houses write their name and all do in Hindi.
  for (const name of ['owls', 'उल्लू संघ']) expect(kindsWith(name, 60, name)).toEqual(['title'])
  // It may be described on another slide only.
  expect(kindsWith('', 60, 'Owl Ltd', [logo('Owl Ltd')])).toEqual(['title'])
  // Another's, a portrait, and what a program calls any picture.
  for (const other of [kindsWith('Mouse Inc'), kindsWith('Owl Ltd', 200), kindsWith('Image', 60, 'Image')])
    expect(other).toEqual(['title', 'picture'])
})

test("the only logo on a cover stays where no layout has one, and a customer's doesn't", () => {
  const kindsWith = (told: string, ...more: string[]) => {
    const logo = picture('photo', [640, 60, 200, 60]).replace('name=""', `name="" descr="${told}"`)
    const cover = page('Owls', `<a:rPr sz="6000" b="1">${fill('C00060')}</a:rPr>`, [logo, ...more])
    return endsOf(cover, page('Thanks'))[0]?.places.map(({ kind }) => kind)
  }
  // A single wide picture without any description is kept like one that is called a logo.
  expect([kindsWith('Owl Ltd logo'), kindsWith('')]).toEqual([['title'], ['title']])
  const others = [kindsWith('Logo of our client'), kindsWith('A barn')]
  expect(others).toEqual(Array(2).fill(['title', 'picture']))
  // With a second picture beside it, the same logo no longer settles the matter, and a place for a
  // picture appears.
  expect(kindsWith('Owl Ltd logo', picture('photo', [640, 300, 100, 100]))).toContain('picture')
})

test('a cover may show another picture than that of one thing, and keeps what is none', () => {
  const pictureWith = (told: string, file: string) => {
    const along = picture('side', [480, 0, 480, 540]).replace('name=""', `name="" descr="${told}"`)
    const slides = [
      page('Owls', '<a:rPr sz="6000"/>', [along]),
      ...['One', 'Two', 'Three', 'Four'].map(said => page(said)),
    ]
    const parts = slides.map((xml, i) => ({ part: `s${i + 1}`, layout: 'layout', rels: { side: file }, xml }))
    const [cover] = readOwnEnds(new OwnSlides(sheets, parts, { cx: 12192000, cy: 6858000 }), ['s1'])
    // Gives the file and its description for places that show a picture of the house, and an empty
    // list where the picture is no place to fill.
    return cover?.places.flatMap(({ housePicture, prompt }) => (housePicture ? [housePicture, prompt] : []))
  }
  expect(pictureWith('The mill at Elm', 'mill.png')).toEqual(['mill.png', 'The mill at Elm'])
  expect(pictureWith('', 'photo.jpg')).toEqual(['photo.jpg', undefined])
  // Without a description, `photo.jpg` above is offered for replacing and `leaves.png` is not.
  // Calling the latter a pattern does not change that.
  expect([pictureWith('', 'leaves.png'), pictureWith('Leaf pattern', 'leaves.png')]).toEqual([[], []])
})

test("a logo on every slide is a customer's where the master shows the house's own, and is gone from the cover", () => {
  const logo = (x: number) => picture('logo', [x, 12, 80, 30])
  const slides = ['Owls', 'One', 'Two', 'Three', 'Four'].map((said, i) => ({
    part: `s${i + 1}`,
    layout: 'layout',
    rels: { logo: 'logo.png' },
    xml: page(said, i ? '' : '<a:rPr sz="6000"/>', [logo(700)]),
  }))
  const goneWith = (...more: string[]) => {
    const master = { part: 'master', rels: {}, xml: sheet('sldMaster', [...places, ...more], { after: styles }) }
    const all = sheets.map(one => ({ ...one, master }))
    return readOwnEnds(new OwnSlides(all, slides, { cx: 12192000, cy: 6858000 }), ['s1'])[0]?.gone
  }
  // Alone, the logo at 700 is taken for the house's. Once the master has one at 840, the slide's
  // is the customer's, and `[1]` is its order after the title.
  expect([goneWith(), goneWith(logo(840))]).toEqual([undefined, [1]])
})

test("a row of the company's products stays on its cover, and one of people who spoke doesn't", () => {
  const goneWith = (...told: string[]) => {
    const row = told.map((one, i) =>
      picture(`p${i}`, [500 + 110 * i, 120, 100, 220]).replace('name=""', `name="" descr="${one}"`),
    )
    const inner = ['One', 'Two', 'Three', 'Four', 'Five', 'Six', 'Seven', 'Eight'].map(said => page(said))
    // The row is on a second slide too, in every case, so repetition cannot be what separates
    // products from people.
    const slides = [page('Drinks', '<a:rPr sz="6000"/>', row), page('All three', '', row), ...inner]
    const rels = { p0: '0.png', p1: '1.png', p2: '2.png' }
    const parts = slides.map((xml, i) => ({ part: `s${i + 1}`, layout: 'layout', rels, xml }))
    const [cover] = readOwnEnds(new OwnSlides(sheets, parts, { cx: 12192000, cy: 6858000 }), ['s1'])
    return [cover?.gone, cover?.places.length]
  }
  expect(goneWith('Can', 'Can', 'Can')).toEqual([undefined, 1])
  // Three equal names are not enough, as "Image" and "Client" show. The pictures go without
  // leaving places, so the title is the one place left.
  for (const others of [['Ann', 'Ben', 'Eve'], Array(3).fill('Image'), Array(3).fill('Client')])
    expect(goneWith(...others)).toEqual([[1, 2, 3], 1])
})

test('logos that stand together on a last page make it a design and stay there, and pictures of what is said under them do not', () => {
  const parts = ['barn', 'mill', 'wood', 'lake']
  const placesBeside = (saysMore: boolean) => {
    // Captions begin 5 points under the logos, which end at 430. They turn the row into pictures
    // of what is said there.
    const logos = parts.flatMap((id, i) => [
      picture(id, [40 + 220 * i, 360, 180, 70]),
      ...(saysMore ? [words(`The ${id} in May`, [40 + 220 * i, 435, 180, 20])] : []),
    ])
    const lines = [words('Since 2019', [40, 335, 840, 20]), words('Grant 17 of the valley', [40, 440, 840, 20])]
    const last = page('Supported by', '', [...logos, ...lines])
    const all = [...['Owls', 'One', 'Two', 'Three'].map(said => page(said)), last]
    const rels = Object.fromEntries(parts.map(id => [id, `${id}.png`]))
    const slides = all.map((xml, i) => ({ part: `s${i + 1}`, layout: 'layout', rels, xml }))
    const [design] = readOwnEnds(new OwnSlides(sheets, slides, { cx: 12192000, cy: 6858000 }), ['s1', 's5'])
    return design?.places.map(({ kind }) => kind)
  }
  // The logos are in none of the places, and just the title and the two lines around them can be
  // filled.
  expect(placesBeside(false)).toEqual(['title', 'text', 'text'])
  expect(placesBeside(true)).toBeUndefined()
})

test('the words on a drawing that another slide shows as well stay on the last page, and those of chapters go', () => {
  const drawn = (at: At) => {
    const [x, y, w, h] = at
    const labels = ['Barn 4', 'Mice', '3 km', 'Free', 'Book now', 'Owl', 'Tonight']
    const shapes = labels.flatMap((label, i) => {
      const place: At = [x + (i * w) / 7, y, w / 7, h]
      return [block(place), words(label, place, 9)]
    })
    // The inner offset and extent equal the outer ones, at 12700 EMU to the point, so the shapes
    // in the group keep the coordinates they are given.
    const inner = xfrm(
      at,
      '',
      `<a:chOff x="${12700 * x}" y="${12700 * y}"/><a:chExt cx="${12700 * w}" cy="${12700 * h}"/>`,
    )
    return `<p:grpSp><p:nvGrpSpPr/><p:grpSpPr>${inner}</p:grpSpPr>${shapes.join('')}</p:grpSp>`
  }
  const placesWith = (at: At) => {
    const inner = ['One', 'Two', 'Three'].map(said => page(said))
    const slides = [
      page('Owls'),
      page('How', '', [drawn(at)]),
      ...inner,
      page('Bye', '<a:rPr sz="6000"/>', [drawn(at)]),
    ]
    const parts = slides.map((xml, i) => ({ part: `s${i + 1}`, layout: 'layout', rels: {}, xml }))
    const [end] = readOwnEnds(new OwnSlides(sheets, parts, { cx: 12192000, cy: 6858000 }), ['s1', 's6'])
    return end && [end.end, end.places.length, end.gone]
  }
  // At 300 by 400 the drawing stays with its seven labels, and the title is the one place. As a
  // strip of 960 by 30 along the top it is a row of chapters, and the page is no design despite
  // its large title.
  expect([placesWith([560, 60, 300, 400]), placesWith([0, 0, 960, 30])]).toEqual([['last', 1, undefined], undefined])
})
