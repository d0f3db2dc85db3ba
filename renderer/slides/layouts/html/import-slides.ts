import { messageOf } from '../../../../shared/basics/values'
import type { DeckSpec } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { endAnimations } from '../../drawings/drawing'
import type { ImportedSlide } from '../context'
import { TextMeasurer } from '../pieces/measurer'
import { drawFields } from './form-fields'
import { mountHtmlFrame } from './frame'
import { loadPictures } from './pictures'
import { expandPseudoElements, placeFormulas, settleFaces, wrapLooseText } from './prepare'
import type { Reading } from './reading'
import { readPage } from './walk'
import { keepLinesWhole } from './whole-lines'

/**
 * A slide in HTML is not photographed: the browser lays it out, and it is read back box by box into elements that can
 * be edited in PowerPoint. By their place in the deck, from 0.
 */
export async function importHtmlSlides(deck: DeckSpec, theme: DeckTheme, page: Box, inTemplate: boolean) {
  const imported = new Map<number, ImportedSlide>()
  const m = new TextMeasurer(theme)
  for (const [i, slide] of deck.slides.entries())
    if ((slide.layout === 'html' || slide.layout === 'design') && slide.html)
      imported.set(i, await importHtmlSlide(slide.html, page, inTemplate, m).catch(failed))
  m.done()
  return imported
}

function failed(error: unknown): ImportedSlide {
  return { els: [], warnings: [`its HTML could not be laid out (${messageOf(error).slice(0, 160)})`] }
}

async function importHtmlSlide(
  written: string,
  page: Box,
  inTemplate: boolean,
  m: TextMeasurer,
): Promise<ImportedSlide> {
  const { theme } = m
  const frame = await mountHtmlFrame(written, theme, page)
  try {
    const html = frame.contentDocument
    if (!html?.body) throw new Error('the page did not load')
    const fonts: Reading['fonts'] = new Map()
    endAnimations(html)
    expandPseudoElements(html.body)
    settleFaces(html.body, theme.body, fonts, inTemplate)
    drawFields(html.body)
    placeFormulas(html.body, m)
    wrapLooseText(html.body)
    const [backgrounds] = await Promise.all([loadPictures(html), html.fonts.ready])
    // What was copied or put into a box of its own has begun anew.
    endAnimations(html)
    keepLinesWhole(html.body)
    const reading: Reading = { theme, page, backgrounds, fonts, warnings: new Set() }
    const els = readPage(html, reading)
    if (els.every(({ t }) => t === 'rect' || t === 'ellipse' || t === 'line'))
      reading.warnings.add('nothing on it could be read (no words, no pictures) — check the HTML')
    return { els, warnings: [...reading.warnings] }
  } finally {
    frame.remove()
  }
}
