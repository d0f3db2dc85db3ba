/*
 * Checks what happens to the small elements of finished slides: a repeated footer, a date and a
 * drawn logo. The functions under test change the slides in place or report through `tell`, so the
 * tests look at the elements or count the calls afterwards. Grounds come from `paint`, which is
 * given only the shapes that lie beneath.
 */
import { expect, test, vi } from 'vitest'
import { type LaidSlide, type SlideElement, type TextElement, usualPage } from '../../../shared/slides/elements'
import { pickDeckTheme } from '../../../shared/slides/themes'
import { TextMeasurer } from '../layouts/pieces/measurer'
import { paint } from '../template/template.fixture'
import { tellOfCollisions } from './faults'
import { makeLegible } from './legible'
import { dropLoneFeet } from './lone-feet'

const theme = pickDeckTheme({})
const text = (name: string, said: string): TextElement => ({
  ...{ t: 'text', name, x: 40, y: 505, w: 300, h: 16, size: 12, line: 15, color: '#FFFFFF', nowrap: true },
  paras: [{ runs: [{ text: said }] }],
})

test.each([
  ['one page of six', 1, undefined, 0],
  ['one page of six, where it was asked for', 1, 'Owls', 1],
  ['three pages of six', 3, undefined, 3],
])('the title of the talk at the foot of %s', (_, pages, footer, left) => {
  const slides = Array.from({ length: 7 }, (_, i): LaidSlide => {
    // The first slide never has a foot, so with `pages` at 1 only the second of seven does. That
    // lone foot goes unless a footer was asked for, while three of them stay.
    const foot = i > 0 && i <= pages ? [text('Footer', 'Owls')] : []
    return { theme, els: [text('Title', i === 0 ? 'Owls' : 'Why'), ...foot] }
  })
  dropLoneFeet(slides, { title: 'Owls', footer })
  expect(slides.flatMap(({ els }) => els.filter(({ name }) => name === 'Footer'))).toHaveLength(left)
})

test("the day at a template's foot is as white as the line beside it, where other words would be dark", async () => {
  const slide: LaidSlide = { theme, els: [text('Date', '4 May'), text('Footer', 'Owls'), text('Words', 'Why')] }
  // White has a contrast of only about 2.9 on this blue, so ordinary words turn dark; the two feet
  // differ from them in name and keep their white.
  const ground = await paint([{ t: 'rect', ...usualPage, fill: '#15A3E0' }])
  // This DOM sets no words.
  vi.spyOn(TextMeasurer.prototype, 'width').mockReturnValue(100)
  makeLegible({ slide, theme, m: new TextMeasurer(theme), ground, tell: () => {} }, () => true)
  expect(slide.els.map(one => one.t === 'text' && one.color)).toEqual(['#FFFFFF', '#FFFFFF', theme.text])
})

test("the parts of a company's drawn logo lie on each other as they should, and other drawings are told of", async () => {
  const ground = await paint([])
  const toldWith = (name?: string) => {
    // Each drawing is 30 high and they start 10 apart, so they share two thirds of their area.
    // Only the name decides whether that is told.
    const els = [480, 490].map((y): SlideElement => {
      return { t: 'draw', name, kind: 'svg', code: '', x: 760, y, w: 42, h: 30 }
    })
    const tell = vi.fn()
    tellOfCollisions({ slide: { theme, els }, theme, m: new TextMeasurer(theme), ground, tell })
    return tell.mock.calls.length
  }
  expect([toldWith('Logo'), toldWith()]).toEqual([0, 1])
})
