/*
 * Tells the model about a template's own pages in two ways: as lines of text with what each place
 * takes, and as one picture of them all. Both rest on the slides window, whose results are kept
 * for the life of the module by the template's `ref`, so later questions about the same file need
 * no second drawing. Either can be null when drawing fails or takes too long, and callers must get
 * by without it.
 */
import { ellipsize, oneLine } from '../../../shared/basics/values'
import type { PagePlace, TemplatePage } from '../../../shared/slides/template-pages'
import type { SentLook } from '../../chat'
import type { SentFile } from '../sent-files'
import type { SlidesContext } from '../tool-context'
import { drawOverview } from '../window/draw-deck'
import { SeenTemplates, type TemplateSources } from './seen-templates'

/**
 * One store for all turns. Since a failed look is kept as null like any other result, the same
 * file isn't drawn again until newer ones push it out.
 */
const facts = new SeenTemplates((window, template) => window.queueSlidesJob('template:facts', { template }))

/** None of a template that can't be drawn. */
export const factsOf = (template: SentFile, sources: TemplateSources) => facts.see(template, sources, 60_000)

/** For the model: one line for each page, after what to do with them. */
export function describePages(pages: TemplatePage[]): string[] {
  // The cover is there by its layout's name, too.
  const told = pages.filter(({ part }, i) => pages.findIndex(other => other.part === part) === i)
  // Without pages the instructions are left out as well, as they would explain lines that aren't
  // there.
  return told.length > 0 ? [howToFill, ...told.map(lineFor)] : []
}

/**
 * This explains the format that `lineFor` and `told` write, with its quotes, brackets and the word
 * "foot", so a change to either of them needs one here.
 */
const howToFill = `  Its own pages, which look best for all that they fit: {layout: "design", design: the page's name, title, places}. places has what goes into each place after the title, in the order told below. In quotes stands what they say now, and none of it stays; in brackets, about how many letters fit. Fill every place, also the small ones, and take another page where you have more or fewer parts; only what stands at the foot may be "". A text takes words, whose lines ("\\n") look as the old ones do, or a list of points, which all look alike and may be {text, sub: [points]}, and a picture {image}, as does a text that only asks for one, such as a logo. In place of a large text, a picture, a chart or a table goes {chart}, {table}, {image}, {svg}, {html}, or another layout without its title: {layout: "timeline", steps}.`

/**
 * A page "Goals" with a title of 40 letters and a picture reads: - "Goals": title (40) · picture
 * (300 × 50 px).
 */
const lineFor = ({ name, places }: TemplatePage) =>
  `  - ${JSON.stringify(name)}: ${places.map(told).join(' · ') || 'nothing but its picture'}`

/**
 * Pictures, charts and tables are told by size, all else by letters. The old words win over "of
 * one line", and "foot" replaces the kind. A text that says "Our goals" and has details gives:
 * text "Our goals" (120) as [{text: heading, sub: [points]}].
 */
function told({ kind, says, letters, isLine, hasDetails, box, isFoot }: PagePlace): string {
  if (kind === 'picture' || kind === 'chart' || kind === 'table')
    return `${kind} (${Math.round(box.w)} × ${Math.round(box.h)} px)`
  const words = says ? ` ${JSON.stringify(ellipsize(oneLine(says), 40))}` : isLine ? ' of one line' : ''
  return `${isFoot ? 'foot' : kind}${words} (${letters})${hasDetails && kind === 'text' ? ' as [{text: heading, sub: [points]}]' : ''}`
}

type LookSources = Pick<SlidesContext, 'window' | 'templates' | 'attachments' | 'look'>

/**
 * Apart from `facts`, as it keeps pictures and not data; each of the two has its own limit on how
 * many templates stay.
 */
const overviews = new SeenTemplates(drawOverview)

/** The newest template's pages, for a model that sees: names and numbers don't tell it which of them suits a slide. */
export async function templateLook(sources: LookSources, limitMs = 10_000): Promise<SentLook | undefined> {
  const template = sources.templates.at(-1)
  // Checked first, so the window isn't opened for a model that gets no pictures.
  if (!template || !sources.look) return undefined
  // A drawing that takes longer than the limit goes on in the background, and the next call for
  // this template can have it.
  const jpeg = await overviews.see(template, sources, limitMs)
  const text = `[Tavrin: how the pages of ${template.id} look, for choosing and filling them as its people do. A template lends only its look, and nothing of what it says.]`
  return jpeg ? { file: template.name, text, jpeg } : undefined
}
