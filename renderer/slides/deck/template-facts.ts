/*
 * Describes a template in words and lists those of its pages that can be filled. templateFacts
 * gathers the lines on colours, typefaces and room, while soundPages lays out a trial deck with
 * one slide of filler for each page and drops the pages that draw a warning.
 */
import type { PlaceContent, SlideSpec } from '../../../shared/slides/deck'
import type { Box } from '../../../shared/slides/elements'
import type { JobPayload, JobResult } from '../../../shared/slides/jobs'
import { pageLike, type TemplateParts } from '../../../shared/slides/template'
import type { PagePlace, TemplatePage } from '../../../shared/slides/template-pages'
import { areaOf, bottomOf, liesInside, overlapOf, rightOf } from '../layouts/pieces/geometry'
import { inPoints } from '../layouts/pieces/warnings'
import { GroundPainter } from '../look/ground-painter'
import { lettersIn, listPages } from '../template/own-pages/list-pages'
import { layOut } from './current-deck'
import { framesWithFreeRoom } from './frames-with-room'

export async function templateFacts({ template }: JobPayload<'template:facts'>): Promise<JobResult<'template:facts'>> {
  const page = pageLike(template.size)
  const { colors, content, fonts } = await framesWithFreeRoom(template, new GroundPainter(page, template))
  const { title, body } = content
  const typefaces = [fonts.head, fonts.body].flatMap(({ latin, ea }) => [ea, latin].filter(Boolean).join(' / ') || [])
  // A fact that is missing leaves false or undefined here, which the flatMap below drops. Two
  // colours read "main colour A, second B"; further ones aren't told.
  const look = [
    colors.length > 0 && `main colour ${colors.slice(0, 2).join(', second ')}`,
    typefaces.length > 0 && `typefaces: ${typefaces.join('; ')}`,
    title && `room for titles of about ${lettersIn(title, template.slides[0]?.xml ?? '', true, true)} letters`,
    body && inPoints`free for html on a page with a title: x ${body.x}–${rightOf(body)}, y ${body.y}–${bottomOf(body)}`,
  ]
  return { look: look.flatMap(one => one || []), pages: await soundPages(template, page) }
}

/** Only those on which new words and pictures, as many as the model is told to give, come out without a fault. */
async function soundPages(template: TemplateParts, page: Box): Promise<TemplatePage[]> {
  const pages = listPages(template).filter(({ places }) => areApart(places, page))
  // Slides must keep the order of pages, as a warning names its page only by number.
  const { warnings } = await layOut({ deck: { title: '', theme: 'clarity', slides: pages.map(tried) }, template })
  // The bracket belongs to the match: without it, "slide 1" would also catch warnings on slide 12.
  return pages.filter((_, i) => !warnings.some(told => told.startsWith(`slide ${i + 1} (`)))
}

/** Its pictures, charts and tables stand on the page, and not on each other. */
function areApart(places: PagePlace[], page: Box): boolean {
  const boxes = places.flatMap(({ kind, box }) => (kind === 'title' || kind === 'text' ? [] : box))
  // Up to 2% of the page may be shared: on one of 960 by 540, that is 10,368 square units.
  const isOn = (box: Box, other: Box) => areaOf(overlapOf(box, other)) > 0.02 * areaOf(page)
  return boxes.every((box, i) => liesInside(box, page, 12) && !boxes.slice(i + 1).some(other => isOn(box, other)))
}

function tried({ name, places }: TemplatePage): SlideSpec {
  const isTitle = ({ kind }: PagePlace) => kind === 'title'
  // Only the first title gets words; any others are left out of the places, too.
  const title = places.filter(isTitle).map(wordsFor)[0]
  return { layout: 'design', design: name, title, places: places.filter(one => !isTitle(one)).map(contentFor) }
}

/**
 * Whatever is neither foot nor text is tried with a picture, charts and tables included.
 */
const contentFor = (place: PagePlace): PlaceContent =>
  place.isFoot ? {} : place.kind === 'text' ? { text: wordsFor(place) } : { image: grey }

/** In the language of the old ones. Few fill their place. */
function wordsFor({ says, letters }: PagePlace): string {
  // A place for 200 letters gets 140, one for 1000 gets 420 because of the cap at 600, and the
  // smallest still gets one.
  const count = Math.max(1, Math.round(0.7 * Math.min(letters, 600)))
  // Repeating count times gives more than enough, and the cut may fall within a word.
  return `${says.slice(0, 600) || 'Words'} `.repeat(count).slice(0, count).trim()
}

const grey = 'data:image/gif;base64,R0lGODlhAQABAIAAAICAgAAAACwAAAAAAQABAAACAkQBADs='
