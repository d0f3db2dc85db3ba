/*
 * Checks how the title size of a template limits the large words of a slide. Each case builds a
 * template with a title of the given size, lays out one slide in it and compares the size of one
 * named element: a lone statement follows a title of 60 but stops at 44 when the title is 30.
 */
import { expect, test } from 'vitest'
import { placeholder } from '../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../shared/slides/deck'
import { usualPage } from '../../../shared/slides/elements'
import { pickDeckTheme } from '../../../shared/slides/themes'
import { inThemeOf } from '../deck/template-theme'
import { design, framesOf } from '../template/template.fixture'
import { layoutDeck } from '.'

test.each([
  ['Statement', { layout: 'statement', statement: 'Mice dig.' }, 60, 60],
  ['Quote', { layout: 'quote', quote: 'They dig all night, and nobody in this house hears them.' }, 60, 60],
  ['Statement', { layout: 'statement', statement: 'Mice dig.' }, 30, 44],
  ['Column', { layout: 'two-column', title: 'Mice', left: { text: 'Dig.' }, right: { text: 'Eat.' } }, 20, 18],
])(
  'a %s is no smaller than large titles where it is alone, and smaller than small ones beside other words',
  async (name, slide, size, expected) => {
    // Office files give font sizes in hundredths of a point, so a size of 60 is written as 6000.
    const title = placeholder('title', [40, 20, 880, 90], 'Title').replace('<a:r>', `<a:r><a:rPr sz="${size}00"/>`)
    const frames = await framesOf(design('m', { obj: [title, placeholder('body')] }))
    const deck = { title: 'Mice', slides: [slide] } as unknown as DeckSpec
    const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
    const [laid] = layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides
    expect(laid?.els.find(one => one.name === name)).toMatchObject({ size: expected })
  },
)
