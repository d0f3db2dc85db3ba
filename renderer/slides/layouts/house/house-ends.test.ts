/*
 * Checks when asHouseEnd rewrites a deck's first slide as a title page or its last as an end page,
 * and when it hands back the very same object. The shared cover has no texts, so first slides are
 * decided by comparing title sizes.
 */
import { expect, test } from 'vitest'
import type { SlideSpec } from '../../../../shared/slides/deck'
import type { DesignFrame, PlaceLook } from '../../../../shared/slides/template-designs'
import type { TemplateFrame, TemplateFrames } from '../../../../shared/slides/template-frames'
import { asHouseEnd } from './house-ends'

/**
 * Cover, end and the designs below share this part, which is how a design slide is recognised as
 * standing on the company's own page.
 */
const frame: TemplateFrame = { part: 'title', name: '', role: 'cover', under: [] }
const box = { x: 40, y: 40, w: 800, h: 200 }
const frames: TemplateFrames = {
  fonts: { head: {}, body: {} },
  content: { ...frame, part: 'page', role: 'content' },
  cover: { ...frame, title: { ...box, size: 110 } },
  end: { ...frame, role: 'end' },
}
const placeOf = (kind: PlaceLook['kind'], size: number) =>
  ({ kind, name: '', mark: {}, box, outer: box, sample: '', levels: [{ size }] }) as PlaceLook
const designOf = (size: number): DesignFrame => ({ frame, places: [placeOf('title', size), placeOf('text', 20)] })

test('a cover in the layout on which the company sets larger titles is set as its own', () => {
  const slide: SlideSpec = { layout: 'design', design: 'Title', title: 'Owls', places: [{ text: 'Spring\nAnn' }] }
  const first = { isFirst: true, isLast: false }
  // The cover's 110 is above 1.4 × 40 = 56, so the slide is rewritten, and the two lines of its
  // place become subtitle and authors.
  expect(asHouseEnd(slide, first, frames, designOf(40))).toMatchObject({
    layout: 'title',
    title: 'Owls',
    subtitle: 'Spring',
    authors: 'Ann',
  })
  // Here the bar is 1.4 × 100 = 140, which 110 does not reach.
  expect(asHouseEnd(slide, first, frames, designOf(100))).toBe(slide)
})

// Each case gives a slide and the contact text expected, or undefined where it must stay as it is.
// In the first, the second heading and its points would make one line of 60 characters; only under
// 50 are they joined, so each gets its own. The repeated question has 200 characters, over the 160
// allowed once a line is longer than 70.
test.each<[SlideSpec, string | undefined]>([
  [
    {
      layout: 'two-column',
      title: 'Questions?',
      leftTitle: 'Helpline',
      left: { text: 'Monday to Friday' },
      rightTitle: 'Next sessions',
      right: { bullets: ['Bendigo on 24 March', 'Geelong on 31 March'] },
    },
    'Helpline\nMonday to Friday\n**Next sessions**\nBendigo on 24 March\nGeelong on 31 March',
  ],
  [
    { layout: 'bullets', title: 'Sign up', subtitle: 'All welcome', bullets: ['By May'], kicker: 'ann@example.org' },
    'By May\nann@example.org',
  ],
  [{ layout: 'bullets', title: 'Three decisions', bullets: ['Buy it'] }, undefined],
  [{ layout: 'bullets', title: 'Questions?', bullets: ['Why? '.repeat(40)] }, undefined],
  [{ layout: 'bullets', title: 'Thanks', bullets: ['To all'], mermaid: 'flowchart LR' }, undefined],
  [{ layout: 'design', design: 'Thanks', title: 'Thanks', html: '<b>To all</b>' }, undefined],
  [{ layout: 'two-column', title: 'Thanks', left: { image: 'i1' }, right: { text: 'To all' } }, undefined],
])('a last slide of thanks, questions or an address takes the last page of the house: %j', (slide, contact) => {
  const last = asHouseEnd(slide, { isFirst: false, isLast: true }, frames, undefined)
  if (contact) expect(last).toMatchObject({ layout: 'end', title: slide.title, subtitle: slide.subtitle, contact })
  else expect(last).toBe(slide)
})

test('what was written into several places or paragraphs of the last page stays apart there', () => {
  const places = [{ text: 'Ann\nann@example.org' }, { text: 'Owl Ltd\nWood Lane 4' }]
  const slide: SlideSpec = { layout: 'design', design: 'Thanks', title: 'Thank you', places }
  const last = { isFirst: false, isLast: true }
  // Two places on the end page's own part count as separate, so the slide is kept; with one place
  // left it is converted.
  expect(asHouseEnd(slide, last, frames, designOf(40))).toBe(slide)
  expect(asHouseEnd({ ...slide, places: places.slice(1) }, last, frames, designOf(40)).layout).toBe('end')
  // A blank line inside a single place separates paragraphs and has the same effect as a second
  // place.
  const parted = { ...slide, places: [{ text: 'Owl Ltd\n\nAnn\nann@example.org' }] }
  expect(asHouseEnd(parted, last, frames, designOf(40))).toBe(parted)
})

test('on a last page where a long title would be lost, only thanks stand', () => {
  const [last, end] = [
    { isFirst: false, isLast: true },
    { ...frame, role: 'end' as const, isForFewWords: true },
  ]
  // The title gives no thanks, so only the address in the kicker could qualify this slide, and
  // isForFewWords rules that out.
  const asked: SlideSpec = { layout: 'bullets', title: 'What comes next', bullets: ['By May'], kicker: 'a@example.org' }
  expect(asHouseEnd(asked, last, { ...frames, end }, undefined)).toBe(asked)
  expect(asHouseEnd({ ...asked, title: 'Thanks' }, last, { ...frames, end }, undefined).layout).toBe('end')
})
