import { countingOf } from '../../../shared/slides/counting'
import type { DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import type { TemplateParts } from '../../../shared/slides/template'
import type { DesignPlace, NamedDesign } from '../../../shared/slides/template-designs'
import { isDay } from '../layouts/values/dates'

/**
 * Key figures, steps, dates, columns and requests go on the slide on which the company's people have drawn such, if there is
 * one with as many parts or a few more and their words fit there.
 */
export function onOwnForms<Job extends { deck: DeckSpec; template?: TemplateParts }>(job: Job): Job {
  // Whether its pictures suit the new words, only their writer can tell.
  const forms = job.template?.designs?.filter(({ slide, parts, signs }) => slide && parts && !signs) ?? []
  const atFoot = job.deck.footer ?? job.deck.title
  const slides = job.deck.slides.map(slide => onOwnForm(slide, forms, atFoot, !!job.template?.line))
  return forms.length > 0 ? { ...job, deck: { ...job.deck, slides } } : job
}

/** Further empty parts would leave the others too wide. */
const mostSpare = 2

function onOwnForm(slide: SlideSpec, forms: NamedDesign[], atFoot: string, hasLine: boolean): SlideSpec {
  const said = saidOn(slide)
  if (!said || slide.build) return slide
  const { title = '', notes, transition } = slide
  const found = forms.flatMap(form => {
    const { name, parts = [] } = form
    const places = form.places.filter(({ kind }) => kind !== 'title')
    const isUntitled = places.length === form.places.length
    if (title && isUntitled && !form.hasRoomForTitle) return []
    const { rank, texts: own } = inParts(said, form) ?? {}
    const spare = parts.length - said.parts.length
    // Only a slide with a title of its own can do with fewer parts than it has.
    const most = form.isGrid || isUntitled ? 0 : mostSpare
    if (!own || rank === undefined || said.parts.length < 2 || spare < 0 || spare > most) return []
    const beside = besideParts(
      said,
      places.filter(({ order, isFoot, housePicture }) => !isFoot && !housePicture && !parts.flat().includes(order)),
      hasLine,
    )
    if (!beside) return []
    const texts = places.map(({ order, isFoot, letters }) => {
      if (isFoot) return atFoot.length <= letters ? atFoot : ''
      const part = parts.findIndex(part => part.includes(order))
      return part < 0 ? (beside.get(order) ?? '') : (own[part]?.[parts[part]?.indexOf(order) ?? 0] ?? '')
    })
    const isFitting = places.every(
      (place, i) => (texts[i] ?? '').length <= 1.2 * Math.max(place.letters, longestAt(place, form)) + 1,
    )
    return isFitting ? { name, rank, spare, places: texts.map(text => (text ? { text } : {})) } : []
  })
  const [best] = found.toSorted((one, other) => one.rank - other.rank || one.spare - other.spare)
  return best ? { layout: 'design', design: best.name, title, places: best.places, notes, transition } : slide
}

/** What stands in the places like this one has shown that it fits there. */
function longestAt({ order }: DesignPlace, { parts = [], places }: NamedDesign): number {
  const at = parts.map(part => part.indexOf(order)).find(at => at >= 0) ?? -1
  const alike = parts.flatMap(part => places.find(place => place.order === part[at])?.prompt ?? [])
  return Math.max(0, ...alike.map(({ length }) => length))
}

/**
 * By the order of the places that belong to no part. None where the form has other ones than the slide needs. `hasLine`: the
 * first of them is the one under the title in which the house sums up each slide.
 */
function besideParts({ subtitle, remark }: Said, places: DesignPlace[], hasLine: boolean) {
  const own = places.filter(({ isOfLayout }) => !isOfLayout)
  const ofLayout = places.filter(({ isOfLayout }) => isOfLayout)
  const line = hasLine ? own.shift() : ofLayout.shift()
  const inLine = subtitle || (hasLine ? remark : '')
  const further = inLine === remark ? '' : remark
  const [place = ofLayout.toSorted((one, other) => other.letters - one.letters)[0], ...more] = own
  // Without what stood beside its parts, the page would be half empty.
  const isBare = (hasLine && !inLine) || more.length > 0 || (!further && own.some(({ isUnderParts }) => !isUnderParts))
  if (isBare || (inLine && !line) || (further && !place)) return undefined
  return new Map([
    [line?.order, inLine],
    [place?.order, further],
  ])
}

/** What a slide of a general layout says, part by part. */
interface Said {
  kind: 'figures' | 'steps' | 'dates' | 'sides' | 'cards'
  parts: { head: string; text: string; note?: string }[]
  subtitle: string
  remark: string
}

function saidOn(slide: SlideSpec): Said | undefined {
  const remarks = [slide.kicker, 'caption' in slide && slide.caption].flatMap(text => text || [])
  const [remark = ''] = remarks
  const { subtitle = '' } = slide
  const asSaid = (kind: Said['kind'], parts: Said['parts']) =>
    remarks.length < 2 ? { kind, parts, subtitle, remark } : undefined
  if (slide.layout === 'metrics') {
    const parts = slide.metrics.map(({ value, label = '', note }) => ({ head: value, text: label, note }))
    return parts.every(({ text }) => text) ? asSaid('figures', parts) : undefined
  }
  if (slide.layout === 'timeline' || slide.layout === 'pipeline') {
    const parts = slide.steps.map(({ label, text = '' }) => ({ head: label, text }))
    return asSaid(parts.every(({ head }) => hasDigits(head)) ? 'dates' : 'steps', parts)
  }
  if (slide.layout === 'comparison') {
    const parts = slide.columns.map(({ heading = '', points }) => ({ head: heading, text: points.join('\n') }))
    return parts.every(({ head }) => head) ? asSaid('sides', parts) : undefined
  }
  if (slide.layout !== 'cards' || slide.cards.some(({ tag, image }) => image || (tag && !/^\d+$/.test(tag))))
    return undefined
  return asSaid(
    'cards',
    slide.cards.map(({ title, text = '' }) => ({ head: title, text })),
  )
}

const hasDigits = (text: string) => /\p{Nd}/u.test(text)

/** The parts' texts, place by place, and how well the form goes with them. None where it is for something else. */
function inParts({ kind, parts: said }: Said, form: NamedDesign): { rank: number; texts: string[][] } | undefined {
  const { parts = [], places } = form
  const own = parts.map(part => part.flatMap(order => places.find(place => place.order === order) ?? []))
  const promptsAt = (at: number) => own.map(part => part[at]?.prompt ?? '')
  const firsts = promptsAt(0)
  const size = own[0]?.length ?? 0
  const counting = countingOf(firsts)
  const begins = counting ? 'counts' : beginningsOf(firsts, form)
  if (kind === 'figures') {
    const notes = said.filter(({ note }) => note).length
    const isFitting = begins === 'figures' && notes === (size === 3 ? said.length : 0)
    return isFitting ? { rank: 0, texts: said.map(({ head, text, note = '' }) => [head, text, note]) } : undefined
  }
  if (form.isChain && kind !== 'steps' && kind !== 'dates') return undefined
  if (counting && kind !== 'sides') {
    const texts = counted(said, counting, size, promptsAt(1))
    return texts && { rank: form.isChain ? 1 : 2, texts }
  }
  const texts = said.map(({ head, text }) => [head, text])
  // Between the date and what happens then, many have a name or a place.
  if (kind === 'dates' && begins === 'dates' && size === 3 && said.every(({ text }) => text))
    return { rank: 1, texts: said.map(({ head, text }) => [head, '', text]) }
  if (!said.every(({ text }) => text)) return undefined
  if (size === 1 && kind === 'cards') return { rank: 3, texts: said.map(({ head, text }) => [`${head}\n${text}`]) }
  if (size !== 2) return undefined
  if (kind === 'dates' && begins === 'dates') return { rank: 0, texts }
  const isOfColumns = kind === 'sides' ? parts.length === said.length : said.length > 2
  return begins === 'heads' && isOfColumns ? { rank: form.isChain ? 1 : 3, texts } : undefined
}

/** What the house has over the texts of such a slide. */
function beginningsOf(prompts: string[], { hasFigures }: NamedDesign): 'figures' | 'dates' | 'heads' | 'quotes' {
  if (prompts.every(isDay)) return 'dates'
  if (prompts.some(prompt => /^["\p{Pi}„「『]/u.test(prompt))) return 'quotes'
  // "Week 1", "Week 2"
  const [first = '', ...others] = prompts.map(prompt => prompt.replace(/\p{Nd}+/gu, ''))
  const areStages = /\p{L}/u.test(first) && others.every(other => other === first)
  if (!prompts.every(hasDigits) || areStages) return 'heads'
  return hasFigures ? 'figures' : prompts.length > 2 ? 'dates' : 'heads'
}

/** A heading may have a place of its own or stand over the text in one. */
function counted(
  said: Said['parts'],
  numberOf: (i: number) => string,
  size: number,
  prompts: string[],
): string[][] | undefined {
  const areBoth = prompts.every(prompt => prompt.includes('\n'))
  const withTexts = said.filter(({ text }) => text).length
  if (size === 3 && withTexts === said.length) return said.map(({ head, text }, i) => [numberOf(i), head, text])
  if (size !== 2 || withTexts !== (areBoth ? said.length : 0)) return undefined
  return said.map(({ head, text }, i) => [numberOf(i), [head, text].filter(Boolean).join('\n')])
}
