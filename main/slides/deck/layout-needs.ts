/*
 * Finds the layout that a written word means, and tells a place what a layout still lacks. The
 * checks run on what the readers return, not on what was written, so they ask for the readers' own
 * field names and need no other spellings. A layout without an entry in the table of requirements
 * is never at fault here.
 */
import { oneOf } from '../../../shared/basics/values'
import { type SlideLayout, slideLayouts } from '../../../shared/slides/deck'
import { hasScript } from './content'
import { type Fields, present, vocabulary } from './fields'
import type { Place } from './place'

/** Other names that models have for the layouts. */
const layoutAliases: Partial<Record<SlideLayout, string>> = {
  title: 'cover title-slide opening',
  agenda: 'outline toc contents',
  section: 'divider',
  bullets: 'content list points text',
  statement: 'big message',
  figure: 'picture photo diagram drawing video',
  image: 'fullbleed full-image background',
  'two-column': 'columns two_column twocolumn two-columns split',
  comparison: 'compare versus vs',
  cards: 'grid card features contributions',
  framework: 'roadmap architecture overview research-framework',
  metrics: 'numbers stats kpi',
  equation: 'math formula',
  chart: 'graph plot',
  pipeline: 'steps process flow method',
  timeline: 'history',
  profile: 'bio about speaker',
  papers: 'publications achievements',
  quote: 'citation',
  references: 'bibliography refs',
  end: 'thanks closing qa',
  canvas: 'free freeform free-form custom absolute blank',
}

/**
 * Real names go before aliases, so an alias can't take a word that is itself a layout's name.
 */
export const layoutNamed = (word: string) => oneOf(slideLayouts, word.toLowerCase()) ?? aliasIn(word)

/**
 * layoutNamed uses this constant only when it is called, so no call may happen while the module is
 * still loading above this line.
 */
const aliasIn = vocabulary(layoutAliases)

/**
 * One of the names is enough: a figure needs any one of its five kinds of content.
 */
export const has =
  (...names: string[]) =>
  (slide: Fields) =>
    present(slide, ...names) !== undefined
/**
 * Only the lower bound is checked, as the readers have already cut the list to its upper one. They
 * also drop incomplete entries first: two cards, one without a title, are too few.
 */
const hasTwo = (name: string) => (slide: Fields) => Array.isArray(slide[name]) && slide[name].length >= 2
const steps = [has('steps'), 'steps [{label, text}] are needed'] as const

/**
 * The texts are given to place.fault as they stand. A chart has no entry, since its reader gives
 * nothing at all without a readable chart.
 */
const requirements: Partial<Record<SlideLayout, (readonly [isMet: (slide: Fields) => boolean, text: string])[]>> = {
  agenda: [[has('items'), 'items are needed (the parts of the talk)']],
  bullets: [[({ bullets }) => Array.isArray(bullets) && bullets.length > 0, 'bullets are needed']],
  statement: [[has('statement'), 'a statement is needed']],
  figure: [[has('image', 'video', 'svg', 'mermaid', 'html'), 'one of image, video, svg, mermaid or html is needed']],
  image: [[has('image', 'video'), 'an image or a video is needed']],
  comparison: [[hasTwo('columns'), 'two or three columns are needed']],
  cards: [[hasTwo('cards'), 'two to six cards are needed']],
  framework: [
    [has('goal'), 'a goal (the aim or the key question) is needed'],
    [hasTwo('parts'), 'two to four parts are needed'],
  ],
  profile: [[has('name'), 'a name is needed']],
  papers: [[has('items'), 'items are needed']],
  table: [[has('rows'), 'rows are needed']],
  metrics: [[has('metrics'), 'metrics [{value, label}] are needed']],
  equation: [[has('equation'), 'an equation (LaTeX) is needed']],
  timeline: [steps],
  pipeline: [steps],
  quote: [[has('quote'), 'a quote is needed']],
  references: [[has('items'), 'items are needed']],
  html: [
    [has('html'), 'html is needed (the whole page)'],
    [({ html }) => !hasScript(String(html)), 'no scripts — the page is drawn once, as it is'],
  ],
  canvas: [[has('elements'), 'elements are needed (each {type, x, y, w, h, …})']],
}

/** Says what a layout can't do without. */
export function tellLacks(layout: SlideLayout, slide: Fields, place: Place): void {
  // Every unmet need is told, not just the first.
  for (const [isMet, text] of requirements[layout] ?? []) if (!isMet(slide)) place.fault(text)
}
