import { countingOf } from '../../../shared/slides/counting'
import type { ColumnContent, DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import { manySlides } from '../../../shared/slides/old-pictures'
import { stretchesFor } from '../../../shared/slides/redrawn-numbers'
import type { TemplateParts } from '../../../shared/slides/template'
import { type DesignPlace, type NamedDesign, standsOnLayout } from '../../../shared/slides/template-designs'
import { agendaTitle } from '../layouts/content/agenda'
import { isChinese } from '../layouts/layout-deck'
import { isContents, isHouseAtFoot } from '../template'
import { withPartsOfLayout } from './parts-of-layout'
import { type Said, saidOn } from './said-in-parts'
import { inParts } from './texts-in-parts'

/**
 * Key figures, steps, dates, columns and requests go on the slide on which the company's people have drawn such, or on its
 * layout for them, if there is one with as many parts or a few more and their words fit there.
 */
export function onOwnForms<Job extends { deck: DeckSpec; template?: TemplateParts }>(job: Job): Job {
  // Whether its pictures suit the new words, only their writer can tell.
  const showsPicture = ({ signs, things, labelsOf, places }: NamedDesign) =>
    !!signs ||
    !!things ||
    labelsOf !== undefined ||
    places.some(({ housePicture, person, prompt }) => person || (housePicture && prompt))
  const isUsable = (one: NamedDesign) =>
    !!one.slide && !!one.parts && !one.hasBlankRow && !one.isUntold && !showsPicture(one)
  const drawn = job.template?.designs?.filter(isUsable) ?? []
  const forAgenda = drawn.filter(form => isForAgenda(form, job.template?.slides[1]?.part))
  const layouts = job.template?.designs?.filter(one => !one.slide && !isBare(one, job.template)) ?? []
  const forms = [...drawn, ...layouts.flatMap(withPartsOfLayout)]
  const forOthers = forms.filter(form => !forAgenda.includes(form))
  const { footer, title } = job.deck
  const atFoot = (old: string) => footer ?? (isHouseAtFoot(old) ? old : title)
  const { line, lineOver } = job.template ?? {}
  const hasLine = ({ subtitle }: SlideSpec) => !!line || (!!lineOver && !!subtitle)
  const slides = job.deck.slides.map(slide =>
    slide.layout === 'agenda'
      ? onOwnForm(
          { ...slide, title: slide.title || agendaTitle(isChinese(job.deck)) },
          forAgenda,
          atFoot,
          hasLine(slide),
        )
      : onOwnForm(slide, forOthers, atFoot, hasLine(slide)),
  )
  return forms.length > 0 ? { ...job, deck: { ...job.deck, slides } } : job
}

/** Most talks tell right after their cover what they are about, and count that. */
function isForAgenda({ slide, places, parts = [] }: NamedDesign, second: string | undefined): boolean {
  const promptOf = (order: number | undefined) => places.find(place => place.order === order)?.prompt ?? ''
  const title = places.find(({ kind }) => kind === 'title')?.prompt ?? ''
  const isCounted = !!countingOf(parts.map(([first]) => promptOf(first)))
  return isContents([{ text: title }]) || (slide === second && (isCounted || today.test(title)))
}

/** In a finished deck whose people never use a layout that has only places on the bare page, it would look like another's. */
function isBare({ part }: NamedDesign, template: TemplateParts | undefined): boolean {
  const { slides = [] } = template ?? {}
  const isIdle = slides.length > manySlides && slides.every(({ layout }) => layout !== part)
  const sheets = isIdle && template ? [template, ...template.others, ...(template.spare ?? [])] : []
  const layout = sheets.flatMap(({ layouts }) => layouts).find(one => one.part === part)
  return !!layout && !filled.test(layout.xml)
}

/** A shape or a place for words with a fill of its own. */
const filled = /(<\/a:(prst|cust)Geom>|<a:prstGeom [^<>]*\/>)\s*<a:(solid|grad|patt|blip)Fill/

const today = /^(today|heute|aujourd.hui|hoy|oggi|hoje|vandaag)$/i

/** Further empty parts would leave the others too wide. */
const mostSpare = 2

function onOwnForm(
  slide: SlideSpec,
  forms: NamedDesign[],
  atFoot: (old: string) => string,
  hasLine: boolean,
): SlideSpec {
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
    // Only a slide with a title of its own can do with fewer parts than it has, and no layout.
    const isWhole = form.isGrid || form.isLinked || form.drawn || isUntitled || !form.slide || standsOnLayout(form)
    const most = isWhole ? 0 : mostSpare
    if (!own || rank === undefined || said.parts.length < 2 || spare < 0 || spare > most) return []
    const others = places.filter(
      ({ order, isFoot, housePicture }) => !isFoot && !housePicture && !parts.flat().includes(order),
    )
    // Over a layout, the house's line has a box of its own.
    const subtitle = hasLine && !form.slide ? said.subtitle : undefined
    const beside =
      subtitle === undefined
        ? besideParts(said, others, hasLine)
        : besideParts({ ...said, subtitle: '' }, others, false)
    if (!beside) return []
    const texts = places.map(({ order, isFoot, letters, prompt = '' }) => {
      const foot = isFoot ? atFoot(prompt) : undefined
      if (foot !== undefined) return foot.length <= letters || foot === prompt ? foot : ''
      const part = parts.findIndex(part => part.includes(order))
      return part < 0 ? (beside.get(order) ?? '') : (own[part]?.[parts[part]?.indexOf(order) ?? 0] ?? '')
    })
    const isFitting = places.every(
      (place, i) => (texts[i] ?? '').length <= 1.2 * Math.max(place.letters, longestAt(place, form)) + 1,
    )
    const isTrue = canShow(form, place => texts[places.findIndex(({ order }) => order === place)] ?? '')
    return isFitting && isTrue
      ? { name, rank, spare, subtitle, places: texts.map((text, i) => contentOf(text, places[i], said)) }
      : []
  })
  const [best] = found.toSorted((one, other) => one.rank - other.rank || one.spare - other.spare)
  if (!best) return slide
  const { name, subtitle, places } = best
  return { layout: 'design', design: name, title, ...(subtitle && { subtitle }), places, notes, transition }
}

