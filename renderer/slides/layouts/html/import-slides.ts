import { messageOf } from '../../../../shared/basics/values'
import { colorDistance } from '../../../../shared/slides/colors'
import type { ColumnContent, DeckSpec, SlideOf } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { DeckDesigns, DesignFrame } from '../../../../shared/slides/template-designs'
import type { DeckTheme } from '../../../../shared/slides/themes'
import type { ImportedSlide, PageInPlace } from '../context'
import { bottomOf, liesInside, rightOf } from '../pieces/geometry'
import { TextMeasurer } from '../pieces/measurer'
import { inPoints, quoted } from '../pieces/warnings'
import { showFields } from './form-fields'
import { mountHtmlFrame } from './frame'
import { centreInBoxes } from './middle-of-boxes'
import { loadPictures } from './pictures'
import { expandPseudoElements, placeFormulas, settleFaces, wrapLooseText } from './prepare'
import type { Reading } from './reading'
import { readPage } from './walk'
import { keepLinesWhole } from './whole-lines'

/**
 * A slide in HTML is not photographed: the browser lays it out, and it is read back box by box into elements that can
 * be edited in PowerPoint. By their place in the deck, from 0.
 */
export async function importHtmlSlides(
  deck: DeckSpec,
  theme: DeckTheme,
  page: Box,
  designs?: DeckDesigns,
): Promise<Map<number, ImportedSlide>> {
  const imported = new Map<number, ImportedSlide>()
  const m = new TextMeasurer(theme)
  for (const [i, slide] of deck.slides.entries()) {
    const design = slide.layout === 'design' ? designs?.filled.get(slide.design) : undefined
    const there = design?.frame.theme
    const shown = there && colorDistance(there.bg, theme.bg) > 60 ? there : theme
    const read = (html: string, room?: Box) =>
      importHtmlSlide(html, { theme: shown, page, room, isOnDesign: !!design }, !!designs, m)
    const { html } = slide.layout === 'html' || slide.layout === 'design' ? slide : {}
    const inPlaces = slide.layout === 'design' && design ? await importInPlaces(slide, design, page, read) : undefined
    const whole = html ? await read(html).catch(failed) : { els: [], warnings: [] }
    if (html || inPlaces?.size) imported.set(i, { ...whole, inPlaces })
  }
  m.done()
  return imported
}

/** Pages that stand in places of a design, but for those of pictures. What needs more room than there is stays a picture, too. */
async function importInPlaces(
  { places = [] }: SlideOf<'design'>,
  design: DesignFrame,
  page: Box,
  read: (html: string, room: Box) => Promise<ImportedSlide>,
): Promise<NonNullable<ImportedSlide['inPlaces']>> {
  const found = new Map<string, PageInPlace>()
  const looks = design.places[0]?.kind === 'title' ? design.places.slice(1) : design.places
  for (const [i, { outer, box, kind }] of looks.entries()) {
    const { html = '', caption = undefined } = (places[i] ?? {}) as ColumnContent
    if (!html || kind === 'picture') continue
    const room = { ...outer, x: box.x, w: box.w, h: outer.h - (caption ? 30 : 0) }
    // Some place things as on the whole page.
    for (const at of [room, page]) {
      const own = await read(html, at).catch(failed)
      const els = own.els.filter(({ name }) => name !== 'Background')
      const outside = els.length > 0 ? strayIn(els, room) : 'nothing on it could be read'
      if (!outside || !found.has(html)) found.set(html, { ...own, els, room, outside })
      if (!outside) break
    }
  }
  return found
}

/** What goes furthest past an edge, and by how much. */
function strayIn(els: SlideElement[], room: Box, tolerance = 8): string | undefined {
  const [furthest] = els
    .flatMap(one => {
      if (one.t === 'line' || liesInside(one, room, tolerance)) return []
      const past = [
        { edge: 'left', by: room.x - one.x },
        { edge: 'right', by: rightOf(one) - rightOf(room) },
        { edge: 'upper', by: room.y - one.y },
        { edge: 'lower', by: bottomOf(one) - bottomOf(room) },
      ]
      return past.map(({ edge, by }) => ({ one, edge, by }))
    })
    .toSorted((one, other) => other.by - one.by)
  if (!furthest) return undefined
  const { one, edge, by } = furthest
  return inPoints`${quoted(one)} goes ${by} px past its ${edge} edge`
}

function failed(error: unknown): ImportedSlide {
  return { els: [], warnings: [`its HTML could not be laid out (${messageOf(error).slice(0, 160)})`] }
}

async function importHtmlSlide(
  written: string,
  { theme, page, room, isOnDesign }: { theme: DeckTheme; page: Box; room?: Box; isOnDesign: boolean },
  inTemplate: boolean,
  m: TextMeasurer,
): Promise<ImportedSlide> {
  const frame = await mountHtmlFrame(written, theme, page, room)
  try {
    const html = frame.contentDocument
    if (!html?.body) throw new Error('the page did not load')
    const fonts: Reading['fonts'] = new Map()
    expandPseudoElements(html.body)
    settleFaces(html.body, { theme, fonts }, inTemplate)
    showFields(html.body)
    placeFormulas(html.body, m)
    wrapLooseText(html.body)
    const [backgrounds] = await Promise.all([loadPictures(html), html.fonts.ready])
    keepLinesWhole(html.body)
    centreInBoxes(html.body)
    const reading: Reading = { theme, page, backgrounds, fonts, warnings: new Set() }
    const els = readPage(html, reading)
    return { els, warnings: [...reading.warnings, ...faultsOf(els, page, isOnDesign)] }
  } finally {
    frame.remove()
  }
}

/** Lines have so much above their letters, at the least. */
const airAbove = 3

function* faultsOf(els: SlideElement[], page: Box, isOnDesign: boolean): Generator<string> {
  const content = els.filter(element => element.t === 'text' || element.t === 'image' || element.t === 'math')
  const outside = strayIn(content, page, airAbove)
  if (outside) yield `it runs off the page of ${page.w} × ${page.h} px: ${outside} — keep everything inside`
  // On a design, which has words of its own, a bar or a box is enough.
  const isDrawn = els.some(({ t, name }) => t === 'draw' || t === 'path' || (isOnDesign && name !== 'Background'))
  if (content.length === 0 && !isDrawn) yield 'nothing on it could be read (no words, no pictures) — check the HTML'
}
