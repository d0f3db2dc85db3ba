/*
 * Runs a short deck through `HouseTitles` to see when an empty column under the title earns a
 * warning: slides in a design are counted as filling it or not, and a plain slide is noted as
 * bare.
 */
import { expect, test } from 'vitest'
import type { SlideSpec } from '../../../../shared/slides/deck'
import type { DesignFrame, PlaceLook } from '../../../../shared/slides/template-designs'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { TextMeasurer } from '../pieces/measurer'
import { HouseTitles } from './house-titles'

test('a slide is told whose column under the title stays empty, where others say something there', () => {
  const [title, text, body] = [
    { x: 40, y: 80, w: 220, h: 160 },
    { x: 40, y: 260, w: 220, h: 190 },
    { x: 330, y: 80, w: 580, h: 400 },
  ]
  const places = [title, text, body].map(box => ({ look: { box } }))
  // The title ends at 260, before the body at 330, and the text box fits between them lower down,
  // so it is found as the column.
  const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title, body, places, under: [] }
  const look = (kind: PlaceLook['kind'], box: PlaceLook['box']) => ({ kind, box, outer: box }) as PlaceLook
  const design: DesignFrame = { frame: content, places: [look('title', title), look('text', text)] }
  const points: SlideSpec = { layout: 'bullets', title: 'Owls', bullets: ['They hunt by night'] }
  const saying = (text: string): SlideSpec => ({ layout: 'design', design: 'a', title: 'Owls', places: [{ text }] })
  const toldOf = (words: string) => {
    const titles = new HouseTitles({ fonts: { head: {}, body: {} }, content }, [], new TextMeasurer(pickDeckTheme({})))
    // Numbering starts at 2 because the first slide is passed over. Two filled columns are the
    // fewest that outweigh one bare slide.
    for (const number of [2, 3]) titles.on(saying(words), number, 0, design)
    titles.on(points, 4, 0, undefined)
    return titles.warnings
  }
  expect(toldOf('They are counted in May')).toEqual([expect.stringMatching(/^slide 4: the text under the title/)])
  // Empty text doesn't count as filled, so slide 4 has no others to be compared with.
  expect(toldOf('')).toEqual([])
})