/**
 * Whether what is drawn there as large as its numbers would be right for these. Nobody said that key figures are the parts
 * of one whole.
 */
const canShow = ({ drawn }: NamedDesign, textOf: (place: number) => string) =>
  !drawn || (!drawn.isStack && !drawn.rings?.isPie && !!stretchesFor(drawn, textOf))

function contentOf(text: string, place: DesignPlace | undefined, { parts }: Said): ColumnContent {
  if (text && place?.kind === 'content') return { bullets: text.split('\n') }
  const { isCurrent } = parts.find(({ head }) => head === text) ?? {}
  return { ...(text && { text }), ...(isCurrent !== undefined && { isCurrent }) }
}

/** What stands in the places like this one has shown that it fits there. */
function longestAt({ order }: DesignPlace, { parts = [], places }: NamedDesign): number {
  const at = parts.map(part => part.indexOf(order)).find(at => at >= 0) ?? -1
  const alike = parts.flatMap(part => places.find(place => place.order === part[at])?.prompt ?? [])
  return Math.max(0, ...alike.map(({ length }) => length))
}

/**
 * By the order of the places that belong to no part. None where the form has other ones than the slide needs. `hasLine`: the
 * first of them is the one next to the title in which the house sums up each slide or names its subject.
 */
function besideParts({ subtitle, remark, isCaption }: Said, places: DesignPlace[], hasLine: boolean) {
  const own = places.filter(({ isOfLayout }) => !isOfLayout)
  const ofLayout = places.filter(({ isOfLayout }) => isOfLayout)
  const line = hasLine ? own.shift() : ofLayout.shift()
  const inLine = subtitle || (hasLine ? remark : '')
  const further = inLine === remark ? '' : remark
  const [place = ofLayout.toSorted((one, other) => other.letters - one.letters)[0], ...more] = own
  // Without what stood beside its parts, the page would be half empty.
  const isBare = (hasLine && !inLine) || more.length > 0 || (!further && own.some(({ isUnderParts }) => !isUnderParts))
  if (isBare || (inLine && !line) || (further && (!place || (isCaption && place.isForMessage)))) return undefined
  const texts = new Map([
    [line?.order, inLine],
    [place?.order, further],
  ])
  return places.some(one => one.isOfLayout && isLarge(one) && !texts.get(one.order)) ? undefined : texts
}

/** It holds what such a slide says or shows beside its parts, and no line of words. */
const isLarge = ({ isNeeded, letters }: DesignPlace) => !!isNeeded || letters > 160
