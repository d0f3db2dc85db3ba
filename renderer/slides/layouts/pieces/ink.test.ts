/*
 * Checks which colour large words take from a template's title.
 */
import { expect, test } from 'vitest'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inLargeWords } from './ink'

test('a sentence alone on a dark page with grey points is as white as its titles, and never white for those of a band', () => {
  const dark = { ...pickDeckTheme({ theme: 'clarity' }), bg: '#000000', text: '#B0B0B0' }
  const light = { ...dark, bg: '#FFFFFF', text: '#333333' }
  const frame = { title: { x: 0, y: 0, w: 9, h: 9, color: '#FFFFFF' } } as TemplateFrame
  // The grey text takes the title's white on black. On a white page that white would vanish, so
  // the theme's own #333333 stays.
  expect([dark, light].map(theme => inLargeWords(theme, frame).text)).toEqual(['#FFFFFF', '#333333'])
})
