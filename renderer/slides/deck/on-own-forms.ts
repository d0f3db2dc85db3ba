import type { DeckSpec, SlideOf, SlideSpec } from '../../../shared/slides/deck'
import type { NamedDesign, TemplateParts } from '../../../shared/slides/template'

/**
 * Key figures, steps and two sides go on the slide on which the company's people have drawn such, if there is one with as
 * many parts or a few more and their words fit there.
 */
export function onOwnForms<Job extends { deck: DeckSpec; template?: TemplateParts }>(job: Job): Job {
  const forms = job.template?.designs?.filter(({ slide, parts }) => slide && parts) ?? []
  const slides = job.deck.slides.map(slide => onOwnForm(slide, forms))
  return forms.length > 0 ? { ...job, deck: { ...job.deck, slides } } : job
}

/** Further empty parts would leave the others too wide. */
const mostSpare = 2

function onOwnForm(slide: SlideSpec, forms: NamedDesign[]): SlideSpec {
  const { title = '', kicker, notes, transition, build } = slide
  const caption = 'caption' in slide ? slide.caption : undefined
  const found = forms.flatMap(form => {
    const { name, parts = [], places: all } = form
    const [, ...places] = all
    const said = partsFor(slide, form)
    const spare = parts.length - (said?.length ?? 0)
    const others = places.filter(({ order }) => !parts.flat().includes(order))
    const [remark = '', ...more] = [caption, kicker].flatMap(text => text ?? [])
    if (!said || said.length < 2 || spare < 0 || spare > mostSpare || more.length > 0) return []
    // Without what stood below its parts, the page would be half empty.
    if (others.length !== (remark ? 1 : 0)) return []
    const texts = places.map(({ order }) => {
      const part = parts.findIndex(part => part.includes(order))
      return part < 0 ? remark : (said[part]?.[parts[part]?.indexOf(order) ?? 0] ?? '')
    })
    const isFitting = places.every(({ letters }, i) => (texts[i] ?? '').length <= 1.2 * letters + 1)
    return isFitting ? { name, spare, places: texts.map(text => (text ? { text } : {})) } : []
  })
  const [best] = found.toSorted((one, other) => one.spare - other.spare)
  if (!best || build) return slide
  return { layout: 'design', design: best.name, title, places: best.places, notes, transition }
}

/** What each part says, place by place. None where the company's parts are of another kind. */
function partsFor(slide: SlideSpec, { parts = [], places, hasFigures }: NamedDesign): string[][] | undefined {
  const firsts = parts.flatMap(([first]) => places.filter(({ order }) => order === first))
  const prompts = firsts.map(({ prompt = '' }) => prompt)
  const size = parts[0]?.length ?? 0
  const hasDigits = (prompt: string) => /\p{Nd}/u.test(prompt)
  const areCounted = prompts.every((prompt, i) => Number(prompt) === i + 1)
  const areSides = parts.length === 2 && size === 2 && !hasFigures && !prompts.some(hasDigits)
  // Dates have digits, too.
  const isOfFigures = hasFigures && firsts.some(({ kind }) => kind === 'figure') && prompts.every(hasDigits)
  const areFigures = isOfFigures && size === 2 && !areCounted
  if (slide.layout === 'metrics') return areFigures ? figures(slide) : undefined
  if (slide.layout === 'timeline' || slide.layout === 'pipeline') return areCounted ? steps(slide, size) : undefined
  return slide.layout === 'comparison' && areSides ? sides(slide) : undefined
}

function figures({ metrics }: SlideOf<'metrics'>): string[][] | undefined {
  const isPlain = metrics.every(({ label, note }) => label && !note)
  return isPlain ? metrics.map(({ value, label = '' }) => [value, label]) : undefined
}

/** Besides its number. */
function steps({ steps }: SlideOf<'timeline' | 'pipeline'>, size: number): string[][] | undefined {
  const isFull = steps.every(({ text }) => (size === 3 ? text : size === 2 && !text))
  return isFull ? steps.map(({ label, text = '' }, i) => [`${i + 1}`, label, text]) : undefined
}

function sides({ columns }: SlideOf<'comparison'>): string[][] | undefined {
  const isHeaded = columns.length === 2 && columns.every(({ heading }) => heading)
  return isHeaded ? columns.map(({ heading = '', points }) => [heading, points.join('\n')]) : undefined
}
