/*
 * Paints a nearly black page, puts words in a nearly black theme colour on it and expects them to
 * come out white.
 */
import { expect, test, vi } from 'vitest'
import { type LaidSlide, usualPage } from '../../../shared/slides/elements'
import { pickDeckTheme } from '../../../shared/slides/themes'
import { TextMeasurer } from '../layouts/pieces/measurer'
import { paint } from '../template/template.fixture'
import { makeLegible } from './legible'

test('dark words on a black band turn white, and not into the grey in which sources are written', async () => {
  // The grey is a real temptation: on #161616 it has a contrast of about 3.8, enough to pass a
  // limit of 3, while white has about 18. The other colours set here are as dark as the band.
  const theme = { ...pickDeckTheme({}), text: '#161616', muted: '#737373', onAccent: '#141A22', accent: '#161616' }
  const words = {
    x: 40,
    y: 200,
    w: 300,
    h: 30,
    size: 22,
    line: 30,
    nowrap: true,
    paras: [{ runs: [{ text: 'Owls see more' }] }],
  }
  const slide: LaidSlide = { theme, els: [{ t: 'text', name: 'Goal Text', ...words, color: theme.onAccent }] }
  const ground = await paint([{ t: 'rect', ...usualPage, fill: '#161616' }])
  // This DOM sets no words.
  vi.spyOn(TextMeasurer.prototype, 'width').mockReturnValue(100)
  makeLegible({ slide, theme, m: new TextMeasurer(theme), ground, tell: () => {} }, () => true)
  expect(slide.els).toMatchObject([{ color: '#FFFFFF' }])
})
