/*
 * Builds slides as XML, reads their placeholders back and checks what the lines in them say about
 * a place: whether one leads the rest, shares its heading with a neighbour or is broken within a
 * paragraph.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet } from '../../../../shared/office/template.fixture'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { child, rootOf } from '../nodes'
import { placeholdersOf } from '../placeholders'
import { isFirstOverRest, withBrokenLines, withLeadOfOthers } from './filled-places'

test('one line stands over all others in a place where each slide has it so', () => {
  const filledWith = (...levels: number[]) => {
    const lines = levels.map(lvl => `<a:p><a:pPr lvl="${lvl}"/><a:r><a:t>Owls</a:t></a:r></a:p>`)
    // The greedy match takes out all the fixture's own paragraphs, so that only the levels given
    // here count.
    const slide = sheet('sld', [placeholder('body').replace(/<a:p>.*<\/a:p>/, lines.join(''))])
    return placeholdersOf(child(rootOf(slide), 'cSld', 'spTree'))
  }
  expect(isFirstOverRest([...filledWith(0, 1), ...filledWith(0, 1, 1)])).toBe(true)
  // One line has nothing below it, a level of 2 is too deep, and a single slide with 0, 0, 0
  // spoils it for the good one beside it.
  const others = [filledWith(0), filledWith(0, 1, 2), [...filledWith(0, 1), ...filledWith(0, 0, 0)]]
  expect(others.map(isFirstOverRest)).toEqual([false, false, false])
})

test('of two columns, both have the heading of the one in which each slide has such', () => {
  const column = (x: number, y: number, lead?: PlaceLook['lead']) => {
    const box = { x, y, w: 400, h: 300 }
    return { kind: 'content', name: '', mark: {}, box, outer: box, levels: [], sample: '', lead } as PlaceLook
  }
  const lead = { color: '#004A99' }
  // The third begins 320 lower than the column with the heading, and less than 4 is asked for.
  const places = [column(40, 100), column(500, 100, lead), column(40, 420)]
  expect(places.map(withLeadOfOthers).map(one => one.lead)).toEqual([lead, lead, undefined])
})

test('new lines stand as close as those of the slides, where these are breaks of a paragraph', () => {
  const xml = (...paras: string[][]) => {
    const lines = paras.map(said => `<a:p>${said.map(text => `<a:r><a:t>${text}</a:t></a:r>`).join('<a:br/>')}</a:p>`)
    return sheet('sld', [placeholder('body').replace(/<a:p>.*<\/a:p>/, lines.join(''))])
  }
  // Slides are searched by the type and idx of this placeholder, so its own words don't matter.
  const [place] = placeholdersOf(child(rootOf(xml(['Owls'])), 'cSld', 'spTree'))
  const box = { x: 40, y: 100, w: 400, h: 120 }
  const look: PlaceLook = { kind: 'text', name: '', mark: {}, box, outer: box, levels: [], sample: '' }
  const areClose = (own: Partial<PlaceLook>, ...slides: string[]) => {
    const filled = slides.map(xml => ({ part: 's', layout: 'm', rels: {}, xml }))
    return !!place && !!withBrokenLines(place, filled, { ...look, ...own }).hasOneParagraph
  }
  // The address has one break and one gap between paragraphs, which is enough; the notes have one
  // break to two gaps. A slide with a single line has no say.
  const address = xml(['Mill Lane 4', 'Owlham'], ['owls@example.com'])
  const notes = xml(['Owls'], ['Bats', 'and mice'], ['Foxes'])
  expect([areClose({}, address, xml(['Owls'])), areClose({}, address, notes), areClose({}, xml(['Owls']))]).toEqual([
    true,
    false,
    false,
  ])
  // Even an empty lead counts: lines of unlike looks remain paragraphs.
  expect(areClose({ lead: {} }, address)).toBe(false)
})
