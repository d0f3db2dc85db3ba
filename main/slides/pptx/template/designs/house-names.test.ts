/*
 * Builds decks of four slides that differ in the text beside the cover's title, the layout's text
 * and the other slides, and checks which texts houseNames takes for the company's name.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet, words } from '../../../../../shared/office/template.fixture'
import { houseNames } from './house-names'
import { OwnSlides } from './own-slides'

/** A cover with this line beside its title, and what its layout and the other slides say. */
function namesWith(line: string, { layout = '', inner = '', last = '' }: Record<string, string> = {}): string[] {
  const part = (xml: string) => ({ part: 'a', rels: {}, xml })
  const textIn = (said: string) => words(said, [40, 40, 300, 40])
  const drawn = part(sheet('sldLayout', [textIn(layout)]))
  // The line stands on the cover only. As inner fills two of the three other slides, it passes the
  // share of 0.6, since 2 > 1.8, while last alone does not.
  const slides = [line, inner, inner, last].map(said => ({
    ...part(sheet('sld', [placeholder('title', undefined, 'Owls'), textIn(said)])),
    layout: 'a',
  }))
  const sheets = [{ theme: '', master: part(sheet('sldMaster', [])), layouts: [drawn] }]
  return houseNames(new OwnSlides(sheets, slides, { cx: 12192000, cy: 6858000 }))
}

test("the name beside a cover's title is the company's where other pages or its address tell so", () => {
  const own = [
    namesWith('Owl Valley Trust', { layout: 'OWL VALLEY TRUST | Homes for owls' }),
    namesWith('Owl Valley Trust', { inner: 'Owl Valley Trust, report to the board' }),
    namesWith('Owl Valley Trust', { last: 'ann@owlvalley.example' }),
    namesWith('OVT', { last: 'OVT' }),
  ]
  // In the third case "owlvalley" begins the name and has 9 of its 14 letters, more than the 0.4
  // needed.
  expect(own).toEqual([...Array(3).fill(['Owl Valley Trust']), ['OVT']])
  const others = [
    namesWith('For the friends of owls'),
    namesWith('Ann Novak', { last: 'Ann Novak' }),
    namesWith('Prof. Dr. Ann Novak, head of the board', { last: 'Prof. Dr. Ann Novak, head of the board' }),
    namesWith('Spring meeting', { inner: 'Spring meeting' }),
    namesWith('Spring 2026', { last: 'Spring 2026' }),
  ]
  // The first has no support elsewhere, the next two name a speaker, and the spring texts are
  // dropped as the talk's own before any support counts.
  expect(others).toEqual(Array(5).fill([]))
})
