/*
 * Builds small decks out of shape XML, has framesOf read them against a design, and checks which
 * frames come back for new slides and what look they take along. A deck goes in as a list of
 * slides, usually with the cover first. Out come frames such as cover, content, section and end,
 * where `under` holds drawn elements and `copy` the XML taken from an old slide. Colours such as
 * AA0001 and picture names such as photo are marks by which a test tells what was kept. Tests
 * spread the shared shapes into slides of their own and leave the shared objects as they are.
 */
import { describe, expect, test } from 'vitest'
import {
  type At,
  background,
  block,
  fill,
  picture,
  placeholder,
  shape,
  textBody,
  words,
  xfrm,
} from '../../../../shared/office/template.fixture'
import { design, framesOf, near, plain } from '../template.fixture'

describe('example slides', () => {
  // The band goes from edge to edge at the top, while the square touches no edge and carries no
  // words. The square's colour is used for other things too, such as the strip at the foot of the
  // last page.
  const [band, middle] = [block([0, 0, 960, 120], 'AA0001'), block([400, 250, 100, 100], 'AA0002')]
  const heading = (text: string) => words(text, [50, 40, 800, 50], 28)
  // The warp gets in by replacing text: the body properties have to close themselves right before
  // the first paragraph, or replace changes nothing and the words stay straight without an error.
  const bent = (text: string) =>
    shape(
      `${xfrm([300, 2, 300, 30])}<a:prstGeom prst="rect"/>${fill('AA0002')}`,
      textBody(text).replace('/><a:p>', '><a:prstTxWarp prst="textArchUp"/></a:bodyPr><a:p>'),
    )
  const body = words('Some points', [50, 100, 800, 380])
  const cover = {
    bg: background('101010'),
    shapes: [words('Who', [50, 320, 400, 30]), words('Name', [50, 200, 800, 80], 44)],
  }
  const divider = (...more: string[]) => ({
    shapes: [picture('photo', [0, 0, 960, 540]), words('02', [50, 200, 100, 80], 60), ...more],
  })
  const thanks = { shapes: [block([0, 460, 960, 80], 'AA0002'), words('Thank you', [50, 200, 800, 80], 44)] }
  const page = { shapes: [band, middle, heading('Plain'), body] }

  test('cover, content page, divider and last page are told apart, and their decorations are copied', async () => {
    const agenda = { shapes: [block([0, 0, 960, 10]), heading('目录')] }
    const busy = { shapes: [band, block([0, 500, 960, 40]), heading('Busy')] }
    const frames = await framesOf(design('m', plain), [
      cover,
      agenda,
      busy,
      page,
      divider(words('Method', [200, 200, 600, 60], 36)),
      thanks,
    ])
    // In toMatchObject an array must have the same length, so a list with one fill also says that
    // nothing else was kept. The words on the plain page begin at 100, above the band's lower edge
    // at 120: the body moves down to 134 and still ends at 480, which leaves 346.
    expect(frames).toMatchObject({
      cover: {
        colors: { background: '#101010' },
        title: { size: 44 },
        sub: near({ y: 320 }),
        copy: { slide: 'slide1', bg: expect.stringContaining('101010') },
      },
      content: {
        title: { size: 28 },
        body: near({ y: 134, h: 346 }),
        under: [{ fill: '#AA0001' }],
        copy: { slide: 'slide3' },
      },
      section: { title: { size: 36 }, mark: { size: 60 }, copy: { xml: expect.stringContaining('r:embed="photo"') } },
      end: { copy: { slide: 'slide6', xml: expect.stringContaining('AA0002') } },
    })
    expect(JSON.stringify(frames.content.copy)).not.toMatch(/AA0002|Plain/)
  })

  test('one slide on a colour of its own is no usual page', async () => {
    const usual = ['One', 'Two', 'Three', 'Four'].map(text => ({ shapes: [heading(text), body] }))
    const pale = { bg: background('FFE0D0'), shapes: [heading('Five'), body] }
    const { content } = await framesOf(design('m', plain), [cover, ...usual, pale, thanks])
    expect(content.colors?.background).toBe('#FFFFFF')
  })

  test('a cover that hides what its master draws for the other pages does so in the new deck', async () => {
    const own = { ...cover, shapes: [middle, ...cover.shapes], attributes: 'showMasterSp="0"' }
    const frames = await framesOf(design('m', plain, [band]), [own, page, page])
    expect(frames.cover).toMatchObject({ under: [{}, { fill: '#AA0002' }], copy: { instead: [] } })
    expect(frames.content.under).toContainEqual(expect.objectContaining({ fill: '#AA0001' }))
  })

  test('titles in the middle of each page leave that of the cover at the left, where its people drew it', async () => {
    const centred = heading('Plain').replace('<a:p>', '<a:p><a:pPr algn="ctr"/>')
    const drawn = { ...cover, shapes: [middle, ...cover.shapes] }
    const atLeft = placeholder('title').replace('<a:p>', '<a:lstStyle><a:lvl1pPr algn="l"/></a:lstStyle><a:p>')
    const frames = await framesOf(design('m', { titleOnly: [atLeft] }), [
      drawn,
      ...Array.from({ length: 6 }, () => ({ shapes: [centred, body] })),
    ])
    expect(frames).toMatchObject({ cover: { title: { align: 'l' } }, content: { title: { align: 'c' } } })
  })

  test('new slides have their footer where people typed one, and the colour of most words, not that of a stressed line', async () => {
    // The pattern finds the first run properties that close themselves and opens them to hold a
    // fill. It has to run before headed, which puts a run with open properties in front: there the
    // match would reach into that run's fill.
    const inked = (shape: string, color: string) =>
      shape.replace(/<a:rPr(.*?)\/>/, (_, look) => `<a:rPr${look}>${fill(color)}</a:rPr>`)
    const headed = (shape: string) =>
      shape.replace('<a:r>', `<a:r><a:rPr>${fill('1668C7')}</a:rPr><a:t>Now</a:t></a:r><a:r>`)
    // On each slide the blue has one line of 51 characters and three times "Now", 60 in all, and
    // the dark colour three lines of 25, or 75. The dark one wins by amount of text, though blue
    // begins each of the three boxes.
    const slideOn = (title: string) => [
      band,
      heading(title),
      inked(words('Sixteen years of work for people at home and abroad', [50, 140, 800, 30]), '1668C7'),
      ...[0, 1, 2].map(i => headed(inked(words('What they said about this', [50, 200 + 80 * i, 800, 60]), '262F3A'))),
      inked(words('Profile 2025', [560, 512, 300, 16], 9), '5E6B7A'),
    ]
    const slides = ['Owls', 'Barns', 'Mice', 'Fields', 'Hedges'].map(title => ({
      shapes: slideOn(title),
      layout: 'm/titleOnly',
    }))
    const titleOnly = [placeholder('title'), placeholder('ftr', [320, 510, 320, 20])]
    const { content } = await framesOf(design('m', { titleOnly }), [{ ...cover, layout: 'm/titleOnly' }, ...slides])
    expect(content).toMatchObject({ body: { color: '#262F3A' }, foot: { color: '#5E6B7A' } })
    expect(content.foot?.x).toBeGreaterThan(540)
  })

  test('what a finished deck shows stays out of the new one', async () => {
    const shot = (...at: At) => picture('photo', at).replace('name=""', 'name="anna.png" descr="Chat with Anna"')
    // The third slide has a heading but, apart from what is passed in, no look. A screenshot alone
    // therefore gives no section. A picture over the whole page does, and the smaller one on it,
    // renamed to make it another picture, is left out.
    const shown = (...shapes: string[]) =>
      framesOf(design('m', plain), [cover, page, { shapes: [...shapes, words('Method', [200, 200, 600, 60], 36)] }])
    expect((await shown(shot(100, 280, 700, 250))).section).toBeUndefined()
    expect(
      (await shown(shot(0, 0, 960, 540), shot(100, 280, 700, 250).replace('"photo"', '"old"'))).section?.under,
    ).toEqual([expect.objectContaining({ t: 'image', w: 960 })])
    expect(JSON.stringify((await shown(shot(0, 0, 960, 540))).section)).not.toMatch(/anna/i)
    const only = {
      shapes: [band, shot(600, 280, 250, 180), heading('Our week'), words('Swimming', [50, 140, 500, 300])],
    }
    expect((await framesOf(design('m', plain), [cover, only])).content.under).toMatchObject([{ fill: '#AA0001' }])
  })

  test('a screenshot behind a few slides of a talk in a row is no ground for new ones, as one behind most is', async () => {
    // The indices count the ten pages after the cover. Two neighbours out of ten are what those
    // pages show; seven, with gaps between them, make the picture the usual ground.
    const underWith = async (...shown: number[]) => {
      const pages = Array.from({ length: 10 }, (_, i) => ({
        shapes: [
          ...(shown.includes(i) ? [picture('photo', [0, 0, 960, 540])] : []),
          placeholder('title', undefined, 'Owls'),
          placeholder('body', undefined, 'Points'),
        ],
      }))
      return JSON.stringify((await framesOf(design('m', plain), [cover, ...pages, thanks])).content.under)
    }
    expect(await underWith(4, 5)).not.toContain('photo')
    expect(await underWith(0, 1, 3, 4, 6, 7, 8)).toContain('photo')
  })

  test("a customer's logo on each slide goes where the master has the house's own, and a logo stays where it has none", async () => {
    const pages = ['What', 'Why', 'When', 'How'].map(said => ({
      shapes: [picture('photo', [780, 12, 80, 30]), placeholder('title', undefined, said)],
    }))
    // isLogo holds for the photo: its middle is at 27 of 540, within the upper fifth, and it is on
    // 4 of 5 slides where 3 are needed. Whether it stays depends on the master: once that has
    // another picture in a logo's place, isOfGuest turns the copied one away.
    const shownOn = async (...decorations: string[]) => {
      const { content } = await framesOf(design('m', plain, decorations), [cover, ...pages])
      return content.under.flatMap(one => (one.t === 'image' ? one.src : []))
    }
    expect([await shownOn(), await shownOn(picture('other', [880, 12, 60, 30]))]).toEqual([
      ['tpl:photo.png'],
      ['tpl:other.png'],
    ])
  })

  test("of the lines on each slide of a talk only the house's name stays: by its form, or as its address has it", async () => {
    // The first line is known by its form. The second stays because "gravel", longer than four
    // letters, is also in the address on the last page. The last one ends like the first and still
    // has to go.
    const feet = ['Owl Ltd', 'Loose Gravel', 'Sales kick-off', 'Hotel Adlon', 'Offer Mouse Ltd']
    const foot = feet.map((text, i) => words(text, [40 + 180 * i, 510, 170, 20], 10))
    // The deck needs its ten slides: in a short one isOfHouse accepts a line whatever it says.
    const pages = Array.from({ length: 8 }, () => ({ shapes: [heading('Owls'), body, ...foot] }))
    const end = { shapes: [...thanks.shapes, words('ann@gravel.example', [50, 300, 400, 30])] }
    const { content } = await framesOf(design('m', plain), [cover, ...pages, end])
    const said = JSON.stringify(content.under)
    expect(feet.filter(text => said.includes(text))).toEqual(['Owl Ltd', 'Loose Gravel'])
  })

  test('the lines and boxes of a single content slide are what it showed, also on the last of few', async () => {
    const chart = [block([170, 200, 600, 1]), block([480, 150, 1, 50]), block([500, 120, 420, 240], 'DDDDDD')]
    const last = { shapes: [placeholder('title', undefined, 'Who does what'), ...chart] }
    const usual = { shapes: [placeholder('title', undefined, 'Plain'), placeholder('body', undefined, 'Points')] }
    const form = {
      shapes: [words('Please tell us what you think. '.repeat(9), [40, 130, 880, 300]), ...chart.slice(0, 2)],
    }
    // In a talk of many slides, a line down a chart marks a year, and a frame holds one text.
    const year = { shapes: [words('Counted by night', [100, 440, 600, 30]), block([300, 90, 1, 320])] }
    const framed = { shapes: [block([20, 20, 920, 500]), words('What we do. '.repeat(30), [30, 30, 900, 480])] }
    // The upright line passes isUprightInMidst: at 300 it is clear of the outer tenths of the
    // page, it is 1 wide, and its height of 320 is over 0.35 of 540, or 189. With nine slides
    // after the cover the deck is judged as a talk that was given, where such a line is content.
    const talk = [year, framed, ...Array<typeof usual>(7).fill(usual)]
    const decks = await Promise.all(
      [[last], [usual, last], [form], talk].map(slides => framesOf(design('m', plain, [band]), [cover, ...slides])),
    )
    for (const { content } of decks) expect(content.under).toMatchObject([{ fill: '#AA0001' }])
  })

  // Each row names what is drawn and gives a function that draws it for a slide's title, so that
  // the current chapter can look different from slide to slide. The slides are What, Why, When and
  // How, so End is current on none of them.
  test.each<[string, (title: string) => string[]]>([
    [
      'its chapters, the current one in bold,',
      title =>
        ['What', 'Why', 'End'].map((name, i) =>
          words(name, [40 + 150 * i, 4, 140, 20], 10).replace('<a:rPr', name === title ? '<a:rPr b="1"' : '<a:rPr'),
        ),
    ],
    [
      'the marks that count its chapters',
      title =>
        ['What', 'Why', 'When', 'End'].map((name, i) =>
          block([700 + 50 * i, 130, 40, 16], name === title ? 'AA0003' : 'DDDDDD'),
        ),
    ],
    [
      'a drawing of all its chapters at one side',
      title => {
        const names = ['What', 'Why', 'End'].map((name, i) =>
          shape(
            `${xfrm([4, 100 + 90 * i, 60, 40])}<a:prstGeom prst="rect"/>${fill(name === title ? 'AA0003' : 'DDDDDD')}`,
            textBody(name, 10),
          ),
        )
        // The child offset and extent are the group's own place in EMU: 4, 100, 60 and 220 times
        // 12700. The boxes inside thus keep their size and place; the last one ends at 100 + 180 +
        // 40 = 320, as the group does.
        const frame = xfrm([4, 100, 60, 220]).replace(
          '</a:xfrm>',
          '<a:chOff x="50800" y="1270000"/><a:chExt cx="762000" cy="2794000"/></a:xfrm>',
        )
        return [`<p:grpSp><p:nvGrpSpPr/><p:grpSpPr>${frame}</p:grpSpPr>${names.join('')}</p:grpSp>`]
      },
    ],
    ["its speaker's name", () => [words('University · A. Novak', [40, 500, 400, 20], 10)]],
    ['its bent words', title => [bent(title)]],
  ])('of an old talk, %s are left out', async (_, shapesOn) => {
    // For single shapes isChapter needs three in a row, alike in height and size, that return on
    // other slides. Names pass by standing above 81, which is 0.15 of the page; the marks at 130
    // have no words and pass because their colour changes from slide to slide.
    const slides = ['What', 'Why', 'When', 'How'].map(title => ({
      shapes: [band, ...shapesOn(title), heading(title), words(`${title}?`, [50, 140, 800, 340])],
    }))
    const { content } = await framesOf(design('m', plain), [cover, ...slides])
    expect(content.under).toMatchObject([{ fill: '#AA0001' }])
  })

  test('the clip art on the cover of an old talk is no part of the look, but what carries its words is', async () => {
    // The card carries the title, so isClipArt spares it: the title's box, 50 to 550 by 200 to
    // 280, lies wholly on it. The block at the right is at no edge, too thick for a rule and
    // without words, and the deck of ten slides counts as given.
    const card = block([40, 180, 600, 200], 'AA0002')
    const shapes = [card, words('Name', [50, 200, 500, 80], 44), block([700, 250, 90, 110], 'AA0003')]
    const frames = await framesOf(design('m', plain), [{ shapes }, ...Array(9).fill(page)])
    expect(frames.cover?.under).toMatchObject([{ fill: '#AA0002' }])
  })

  test('the badge on which a logo stands on a cover comes with it', async () => {
    // The logo lies 10 inside the badge on each side. In the second deck the block of the same
    // size ends at 220, 40 above the logo, and goes as it carries nothing. The order of the types
    // also shows that the badge comes before the logo.
    const [badge, logo] = [block([700, 250, 120, 120], 'AA0003'), picture('photo', [710, 260, 100, 100])]
    const coverWith = async (...drawn: string[]) => {
      const opening = { shapes: [words('Name', [50, 200, 500, 80], 44), ...drawn] }
      return (await framesOf(design('m', plain), [opening, ...Array(9).fill(page)])).cover?.under?.map(({ t }) => t)
    }
    expect(await coverWith(badge, logo)).toEqual(['rect', 'image'])
    expect(await coverWith(logo, block([700, 100, 120, 120], 'AA0003'))).toEqual(['image'])
  })

  test('of a talk that was given, the lower half of the cover stays, and the bar beside one sentence goes', async () => {
    const half = block([0, 300, 960, 240], 'AA0008')
    const first = { shapes: [half, words('Owls at night', [63, 104, 828, 121], 40)] }
    // The bar is what isEdgeOfMessage looks for: 4 wide, 44 high, and with its ends at 420 and 464
    // just 2 away from those of the sentence, where less than 8 is asked. The sentence must not be
    // the slide's heading, or the bar would pass this check.
    const said = {
      shapes: [block([66, 420, 4, 44], 'AA0009'), heading('Why'), words('So we wait', [80, 422, 700, 40])],
    }
    const usual = Array(8).fill({ shapes: [band, heading('Plain'), body] })
    const frames = await framesOf(design('m', plain), [first, said, ...usual, thanks])
    expect(frames.cover?.under).toMatchObject([{ fill: '#AA0008' }])
    expect(JSON.stringify(frames)).not.toContain('AA0009')
  })

  test("a short rule among a cover's lines goes, and one under its title stays", async () => {
    // At 280 the rule has the middles of two lines above it, 205 and 252, and a third at 310
    // below, so isAmongLines drops it. At 234 just the title is above, and two are needed. Both
    // covers are searched together, hence one match.
    const coverWith = async (y: number) => {
      const lines = [words('Owls', [63, 180, 800, 50], 40), words('At night', [63, 240, 800, 24], 18)]
      const first = { shapes: [...lines, block([63, y, 40, 3], 'AA0010'), words('Anna Owl', [63, 300, 800, 20], 14)] }
      return (await framesOf(design('m', plain), [first, { shapes: [band, heading('Why'), body] }])).cover?.under
    }
    expect(JSON.stringify([await coverWith(280), await coverWith(234)]).match(/AA0010/g)).toHaveLength(1)
  })

  test("a picture that fills a layout's frame for pictures was content, and an empty page shows no design", async () => {
    // The picture lies in the frame of twoObj, though its own slide doesn't name that layout:
    // fillsFrame asks the layouts of all slides in the deck. The slide with the empty title brings
    // that layout in, and neither it nor the blank page may become the content frame.
    const frame = placeholder('pic', [0, 0, 320, 540])
    const beside = { shapes: [picture('photo', [0, 0, 320, 540]), words('Anna', [400, 200, 500, 80], 40)] }
    const layouts = { obj: plain.obj, twoObj: [...plain.obj, frame], blank: [] }
    const frames = await framesOf(design('m', layouts, [band]), [
      cover,
      page,
      { shapes: [placeholder('title')], layout: 'm/twoObj' },
      beside,
      { shapes: [], layout: 'm/blank' },
    ])
    expect([frames.section, frames.content.part]).toEqual([undefined, 'm/obj'])
  })

  test("what fills a cover's place for a picture is as much its look as one that lies there by itself", async () => {
    const place = placeholder('pic', [640, 0, 320, 540])
    const mark = '<p:nvPr><p:ph type="pic"/></p:nvPr></p:nvPicPr>'
    // The picture is marked as filling a picture place and loses its own position, so the 640 in
    // the result has to come from the layout's frame.
    const shown = picture('photo', [0, 0, 0, 0])
      .replace('</p:nvPicPr>', mark)
      .replace(/<a:xfrm.*<\/a:xfrm>/, '')
    const opening = { shapes: [placeholder('ctrTitle', [40, 200, 560, 80], 'Owls'), shown], layout: 'm/title' }
    const layouts = { ...plain, title: [placeholder('ctrTitle', [40, 200, 560, 80]), place] }
    const frames = await framesOf(design('m', layouts), [opening, page, page, page, page])
    expect(frames.cover?.under).toContainEqual(expect.objectContaining({ src: 'tpl:photo.png', x: near({ x: 640 }).x }))
    expect(JSON.stringify(frames.content.under)).not.toContain('photo')
  })

  test('the logo of the customer whom the old deck was for is no part of the look, though every slide has it', async () => {
    const logo = (name: string, said: string, x: number) =>
      picture(name, [x, 500, 80, 30]).replace('name=""', `name="${said}"`)
    const slides = ['What', 'Why', 'When', 'How much'].map(text => ({
      shapes: [
        logo('photo', 'Logo', 20),
        logo('other', 'Customer logo', 860),
        heading(text),
        words(`${text}?`, [50, 100, 800, 380]),
      ],
    }))
    const { content } = await framesOf(design('m', plain), [cover, ...slides])
    expect(content.under).toMatchObject([{ src: 'tpl:photo.png' }])
    expect(content.copy?.xml).not.toContain('"other"')
  })

  test('a round portrait on the cover of a talk is no part of its look, as a logo is', async () => {
    // In the replacement, $& puts the closing tag back after the geometry. The two pictures are of
    // one size and at one height, so the ellipse is what tells the portrait from the logo;
    // roundPicture finds it in the XML.
    const face = picture('other', [60, 40, 90, 90]).replace('</p:spPr>', '<a:prstGeom prst="ellipse"/>$&')
    const first = { shapes: [...cover.shapes, picture('photo', [160, 40, 90, 90]), face] }
    const frames = await framesOf(design('m', plain), [first, ...Array(9).fill(page)])
    expect(frames.cover?.copy?.xml.match(/"(photo|other)"/g)).toEqual(['"photo"'])
  })

  test('however much the cover of a talk says, it keeps its ground and the large logo, and others on its layout have neither', async () => {
    const when = words(`${'An evening for all who hear them at night. '.repeat(5)}14 June 2018`, [60, 400, 800, 90], 20)
    const logo = picture('photo', [30, 10, 60, 40])
    // The cover has the master's picture at 200 wide instead of 60. isLargerLogo keeps it, since
    // at least half of the slides show the same picture from their layout.
    const large = picture('photo', [380, 160, 200, 170])
    const opening = { bg: background('207060'), shapes: [words('Why owls hoot', [60, 60, 800, 60], 40), large, when] }
    const others = Array.from({ length: 9 }, (_, i) => ({ shapes: [heading(`Owl ${i}`), body] }))
    const { cover, content, habits } = await framesOf(design('m', plain, [logo]), [opening, ...others])
    expect(cover).toMatchObject({ title: { size: 40 }, colors: { background: '#207060' }, copy: { slide: 'slide1' } })
    expect(cover?.under).toContainEqual(expect.objectContaining({ t: 'image', w: expect.closeTo(200) }))
    expect(JSON.stringify([content.under, habits?.grounds])).not.toMatch(/207060|"w":200/)
  })

  test('who gave the old talk, and what a picture is said to show, stays out of a new one, with face, name and address', async () => {
    const said = (name: string, what: string, at: At) => picture(name, at).replace('name=""', `name="" descr="${what}"`)
    const corner: At = [860, 440, 100, 100]
    // Of these ten slides all have the logo and four the portrait, which is fewer than the five
    // that ownLook asks of such a picture in a talk. The line at the foot is a name on eight of
    // them and an address on two, so both have to be recognised.
    const inner = ['Jane Doe, Owls', 'jane.doe@owl.com'].flatMap((who, half) =>
      ['A', 'B', 'C', 'D', 'E'].map((text, i) => ({
        shapes: [
          picture('photo', [20, 500, 80, 30]),
          said('old', 'Screenshot 2024-03-01', [700, 0, 260, 60]),
          ...(half === 0 && i > 0 ? [picture('other', corner)] : []),
          heading(text),
          words(`${text}?`, [50, 100, 700, 300]),
          words(i % 2 ? who : 'Jane Doe, Owls', [300, 510, 200, 20], 10),
        ],
      })),
    )
    const first = {
      shapes: [...cover.shapes, words('Jane Doe', [50, 360, 400, 30]), said('old', 'Bar chart', [480, 0, 480, 540])],
    }
    // With this slide the portrait is on 5 of 12, still fewer than half, and it is not on the
    // cover. isOfSpeaker therefore takes it for the face of whoever gives thanks here, while the
    // logo, on 11 slides, passes.
    const last = {
      shapes: [...thanks.shapes, picture('photo', [20, 20, 80, 30]), picture('other', [100, 300, 90, 100])],
    }
    const frames = await framesOf(design('m', plain), [first, ...inner, last])
    const pages = [frames.content, frames.cover, frames.end].map(frame => frame?.copy?.xml ?? '')
    expect(pages[0]).toContain('"photo"')
    expect(pages[2]).toContain('"photo"')
    expect(pages.join()).not.toMatch(/"old"|"other"|Doe|@/)
  })

  const squares = `<p:grpSp><p:grpSpPr/>${block([880, 480, 10, 10], 'AA0003')}</p:grpSp>`
  // A degree has 60000 units, so the stamp is turned by 10, which makes it aslant wherever it
  // stands.
  const stamp = words('NUR FÜR UNS', [800, 20, 100, 20], 10).replace('<a:xfrm ', '<a:xfrm rot="600000" ')

  test('the name on every slide of a finished deck stays, with its cover, and stamps and old words go', async () => {
    // Below 459, which is 0.85 of the page, isPassing counts a stamp only if it also marks
    // unfinished work. So "Internal use" at 510 stays and "Draft" goes; "Old talk" goes as the
    // title on the cover.
    const foot = ['Owl Ltd', 'since 1948', 'Internal use', 'Draft', 'Offer 38', 'Old talk'].map((text, i) =>
      words(text, [40 + 90 * i, 510, 80, 20], 12),
    )
    const slides = ['What', 'Why', 'How'].map(text => ({
      shapes: [squares, stamp, ...foot, heading(text), words(`${text}, in many words`, [50, 100, 800, 300])],
    }))
    const first = { shapes: [words('Old talk', [50, 200, 800, 80], 44), words('Owl Ltd', [50, 400, 200, 30], 20)] }
    const { content, cover } = await framesOf(design('m', plain), [first, ...slides])
    const said = (xml = '') => [...xml.matchAll(/<(?:a:)?t>(.*?)</g)].map(([, text]) => text)
    expect([said(content.copy?.xml), said(cover?.copy?.xml)]).toEqual([
      ['Owl Ltd', 'since 1948', 'Internal use'],
      ['Owl Ltd'],
    ])
    expect(content.under[0]).toMatchObject({ fill: '#AA0003' })
  })

  test('a line with the name of the house and of the old talk goes, also without the article of its title', async () => {
    // The house's name doesn't save the line, as the rest of it is the cover's title without its
    // article. What stays is the place: the new footer begins at 40 and 510.
    const page = { shapes: [heading('Why'), body, words('Owls.org. Wedding of Ann and Tom', [40, 510, 400, 20], 10)] }
    const first = { shapes: [words('The wedding of Ann and Tom', [50, 200, 800, 80], 44)] }
    const { content } = await framesOf(design('m', plain), [first, ...Array(9).fill(page)])
    expect(JSON.stringify(content)).not.toContain('Ann')
    expect(content.foot).toMatchObject(near({ x: 40, y: 510 }))
  })

  test('a footer stands where the old slides have theirs in a box of their own, and not where their layout would', async () => {
    const layout = { obj: [...plain.obj, placeholder('ftr', [300, 505, 300, 20])] }
    const slides = ['What', 'Why', 'How'].map(text => ({
      shapes: [heading(text), body, words('Old talk', [700, 510, 200, 20], 10)],
    }))
    const first = { shapes: [words('Old talk', [50, 200, 800, 80], 44)] }
    const { content } = await framesOf(design('m', layout), [first, ...slides])
    expect(content.foot).toMatchObject({ size: 10, ...near({ x: 700 }) })
    // With the slide's number before it, both are one line, and the layout's places are spare.
    const counted = slides.map(({ shapes }, i) => ({
      shapes: [...shapes.slice(0, 2), words(`${i + 2}   Old talk`, [50, 510, 200, 20], 10)],
    }))
    const feet = { obj: [...layout.obj, placeholder('sldNum', [860, 505, 60, 20])] }
    // The line starts with the slide's own number, 2 on the first page after the cover. The footer
    // remembers the gap of three spaces behind it, and the layout's place for a number at 860 is
    // not used as well.
    const inLine = (await framesOf(design('m', feet), [first, ...counted])).content
    expect(inLine).toMatchObject({ foot: { counted: { gap: '   ' }, ...near({ x: 50 }) }, num: undefined })
    const after = slides.map(({ shapes }, i) => ({
      shapes: [...shapes.slice(0, 2), words(`Old talk 2020 · ${i + 2}`, [50, 510, 200, 20], 10)],
    }))
    const { foot } = (await framesOf(design('m', feet), [first, ...after])).content
    expect(foot?.counted).toMatchObject({ gap: ' · ', isLast: true })
  })

  test('slanting titles, numbers that were typed and a name that had the cover for itself are kept', async () => {
    const slides = ['What', 'Why', 'How'].map((text, i) => {
      // The rotation of 21120000 is 352 degrees at 60000 each, or 8 short of a full turn.
      const title = placeholder('title', [40, 20, 880, 60], text).replace('<a:xfrm ', '<a:xfrm rot="21120000" ')
      return { shapes: [title, body, words('OWL', [60, 510, 80, 20], 12), words(`${i + 2}`, [900, 510, 40, 20], 10)] }
    })
    // When the title itself is what returns, namingHouse can leave nothing over. The constructor
    // then asks whether that title has the form of a wordmark and, if so, keeps the returning
    // words after all.
    const first = { shapes: [words('OWL', [50, 200, 800, 80], 44)] }
    const { content } = await framesOf(design('m', plain), [first, ...slides])
    expect(content).toMatchObject({ title: { turn: 352 }, num: near({ x: 900, y: 510 }) })
    expect(content.copy?.xml).toContain('>OWL<')
  })

  test('where one ground returns, a section has its own, and the number and the name on the slides stay as they are', async () => {
    const ground = (name: string) =>
      shape(`${xfrm([0, 0, 960, 540])}<a:custGeom/><a:blipFill><a:blip r:embed="${name}"/></a:blipFill>`)
    const disc = (number: number) =>
      shape(`${xfrm([880, 480, 40, 40])}<a:prstGeom prst="ellipse"/>${fill('AA0007')}`, textBody(`${number}`, 24))
    const slides = ['What', 'Why', 'How'].map((text, i) => ({
      shapes: [ground('photo'), heading(text), body, words('Owl Ltd', [60, 510, 80, 20], 12), disc(i + 3)],
    }))
    const chapter = {
      shapes: [ground('other'), words('01', [50, 100, 200, 90], 80), words('Owls', [50, 250, 800, 80], 44)],
    }
    const { content, section } = await framesOf(design('m', plain), [cover, chapter, ...slides, thanks])
    expect(section).toMatchObject({ under: [{ src: 'tpl:other.png' }], mark: { size: 80 } })
    expect(content.under).toMatchObject([{ src: 'tpl:photo.png' }, { t: 'text' }, { t: 'ellipse', fill: '#AA0007' }])
    expect(content).toMatchObject({ foot: undefined, num: { size: 24, ...near({ x: 880, y: 480 }) } })
  })

  test("a house's initials stay in their ring, beside the line at the foot, and numbers stand where most slides have theirs", async () => {
    // The letters count as isDrawnOn in namingHouse: a single text in the form of a monogram on a
    // shape. They need not name the house in any other way.
    const ring = shape(`${xfrm([40, 500, 24, 24])}<a:prstGeom prst="ellipse"/>${fill('AA0007')}`, textBody('OH', 8))
    const feetAt = (x: number, number: number) => [
      ring,
      words('Autumn 2025', [80, 505, 200, 14], 9),
      words(`${number}`, [x, 505, 40, 14], 9),
    ]
    const slides = ['What', 'Why', 'How', 'Who', 'When', 'Where', 'Whose', 'Which'].map((text, i) => ({
      shapes: [heading(text), body, ...feetAt(i === 0 ? 480 : 880, i + 2)],
    }))
    const { content } = await framesOf(design('m', plain), [cover, ...slides])
    expect(content.copy?.xml).toMatch(/>OH</)
    expect(content).toMatchObject({ foot: near({ x: 80 }), num: near({ x: 880 }) })
  })

  test('a number that each slide writes itself is copied with its ground, and a name in one group with a typed number stays', async () => {
    const slidesWith = (foot: (number: number) => string) =>
      ['What', 'Why', 'How'].map((text, i) => ({ shapes: [heading(text), body, foot(i + 2)] }))
    // Turning the run into a slidenum field makes the number one that the program fills in;
    // grouped has a plain digit instead, which would say the same on each new slide.
    const field = (number: number) =>
      shape(`${xfrm([880, 480, 40, 40])}<a:prstGeom prst="ellipse"/>${fill('AA0007')}`, textBody(`${number}`, 24))
        .replace('<a:r>', '<a:fld type="slidenum">')
        .replace('</a:r>', '</a:fld>')
    const grouped = (number: number) =>
      `<p:grpSp><p:nvGrpSpPr/><p:grpSpPr/>${words('Owl Ltd', [40, 510, 80, 20], 12)}${words(`${number}`, [900, 510, 30, 20], 12)}</p:grpSp>`
    const [own, typed] = await Promise.all(
      [field, grouped].map(
        async foot => (await framesOf(design('m', plain), [cover, ...slidesWith(foot), thanks])).content,
      ),
    )
    expect(own).toMatchObject({ num: { isFilled: true }, copy: { xml: expect.stringContaining('slidenum') } })
    // The pattern forbids a text that is one digit alone, and asks for the group with the name
    // still in it: the number is taken out of the group without losing the rest.
    expect(typed).toMatchObject({
      num: near({ x: 900 }),
      copy: { xml: expect.stringMatching(/^(?!.*>\d<).*nvGrpSpPr.*>Owl Ltd</s) },
    })
  })

  test('a title keeps to its plate, which a slide without a title lacks, and words keep to their card', async () => {
    // The title's words begin 20 inside the plate, and the new title keeps this distance at both
    // ends: 60 to 780, or 720 wide, on a plate from 40 to 800.
    const plate = block([40, 20, 760, 60], 'AA0004')
    const slide = { shapes: [plate, words('Why', [60, 30, 120, 40], 28), body] }
    const card = { shapes: [block([200, 150, 560, 190], 'FAFAFA'), words('Old talk', [220, 170, 520, 60], 40)] }
    const { content, cover } = await framesOf(design('m', plain), [card, slide, slide])
    expect(content).toMatchObject({
      title: near({ x: 60, w: 720 }),
      under: [{ fill: '#AA0004' }],
      untitled: { under: [] },
    })
    // The card ends at 340 and its title's box at 230. What stands under the title has to begin
    // below 220 and end by 331, so it stays on the card; without a sub the zeros fail the first
    // check.
    const { y = 0, h = 0 } = cover?.sub ?? {}
    expect([y > 220, y + h <= 331]).toEqual([true, true])
  })

  test('brackets beside a title and the line under it go with it, but not a logo over the line or the lines of ruled paper', async () => {
    const brackets = ['leftBracket', 'rightBracket'].map((name, i) =>
      shape(`${xfrm([40 + 800 * i, 20, 20, 50])}<a:prstGeom prst="${name}"/><a:ln w="12700">${fill('AA0005')}</a:ln>`),
    )
    const line = block([40, 100, 880, 2], 'AA0006')
    const untitled = async (...more: string[]) => {
      const slide = { shapes: [...brackets, line, ...more, words('Why', [70, 30, 760, 40], 28), body] }
      return (await framesOf(design('m', plain), [cover, slide, slide])).content.untitled?.under
    }
    const stroke = picture('photo', [40, 90, 880, 18])
    expect(await Promise.all([untitled(), untitled(stroke)])).toEqual([[], []])
    expect(await untitled(picture('photo', [880, 20, 30, 40]))).toMatchObject([{ src: 'tpl:photo.png' }])
    // Four more rules follow the first at steps of 80, from 180 to 420. As ruled paper all five
    // stay, and the brackets alone go.
    const paper = [1, 2, 3, 4].map(i => block([40, 100 + 80 * i, 880, 2], 'AA0006'))
    expect(await untitled(...paper)).toHaveLength(5)
    // With a logo on it, the band across the top stays, and so does its edge.
    expect(await untitled(block([0, 0, 960, 98], 'AA0007'), picture('photo', [880, 20, 30, 40]))).toHaveLength(3)
  })

  test('the lines between the rows of old lists stay out, though the first of each is at one place', async () => {
    // The rule at 150 is on all three slides and could pass as part of the look. isBetweenRows
    // sees two more of the same width and x on each slide, over 20 away and each at a height found
    // once in the deck, and so takes it for one of the list's.
    const list = (...tops: number[]) => ({
      shapes: [band, heading('Plain'), ...[150, ...tops].map(y => block([300, y, 620, 1], 'AA0008')), body],
    })
    const { under } = (await framesOf(design('m', plain), [cover, list(250, 350), list(230, 310), list(270, 390)]))
      .content
    expect(JSON.stringify(under)).toMatch(/AA0001(?!.*AA0008)/)
  })

  test('points look as most of their words do, and not as a few stressed ones', async () => {
    const run = (text: string, isBold: boolean, color: string) =>
      `<a:r><a:rPr b="${Number(isBold)}">${fill(color)}</a:rPr><a:t>${text}</a:t></a:r>`
    const runs = run('Now', true, 'AA0009') + run(' all the others', false, '333333')
    const text = `<p:txBody><a:bodyPr/><a:p>${runs}</a:p></p:txBody>`
    const stressed = shape(xfrm([50, 140, 800, 300]), text, '<p:ph type="body"/>')
    const slide = { shapes: [band, heading('Plain'), stressed] }
    expect((await framesOf(design('m', plain), [cover, slide, slide])).content.body?.color).toBe('#333333')
  })

  test('a cover whose photograph was one of many gets a plain ground', async () => {
    // Two slides with two pictures: neither returns, so the cover's is content and a plain
    // rectangle over the whole page replaces it.
    const shots = ['photo', 'other'].map(name => ({ shapes: [picture(name, [0, 0, 960, 540]), heading('One')] }))
    const frames = await framesOf(design('m', plain), shots)
    expect([frames.cover?.under, frames.cover?.copy?.bg]).toEqual([
      [expect.objectContaining({ t: 'rect', w: 960 })],
      expect.stringContaining('solidFill'),
    ])
    // Alpha counts to 100000, so 40000 is 0.4. The replace needs the fixture's default colour, or
    // the sheet stays opaque. With the sheet between picture and title the photograph is kept.
    const veil = block([0, 0, 960, 540]).replace('"112233"/>', '"112233"><a:alpha val="40000"/></a:srgbClr>')
    const veiled = shots.map(({ shapes: [shot = '', title = ''] }) => ({ shapes: [shot, veil, title] }))
    expect((await framesOf(design('m', plain), veiled)).cover?.under).toMatchObject([{ t: 'image' }, { alpha: 0.4 }])
  })

  test("a box for each page's own sentence was content, though every page has it", async () => {
    // isMessage takes the box for content: 40 high, where 108 is the limit, not from edge to edge,
    // and without the slide's heading on it. That it returns on all pages doesn't help, as ownLook
    // asks this before it counts.
    const box = (text: string) =>
      shape(`${xfrm([40, 84, 880, 40])}<a:prstGeom prst="rect"/>${fill('EAF0F8')}`, textBody(text))
    const pages = ['Dry', 'Wet', 'Cold'].map(said => ({
      shapes: [placeholder('title', undefined, said), box(`It was ${said}`)],
    }))
    expect((await framesOf(design('m', plain, [band]), [cover, ...pages])).content.under).toHaveLength(1)
  })

  // The first three numbers reach from 200 to 280, beside the title at 210 to 270. The last ends
  // at 180, above it.
  test.each([
    ['Ⅰ', 200],
    ['一', 200],
    ['A', 200],
    ['壹', 100],
  ])('a section is counted by the short word beside its title, or a numeral above: %s', async (number, y) => {
    const [photo = ''] = divider().shapes
    const title = words('What we found', [200, 210, 600, 60], 40)
    const part = { shapes: [photo, words(number, [50, y, 100, 80], 60), title] }
    const { section } = await framesOf(design('m', plain), [cover, page, part, page, part])
    expect([section?.mark, section?.title]).toMatchObject([near({ x: 50 }), near({ x: 200 })])
  })

  test('a number that hardly shows behind the title of a section is as faint for new ones', async () => {
    const [photo = ''] = divider().shapes
    const ink = `<a:solidFill><a:srgbClr val="FFFFFF"><a:alpha val="14000"/></a:srgbClr></a:solidFill>`
    const number = words('01', [50, 100, 400, 160], 160).replace(/(<a:rPr [^<>]*)\/>/, `$1>${ink}</a:rPr>`)
    const part = { shapes: [photo, number, words('What we found', [60, 260, 600, 60], 40)] }
    const { section } = await framesOf(design('m', plain), [cover, page, part, page, part])
    expect(section?.mark).toMatchObject({ alpha: 0.14 })
  })

  test('under a band for the title, words begin where those of the slides do', async () => {
    const band = block([0, 0, 960, 78], 'AA0001')
    const pages = ['What', 'Why', 'How'].map(text => ({
      shapes: [band, words(text, [40, 14, 700, 50], 28), words(`${text}, in many words`, [40, 110, 800, 300], 18)],
    }))
    const { content } = await framesOf(design('m', { obj: [placeholder('title')] }), [cover, ...pages])
    expect(content.body).toMatchObject(near({ y: 102 }))
  })

  test('a divider without a heading and a second slide that thanks give no frames', async () => {
    expect((await framesOf(design('m', plain), [cover, page, divider()])).section).toBeUndefined()
    expect((await framesOf(design('m', plain), [cover, thanks])).end).toBeUndefined()
  })

  test('a picture behind the whole page does not push the body off it; a group gives its shapes without its words', async () => {
    const group = `<p:grpSp><p:grpSpPr>${xfrm([0, 0, 960, 100])}</p:grpSpPr>${block([0, 0, 20, 20])}${heading('Grouped')}</p:grpSp>`
    const { content } = await framesOf(design('m', plain), [
      cover,
      { shapes: [picture('photo', [0, 0, 960, 540]), group, body] },
    ])
    expect(content).toMatchObject({
      title: { size: 28 },
      body: near({ y: 106 }),
      under: [{ t: 'image' }, { t: 'rect' }],
    })
    expect(content.copy?.xml).not.toContain('Grouped')
  })

  test("content doesn't go on the design of a master that is only for the cover", async () => {
    const slides = [
      { shapes: [placeholder('title', [100, 200, 760, 80]), placeholder('subTitle', [100, 300, 760, 40])] },
      { shapes: [placeholder('title'), placeholder('body', [60, 110, 840, 360])], layout: 'n/obj' },
    ]
    expect(await framesOf(design('m', plain, [middle]), slides, [design('n', plain, [band])])).toMatchObject({
      cover: { part: 'm/obj', title: near({ x: 100 }), under: [{ fill: '#AA0002' }] },
      content: { part: 'n/obj', body: near({ x: 60 }), under: [{ fill: '#AA0001' }] },
    })
  })

  test("a panel with the heading of the contents is the deck's page for them, and an address ends a talk", async () => {
    // isSidePanel holds: the panel starts at the left edge, ends well before the right one, is 300
    // wide where 144 is needed, and goes from top to bottom.
    const panel = block([0, 0, 300, 540], '0A5C36')
    const parts = ['One', 'Two', 'Three'].map((part, i) => words(part, [360, 120 + 110 * i, 500, 60], 24))
    const contents = { shapes: [panel, words('目录', [60, 200, 200, 70], 44), ...parts] }
    const bye = { shapes: [block([0, 0, 400, 540], 'AA0002'), words('Write to us', [450, 200, 450, 60], 40)] }
    bye.shapes.push(words('hello@tea.example', [450, 300, 450, 40]))
    const frames = await framesOf(design('m', plain), [cover, contents, page, page, bye])
    expect(frames).toMatchObject({
      agenda: { title: { size: 44 }, body: near({ x: 360 }), under: [{ fill: '#0A5C36' }] },
      end: { title: { size: 40 }, under: [{ fill: '#AA0002' }] },
    })
  })

  test('a chapter keeps the circle around its number, and the picture that others have a little higher', async () => {
    const circle = shape(
      `${xfrm([430, 110, 100, 100])}<a:prstGeom prst="ellipse"/>${fill('0A5C36')}`,
      textBody('壹', 44),
    )
    // The picture reaches from its y to the foot: 160 high on the chapter and 60 on the pages.
    // Their places, 380 and 480, are much further apart than the 3 that isNear allows, so it can't
    // be kept by counting equal places.
    const hills = (y: number) => picture('photo', [0, y, 960, 540 - y])
    const chapter = { shapes: [hills(380), circle, words('去年的茶', [180, 230, 600, 60], 38)] }
    const usual = { shapes: [hills(480), heading('Plain'), body] }
    const { section } = await framesOf(design('m', plain), [cover, chapter, usual, usual, thanks])
    expect(section).toMatchObject({ mark: { size: 44 }, under: [{ t: 'image' }, { t: 'ellipse', fill: '#0A5C36' }] })
  })

  test('a number that lies under a picture was never seen, and no new one is set on top', async () => {
    const number = placeholder('sldNum', [700, 500, 200, 30], '2')
    const numbered = { obj: [...plain.obj, placeholder('sldNum', [700, 500, 200, 30])] }
    // The picture covers 495 to 540 and with it the number's 500 to 530. Both shapes have to come
    // after the number on the slide, since later ones are drawn on top.
    const border = [picture('photo', [0, 495, 960, 45]), block([710, 505, 12, 20])]
    const numberOn = async (...border: string[]) => {
      const slide = { shapes: [band, heading('Why'), body, number, ...border] }
      return (await framesOf(design('m', numbered), [cover, slide, slide])).content.num
    }
    expect([await numberOn(), await numberOn(...border)]).toEqual([expect.objectContaining({ x: 700 }), undefined])
  })

  test("a chapter's number before each title is no page number, and new titles begin in its place", async () => {
    // The chapter's number is i + 1 and lags one behind the slide's, as the cover is the first
    // slide; i + 2 is the page number. New titles have no such number before them, so they begin
    // at 20 and not at 64.
    const slides = ['What', 'Why', 'How'].map((text, i) => ({
      shapes: [
        block([0, 0, 960, 60], 'AA0001'),
        words(`${i + 1}`, [20, 14, 40, 31], 24),
        words(text, [64, 14, 600, 31], 24),
        words(`${i + 2}`, [880, 516, 40, 15], 10),
        body,
      ],
    }))
    const { content } = await framesOf(design('m', plain), [cover, ...slides, thanks])
    expect(content).toMatchObject({ title: near({ x: 20 }), num: near({ x: 880 }) })
  })

  test('strings go with the boards that hung on them, and stay where they hang by themselves', async () => {
    const pages = (...boards: string[][]) =>
      boards.map((board, i) => ({
        shapes: [
          band,
          block([80, 120, 1, 60], 'AA0003'),
          ...board,
          block([76, 170, 9, 9], 'AA0004'),
          heading(`Page ${i}`),
        ],
      }))
    // The string reaches from 120 to 180 and the board begins at 160, so one end is on the board
    // and one above it, which is what holds asks of a line. The pin, 9 wide and high, lies wholly
    // inside. Widths of 600, 700 and 800 make the boards differ, so none of them returns.
    const board = (w: number) => [block([50, 160, w, 300], 'FFFFFF'), words('Some points', [70, 200, w - 40, 200])]
    const marksOn = async (...boards: string[][]) => {
      const { content } = await framesOf(design('m', { blank: [] }), [cover, ...pages(...boards)])
      return content.under.flatMap(one => (one.t === 'rect' ? (one.fill ?? []) : []))
    }
    expect(await marksOn(board(600), board(700), board(800))).toEqual(['#AA0001'])
    expect(await marksOn([], [], [])).toEqual(['#AA0001', '#AA0003', '#AA0004'])
  })
})

