/*
 * Checks how pictures in a template are sorted: those told of with their place, small ones that
 * may be a face, stamps, and things that new slides may show. Decks are made of strings, with nine
 * slides in the first test that later ones adapt by giving them other shapes. Media is left empty
 * there, so places, sizes, names and captions decide. The last test draws real images and judges
 * them by pixels.
 */
import { create } from 'qrcode'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { pictures } from '../../../../desktop/system/pictures'
import { picture, sheet, words } from '../../../../shared/office/template.fixture'
import { showsSpeaker } from './faces-and-codes'
import { besideReplaced, picturesOnSlides, picturesToShow, withoutPictures } from './slide-pictures'

/**
 * At 12700 EMU a point this is 960 by 540, the unit of the boxes below.
 */
const size = { cx: 12192000, cy: 6858000 }
const empty = (part: string, root: string) => ({ part, rels: {}, xml: sheet(root, []) })
/**
 * Master and layout show nothing, so what is found comes from the slides.
 */
const sheets = [{ theme: '', master: empty('master', 'sldMaster'), layouts: [empty('layout', 'sldLayout')] }]

const described = (text: string, shape: string) => shape.replace('name=""', `name="" descr="${text}"`)
/**
 * These four stand on all nine slides. The last is turned by -2700000, which is 45 degrees
 * anticlockwise, as the unit is a 60000th of a degree.
 */
const each = [
  picture('house', [840, 20, 100, 30]),
  described('Owl Bank', picture('customer', [40, 500, 100, 30])),
  described('Draft', picture('draft', [0, 0, 960, 540])),
  picture('aslant', [200, 100, 560, 300]).replace('<a:xfrm ', '<a:xfrm rot="-2700000" '),
]
/**
 * The cover adds a face and a hall that fills the page; the others have a shot of their own, which
 * is shown once and so isn't expected below.
 */
const slides = Array.from({ length: 9 }, (_, i) => {
  const cover = [picture('face', [600, 200, 100, 100]), picture('hall', [0, 0, 960, 540])]
  const inner = [picture(`shot${i}`, [100, 100, 400, 300])]
  const shapes = [...each, ...(i === 0 ? cover : inner), words('Owls', [40, 40, 300, 40])]
  // Each slide links to all of these, even to those it doesn't show. That the face is told as on
  // the cover proves that shapes count, not links.
  const names = ['house', 'customer', 'draft', 'aslant', 'face', 'hall', `shot${i}`]
  const rels = Object.fromEntries(names.map(name => [name, `${name}.png`]))
  return { part: `s${i}`, layout: 'layout', rels, xml: sheet('sld', shapes) }
})

