/*
 * Checks how withOneFoot picks one foot line for the deck and writes it into the matching place of
 * design slides.
 */
import { expect, test } from 'vitest'
import type { SlideSpec } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { withOneFoot } from './house-feet'

const placeAt = (kind: PlaceLook['kind'], box: Box): PlaceLook => ({
  kind,
  name: '',
  mark: {},
  box,
  outer: box,
  levels: [],
  sample: '',
})
const foot = { x: 20, y: 510, w: 700, h: 20 }
/**
 * The foot is third here but second in a slide's places, since the title is not counted there.
 */
const places = [
  placeAt('title', { x: 20, y: 20, w: 700, h: 60 }),
  placeAt('text', { x: 20, y: 100, w: 700, h: 300 }),
  placeAt('text', foot),
]
const designs = {
  filled: new Map([['slide 2', { frame: { part: '', name: '', role: 'content' as const, under: [] }, places }]]),
}
const filled = (...texts: string[]): SlideSpec => ({
  layout: 'design',
  design: 'slide 2',
  title: 'Owls',
  places: texts.map(text => ({ text })),
})

test('all slides have at their foot what the model wrote there on some', () => {
  const slides = [
    filled('One', 'Talk | Bo Berg'),
    filled('Two'),
    filled('Three', 'Talk'),
    filled('Four', 'Source: Lee and others, 2025'),
  ]
  // The first text wins because it contains the deck's title. It fills the missing foot and
  // replaces the one that only repeats the title, while the source line stays.
  const made = withOneFoot({ title: 'Talk', slides }, designs, foot)
  const feet = made.slides.map(slide => slide.layout === 'design' && slide.places?.[1])
  const usual = { text: 'Talk | Bo Berg' }
  expect([made.footer, feet]).toEqual([usual.text, [usual, usual, usual, { text: 'Source: Lee and others, 2025' }]])
  // The usual page would have the title there.
  const silent = withOneFoot({ title: 'Talk', slides: [filled('One')] }, designs, foot)
  // With nothing written at the foot and no words in the template's, the deck's title is used.
  expect(silent).toEqual({ slides: [filled('One', 'Talk')], footer: 'Talk' })
  const none = { ...foot, words: '' }
  expect(withOneFoot({ title: 'Talk', slides: [filled('One')] }, designs, none)).toEqual({ slides: [filled('One')] })
})