test('a cover takes the look of the title that people set on theirs, though nothing else is drawn there', async () => {
  // Sizes are in hundredths of a point, so 6600 is 66. The four values checked below are all set
  // on the slide itself.
  const look = `<a:rPr sz="6600" b="0">${fill('C00060')}</a:rPr>`
  const owls = placeholder('ctrTitle', undefined, 'Owls').replace('<a:r>', `<a:pPr algn="r"/><a:r>${look}`)
  const page = { shapes: [placeholder('title', undefined, 'Why'), placeholder('body', undefined, 'They see at night')] }
  const title = [placeholder('ctrTitle', [40, 200, 880, 100]), placeholder('subTitle', [40, 320, 880, 60])]
  const { cover } = await framesOf(design('m', { ...plain, title }), [
    { shapes: [owls], layout: 'm/title' },
    page,
    page,
  ])
  expect(cover?.title).toMatchObject({ size: 66, color: '#C00060', bold: false, align: 'r' })
})

test('a title that was as large as its column beside a picture needed has its layout’s size over the whole page', async () => {
  // The title has 90 points in a column of 420 beside a picture that begins at 500. A new slide
  // without the picture has 880 for its title, and there the layout's 40 holds.
  const beside = (text: string) => ({
    shapes: [
      placeholder('title', [40, 20, 420, 240], text).replace('<a:r>', '<a:r><a:rPr sz="9000"/>'),
      picture('photo', [500, 0, 460, 540]),
    ],
  })
  const { content } = await framesOf(design('m', { titleOnly: [placeholder('title')] }), [
    ...['Owls', 'Nests', 'Food'].map(beside).map(page => ({ ...page, layout: 'm/titleOnly' })),
  ])
  expect(content.title).toMatchObject({ w: 880, size: 40 })
})
