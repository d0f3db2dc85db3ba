/*
 * Tries readOwnQuote on small decks built in memory, in which one slide with somebody's words and
 * a speaker stands among plain pages. Most cases go through quoteOn, while those that need
 * something on the other slides too build their own deck. Results are compared by order, the index
 * of a shape among those read from its slide, so the sequence in which shapes are passed decides
 * the expected numbers.
 */
import { expect, test } from 'vitest'
import { picture, placeholder, sheet, words } from '../../../../../shared/office/template.fixture'
import { describeDesigns } from './describe-designs'
import { readOwnQuote } from './own-quote'
import { OwnSlides } from './own-slides'

const part = (name: string, kind: string) => ({ part: name, rels: {}, xml: sheet(kind, [placeholder('title')]) })
const sheets = [{ theme: '', master: part('master', 'sldMaster'), layouts: [part('layout', 'sldLayout')] }]
const page = sheet('sld', [
  placeholder('title', [40, 30, 880, 60], 'Our year'),
  words('More owls', [40, 120, 800, 300]),
])

/**
 * The size, 40 points in hundredths, has to be set because holdsQuote takes the lower words for
 * the speaker only if they are smaller than those above.
 */
const said = (text: string) =>
  words(text, [80, 120, 700, 150]).replace(/<a:rPr[^<>]*?(\/?)>|(?=<a:t>)/, '<a:rPr sz="4000"/>')
const speaker = words('Ann Lee, baker', [80, 320, 700, 40])

/**
 * Puts the shapes on s3 of five slides. The plain pages around it are what running words and
 * shared grounds are measured against.
 */
function quoteOn(...shapes: string[]) {
  const slides = [page, page, sheet('sld', shapes), page, page].map((xml, i) => {
    const rels = { photo: 'photo.png', beam: 'beam.jpg' }
    return { part: `s${i + 1}`, layout: 'layout', rels, grounds: ['beam.jpg'], xml }
  })
  return readOwnQuote(new OwnSlides(sheets, slides, { cx: 12192000, cy: 6858000 }))
}

test('a slide with nothing but what somebody said, and who, is where quotes go', () => {
  const found = quoteOn(said('“The owls came back in May.”'), speaker, picture('photo', [0, 0, 960, 60]))
  expect(found).toMatchObject([{ slide: 's3', places: [{ order: 0 }, { order: 1 }] }])
  expect(describeDesigns(found)).toEqual([])
  // The description decides here: a picture said to show loaves takes no place, which leaves 1 and
  // 2. One said to show a woman may be whoever was quoted, so the page is refused.
  const told = (text: string) => picture('photo', [600, 0, 360, 540]).replace('name=""', `name="" descr="${text}"`)
  const beside = (text: string) => quoteOn(told(text), said('“The owls came back in May.”'), speaker)
  expect(beside('Loaves of rye').map(({ places }) => places.map(({ order }) => order))).toEqual([[1, 2]])
  expect(beside('A woman with a loaf')).toEqual([])
  const ground = told('Water').replace(
    /<a:off[^>]*><a:ext[^>]*>/,
    '<a:off x="0" y="0"/><a:ext cx="12192000" cy="6858000"/>',
  )
  expect(quoteOn(ground, said('“The owls came back in May.”'), speaker)[0]?.places.length).toBe(2)
  // Three places with a title first: the title is skipped in the check and keeps its kind, while
  // the other two become text. A closing mark at the start counts as a quotation mark too.
  const titled = quoteOn(
    placeholder('title', [40, 30, 880, 60], 'Voices'),
    said('”The owls came back in May.”'),
    speaker,
  )
  expect(titled[0]?.places.map(({ kind }) => kind)).toEqual(['title', 'text', 'text'])
  const initials = (letters: string) => words(letters, [20, 320, 40, 40])
  // AL fits Ann Lee, so the check passes over it, but it stays among the places of the design and
  // makes three.
  const withDisc = quoteOn(said('“The owls came back in May.”'), initials('AL'), speaker)
  expect(withDisc[0]?.places.length).toBe(3)
  // In turn: letters that aren't the speaker's initials, no quotation marks, no speaker, a picture
  // without a description, and a third text. Each breaks one condition of holdsQuote.
  const others = [
    [said('“The owls came back in May.”'), initials('NEW'), speaker],
    [said('The owls came back in May.'), speaker],
    [said('“The owls came back in May.”')],
    // Who is in the picture didn't say what the new slide quotes.
    [said('“The owls came back in May.”'), speaker, picture('photo', [700, 100, 200, 300])],
    [said('“The owls came back in May.”'), speaker, words('And 300 more came in June', [80, 400, 700, 40])],
  ]
  expect(others.map(shapes => quoteOn(...shapes))).toEqual([[], [], [], [], []])
})

