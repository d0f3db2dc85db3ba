import { expect, test } from 'vitest'
import { picture, placeholder, sheet, words } from '../../../../../shared/office/template.fixture'
import { describeDesigns } from './describe-designs'
import { readOwnForms } from './own-forms'

const part = (name: string, kind: string) => ({ part: name, rels: {}, xml: sheet(kind, [placeholder('title')]) })
const sheets = [{ theme: '', master: part('master', 'sldMaster'), layouts: [part('layout', 'sldLayout')] }]
const title = placeholder('title', [40, 30, 880, 60], 'Our year')

test('a slide on which people have drawn several parts alike is a design for new ones of that kind', () => {
  const figures = [0, 1, 2].flatMap(i => [
    words(`${i + 3}00`, [40 + 300 * i, 120, 280, 60]),
    words(`owls in valley ${i + 1}`, [40 + 300 * i, 200, 280, 80]),
  ])
  const [list, note] = [words('More owls', [40, 120, 800, 300]), words('All counted by night', [40, 320, 600, 30])]
  const wheels = [0, 1, 2].flatMap(i => [
    picture('wheel', [40 + 300 * i, 120, 200, 200]),
    words(`${i + 3}00`, [100 + 300 * i, 180, 80, 80]),
    words(`owls in valley ${i + 1}`, [40 + 300 * i, 340, 200, 60]),
  ])
  const steps = [1, 2, 3].flatMap(i => [
    words(`${i}`, [300 * i - 200, 200 - 40 * i, 40 * i, 40 * i], 10 + 4 * i),
    words('Listen to the owls', [300 * i - 260, 220, 280, 60]),
  ])
  const few = [list, note, words('In May', [40, 400, 200, 60])]
  const drawn = [[list], [...figures, note], [list], few, wheels, steps, [list]]
  const slides = drawn.map((shapes, i) => ({
    part: `s${i + 1}`,
    layout: 'layout',
    rels: {},
    xml: sheet('sld', [title, ...shapes]),
  }))
  const forms = readOwnForms(sheets, slides, { cx: 12192000, cy: 6858000 })
  expect(forms.map(({ slide, places }) => [slide, places.length])).toEqual([
    ['s2', 8],
    ['s5', 7],
    ['s6', 7],
  ])
  expect(describeDesigns(forms).join('\n')).toMatch(
    /have drawn "slide 2", "slide 5", "slide 6":.*\n.*\n.*"slide 2": title "Our year"(?:.*\n)+.*for each of 3 parts its number "1", text/,
  )
})
