/*
 * Lays a cover over a template with a two-field form, through the whole of layoutDeck, and checks
 * where the authors end up and which label is reported as empty.
 */
import { expect, test } from 'vitest'
import { placeholder, words } from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { design, framesOf, plain } from '../../template/template.fixture'
import { layoutDeck } from '..'

test('on a cover with a form, who speaks stands under the label that asks for it, and labels left alone are told', async () => {
  // Label and place share their left edge and stand 2 apart, near enough to be taken for one
  // field. The idx, made from x, tells the two body placeholders apart.
  const field = (label: string, x: number) => [
    words(label, [x, 400, 200, 16], 9),
    placeholder('body', [x, 418, 200, 40]).replace('type="body"', `type="body" idx="${x}"`),
  ]
  const form = [...field('CLIENT', 400), ...field('PREPARED BY', 640)]
  const title = [placeholder('ctrTitle', [40, 120, 880, 90]), placeholder('subTitle', [40, 220, 880, 60]), ...form]
  const frames = await framesOf(design('m', { ...plain, title }))
  const deck = {
    title: 'Mice',
    slides: [{ layout: 'title', title: 'Mice', subtitle: 'At night', authors: 'Anna Berg, Tom Hale' }],
  } as unknown as DeckSpec
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  const { slides, warnings } = layoutDeck(deck, pickDeckTheme(deck), new Map(), options)
  // Place and words are kept together, so one comparison covers both.
  const said = slides[0]?.els.flatMap(one =>
    one.t === 'text' ? [[one.x, one.y, one.paras.map(({ runs }) => runsText(runs)).join()]] : [],
  )
  expect(said).toContainEqual([expect.closeTo(640), expect.closeTo(418), 'Anna Berg, Tom Hale'])
  // A line that went into a field must not be set with the title's lines as well.
  expect(said?.filter(([, , text]) => text === 'Anna Berg, Tom Hale')).toHaveLength(1)
  // Stringifying escapes the quotation marks around the label, hence the backslashes in the
  // pattern.
  expect(JSON.stringify(warnings)).toMatch(/under \\"CLIENT\\":/)
})
