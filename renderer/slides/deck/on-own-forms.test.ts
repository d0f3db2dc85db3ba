import { expect, test } from 'vitest'
import type { DeckSpec } from '../../../shared/slides/deck'
import type { NamedDesign, TemplateParts } from '../../../shared/slides/template'
import { onOwnForms } from './on-own-forms'

/** Each part has a short place and one for a line. */
function form(name: string, prompts: string[], more: Partial<NamedDesign> = {}): NamedDesign {
  const parts = prompts.map((_, i) => [2 * i + 1, 2 * i + 2])
  const places = prompts.flatMap((prompt, i) => [
    { kind: more.hasFigures ? ('figure' as const) : ('text' as const), order: 2 * i + 1, letters: 8, prompt },
    { kind: 'text' as const, order: 2 * i + 2, letters: 40 },
  ])
  const title = { kind: 'title' as const, order: 0, letters: 40 }
  return { name, part: 'layout', slide: name, parts, isForm: true, places: [title, ...places], ...more }
}

const designs = [
  form('figures', ['310', '4,5 %', '44'], { hasFigures: true }),
  form('steps', ['1', '2', '3', '4'], { hasFigures: true }),
  form('sides', ['Today', 'Later']),
]

test("figures, steps and two sides go on the company's own slides for such, unless their words don't fit there", () => {
  const metricsOf = (...values: string[]) => ({
    layout: 'metrics',
    title: 'Owls',
    metrics: values.map(value => ({ value, label: 'seen' })),
  })
  const steps = ['Look', 'Count', 'Report'].map(label => ({ label }))
  const columns = ['Barn', 'Wood'].map(heading => ({ heading, points: ['Mice', 'Voles'] }))
  const slides = [
    metricsOf('12', '9', '3'),
    { layout: 'pipeline', title: 'How', steps },
    { layout: 'comparison', title: 'Where', columns },
    metricsOf('12', '9', '3', '1'),
    metricsOf('12 million', '9', '3 of the old ones'),
    { ...metricsOf('12', '9', '3'), caption: 'All of May' },
  ]
  const job = { deck: { slides } as unknown as DeckSpec, template: { designs } as unknown as TemplateParts }
  const placed = onOwnForms(job).deck.slides.map(slide => {
    return slide.layout === 'design' ? [slide.design, ...(slide.places ?? []).flatMap(Object.values)] : slide.layout
  })
  expect(placed).toEqual([
    ['figures', '12', 'seen', '9', 'seen', '3', 'seen'],
    ['steps', '1', 'Look', '2', 'Count', '3', 'Report'],
    ['sides', 'Barn', 'Mice\nVoles', 'Wood', 'Mice\nVoles'],
    'metrics',
    'metrics',
    'metrics',
  ])
})