test('the pictures that a finished deck would bring along are told by their places, and stamps are not among them', () => {
  // Places are the middle of a picture: the house at 840, 20 with 100 by 30 gives 890, 35.
  const found = picturesOnSlides(slides, sheets, { size, media: {}, without: [] })
  expect(found).toEqual({
    told: [
      { part: 'house.png', where: 'at 890, 35 on 9 slides' },
      { part: 'customer.png', where: '"Owl Bank" at 90, 515 on 9 slides' },
      { part: 'face.png', where: 'at 650, 250 on the cover' },
    ],
    small: ['face.png'],
    stamps: ['draft.png', 'aslant.png'],
  })
  // Order 4 is the face: shapes count from 0, and the four common ones come before it.
  const designs = [
    { name: 'slide 1', part: '', slide: 's0', places: [{ kind: 'picture' as const, order: 4, letters: 0 }] },
  ]
  // The split keeps what follows the place, from the word "on", to show that just the picture in
  // the replaced spot gets the addition.
  expect(besideReplaced(found, designs, slides).told.map(({ where }) => where?.split(/ (?=on )/)?.[1])).toEqual([
    ...['on 9 slides', 'on 9 slides'],
    'on the cover, except where yours takes its place',
  ])
  const person = { name: 'Ann Lee', order: 5 }
  const named = designs.map(one => ({ ...one, places: one.places.map(place => ({ ...place, person })) }))
  // Doubling the places makes two people on one slide, which turns the face into one of several.
  const team = named.map(one => ({ ...one, places: [...one.places, ...one.places] }))
  // One may be of whoever gave the talk, and several are of the house.
  expect([named, team].map(all => besideReplaced(found, all, slides).small)).toEqual([['face.png'], []])
  // Numbers go on without what is known to be a face.
  const { told } = picturesOnSlides(slides, sheets, { size, media: {}, without: ['house.png'] })
  expect(told.map(({ part }) => part)).toEqual(['customer.png', 'face.png'])
  const [cover] = slides.map(slide => withoutPictures(slide, new Set(['face.png', 'draft.png'])))
  // What is left stands in the order of the shapes: the face and the draft are gone, and the words
  // stay.
  expect(cover?.xml.match(/(?<=r:embed=")\w+|Owls/g)).toEqual(['house', 'customer', 'aslant', 'hall', 'Owls'])
})

test('the picture on a cover is told with what another slide says under it, or else its file', () => {
  // The picture fills the foot of the cover without words. The fourth slide has it smaller, with a
  // caption that starts 4 points below its lower edge.
  const shown = slides.map((slide, i) => {
    const inside = [picture('mill', [500, 100, 300, 200]), words('The mill in October', [500, 304, 300, 20], 10)]
    const shapes = i === 0 ? [picture('mill', [0, 300, 960, 240])] : i === 3 ? inside : []
    return { ...slide, rels: { mill: 'mill.jpg' }, xml: sheet('sld', shapes) }
  })
  const { told } = picturesOnSlides(shown, sheets, { size, media: {}, without: [] })
  // The place is that on the cover, 480, 420, though the caption comes from the other slide.
  expect(told).toEqual([
    {
      part: 'mill.jpg',
      where: 'at 480, 420 on 2 slides, where they say "The mill in October" under it',
      onCover: 'The mill in October',
    },
  ])
  // Here the cover has the caption itself, and no other slide shows the picture.
  const captioned = [picture('mill', [0, 200, 700, 200]), words('The mill in May', [0, 404, 700, 20], 10)]
  const onlyThere = shown.map((slide, i) => ({ ...slide, xml: sheet('sld', i === 0 ? captioned : []) }))
  const [alone] = picturesOnSlides(onlyThere, sheets, { size, media: {}, without: [] }).told
  expect(alone?.where).toBe('at 350, 300 on the cover, where they say "The mill in May" under it')
  // Without a caption, the description says what the cover shows.
  const named = shown.map((slide, i) => {
    const shapes = i === 0 ? [described('Old mill', picture('mill', [0, 300, 960, 240]))] : []
    return { ...slide, xml: sheet('sld', shapes) }
  })
  const onCover = (on: typeof slides) => picturesOnSlides(on, sheets, { size, media: {}, without: [] }).told[0]
  expect(onCover(named)?.onCover).toBe('Old mill')
  // What a few other slides show of it isn't in new decks.
  const small = sheet('sld', [picture('mill', [500, 100, 300, 200])])
  // The picture is on two slides again, yet just the cover is to be told.
  const again = named.map((slide, i) => (i === 3 ? { ...slide, xml: small } : slide))
  expect(onCover(again)?.where).toBe('"Old mill" at 480, 420 on the cover')
})

test("new slides may show what the company makes, which has a name and another place on each slide, and no partner's logo", () => {
  // Both are on slides 2, 5 and 8, both move and both have a description, so none of these alone
  // can tell the barn from the logo.
  const shown = slides.map((slide, i) => {
    const shapes = [
      described('Barn 4', picture('barn', [100 + 40 * i, 100, 250, 120])),
      described('Mill Ltd', picture('logo', [500 + 30 * i, 300, 120, 50])),
    ]
    return { ...slide, rels: { barn: 'barn.png', logo: 'mill.png' }, xml: sheet('sld', i % 3 === 1 ? shapes : []) }
  })
  const found = picturesOnSlides(shown, sheets, { size, media: {}, without: [] })
  // A thing is told by its name and without a place, as it has no fixed one.
  expect(found.told).toEqual([{ part: 'barn.png', thing: 'Barn 4' }])
  expect(picturesToShow(found)).toEqual({ p1: 'barn.png' })
})

test('what the last page shows in large is no face, though another slide has it in small', () => {
  const last = slides.length - 1
  const shown = slides.map((slide, i) => {
    // The fifth slide has it at 100 by 100, which alone could pass for a face; the last has it at
    // 340 by 370.
    const dish = i === 4 ? [100, 100, 100, 100] : [500, 100, 340, 370]
    const shapes = i === 4 || i === last ? [picture('dish', dish as [number, number, number, number])] : []
    return { ...slide, rels: { ...slide.rels, dish: 'dish.png' }, xml: sheet('sld', shapes) }
  })
  expect(picturesOnSlides(shown, sheets, { size, media: {}, without: [] }).small).toEqual([])
})

test("where a company's layouts show two logos, one may be a customer's", () => {
  const logos = [picture('own', [840, 20, 100, 30]), picture('other', [700, 20, 100, 30])]
  const rels = { own: 'own.png', other: 'other.png' }
  // The links name both logos in either case, so the shapes on the master make the difference. The
  // slides themselves are empty.
  const toldOn = (count: number) => {
    const master = { part: 'master', rels, xml: sheet('sldMaster', logos.slice(0, count)) }
    const plain = Array.from({ length: 5 }, (_, i) => ({ ...empty(`s${i}`, 'sld'), layout: 'layout' }))
    const design = { theme: '', master, layouts: [empty('layout', 'sldLayout')] }
    return picturesOnSlides(plain, [design], { size, media: {}, without: [] }).told.map(({ part }) => part)
  }
  // A single logo isn't told of; with two, both are, since either may be the customer's.
  expect([toldOn(1), toldOn(2)]).toEqual([[], ['own.png', 'other.png']])
})

test('a photograph and a code to be read with a phone are told from a logo by their pixels', async () => {
  const drawn = (inner: string) =>
    sharp(Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="300" height="300">${inner}</svg>`)).png()
  // Random grey levels stand for a photograph, as neighbouring pixels differ all over.
  const noise = {
    width: 300,
    height: 300,
    channels: 3 as const,
    noise: { type: 'gaussian' as const, mean: 128, sigma: 40 },
  }
  const { size: side, data } = create('BEGIN:VCARD FN:Ann Owl TEL:+44 20 7946 0817 END:VCARD').modules
  // The modules come row by row. With a side of 25, entry 27 is column 2 of row 1, drawn at 24, 12
  // and 12 wide.
  const dots = Array.from(data, (isDark, i) => {
    const [x, y] = [i % side, Math.floor(i / side)].map(at => (at * 300) / side)
    return isDark ? `<rect x="${x}" y="${y}" width="${300 / side}" height="${300 / side}"/>` : ''
  })
  const white = '<rect width="300" height="300" fill="#fff"/>'
  // A photograph, a code, a logo with letters on white, and a bare shape on a transparent ground.
  const files = [
    sharp({ create: { ...noise, background: '#888' } }).jpeg(),
    drawn(white + dots.join('')),
    drawn(`${white}<circle cx="150" cy="120" r="90" fill="#0a7a5c"/><text x="20" y="280" font-size="60">OWLS</text>`),
    drawn('<path d="M0 300 L150 0 L300 300Z" fill="#123"/>'),
  ]
  // Promise.all keeps the order of the files, so the answers can be compared by position.
  const seen = await Promise.all(files.map(async file => showsSpeaker(await pictures.decode(await file.toBuffer()))))
  expect(seen).toEqual([true, true, false, false])
})