test('what stands at the edge of each slide is no part of a quote, nor is its large mark', () => {
  const foot = [words('Owls of the north', [40, 510, 300, 20]), words('OW', [900, 510, 40, 20])]
  // The words carry no quotation marks themselves. They count as said because the large mark is a
  // leaf of its own, which is then dropped from the places.
  const shapes = [words('“', [40, 60, 40, 60]), said('The owls came back in May.'), speaker, ...foot]
  const slides = [page, page, page, sheet('sld', shapes), page].map((xml, i) => ({
    part: `s${i + 1}`,
    layout: 'layout',
    rels: {},
    grounds: [],
    xml: i === 3 ? xml : xml.replace('</p:spTree>', `${foot.join('')}</p:spTree>`),
  }))
  const [found] = readOwnQuote(new OwnSlides(sheets, slides, { cx: 12192000, cy: 6858000 }))
  // Both foot texts are on most slides and lose their places. Only the one longer than four
  // characters, at order 3, is also listed in gone; OW counts as the company's sign.
  expect([found?.places.map(({ order }) => order), found?.gone]).toEqual([[1, 2], [3]])
})

test('models hear of the page for quotes whose picture they have to bring, if its ground is one of its own', () => {
  const shapes = [picture('photo', [60, 40, 270, 430]), said('“The owls came back in May.”'), speaker]
  // The beam fills the page on one slide of five, within the third that besidePicture allows for a
  // ground of its own. The photo is the one place that isn't words.
  const found = quoteOn(picture('beam', [0, 0, 960, 540]), ...shapes)
  expect(found.map(({ places }) => places.map(({ kind, order }) => [kind, order]))).toEqual([
    [
      ['title', 2],
      ['picture', 1],
      ['text', 3],
    ],
  ])
  expect(describeDesigns(found).join('\n')).toContain('What somebody said goes on "slide 3", with a picture')
  // Without the beam no picture fills the page, so there is no ground to make it worth offering.
  expect(quoteOn(...shapes)).toEqual([])
})

test('without such a slide, quotes go where one sentence stands on a picture that no other slide has behind it', () => {
  const ground = '<p:bg><p:bgPr><a:blipFill><a:blip r:embed="photo"/></a:blipFill></p:bgPr></p:bg>'
  // The background goes in front of the shape tree, and $& puts the matched tag back after it.
  const sentence = sheet('sld', [said('Fewer barns, but better ones'), speaker]).replace('<p:spTree>', `${ground}$&`)
  const chapter = sentence.replace('Fewer barns, but better ones', 'Our barns')
  // The sentence has 28 characters, more than the 24 of longestHead, and the chapter only 9. In
  // the last deck two slides share the ground, so it belongs to neither.
  const found = [
    [page, sentence],
    [page, chapter],
    [sentence, sentence],
  ].map(inner => {
    const slides = [page, ...inner, page].map((xml, i) => {
      return { part: `s${i + 1}`, layout: 'layout', rels: { photo: 'petals.jpg' }, xml }
    })
    return readOwnQuote(new OwnSlides(sheets, slides, { cx: 12192000, cy: 6858000 })).map(({ slide }) => slide)
  })
  expect(found).toEqual([['s3'], [], []])
})
