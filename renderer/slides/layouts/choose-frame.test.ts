/*
 * Checks when a sentence alone gets the talk's name as its title: once it does, once the slide
 * keeps its own, and three times it stays without.
 */
import { expect, test } from 'vitest'
import type { SlideSpec } from '../../../shared/slides/deck'
import type { TemplateFrame, TemplateFrames } from '../../../shared/slides/template-frames'
import { headedByTalk } from './choose-frame'

/**
 * At 0.55 × 28 = 15.4 a letter, 480 holds 31 letters: "Owls" fits, the 43 of the long name don't.
 */
const title = { x: 240, y: 20, w: 480, h: 60, size: 28 }
const page = (role: TemplateFrame['role']): TemplateFrame => ({ part: role, name: '', role, title, under: [] })
const content = { ...page('content'), isBanded: true }
const statement: SlideSpec = { layout: 'statement', statement: 'Owls are never late.' }

test.each<[string, string | undefined, SlideSpec, object, string?]>([
  ['an empty ribbon', 'Owls', statement, {}],
  ['a title of its own', 'Why', { ...statement, title: 'Why' }, {}],
  ['a long name of the talk', undefined, statement, {}, 'Why owls fly at night and mice stay at home'],
  ['a page for sentences', undefined, statement, { sentence: page('section') }],
  ['a ribbon that goes', undefined, statement, { content: page('content') }],
])('over a sentence alone: %s', (_, heading, slide, pages, talk = 'Owls') => {
  // With no section or sentence page given, the choice falls back to `content`, which the heading
  // requires.
  const frames = { content, ...pages } as unknown as TemplateFrames
  expect(headedByTalk(slide, talk, frames).title).toBe(heading)
})
