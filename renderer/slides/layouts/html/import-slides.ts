import type { DeckSpec } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { messageOf } from '../../../../shared/values'
import type { ImportedSlide } from '../context'
import { liesInside, wholePage } from '../pieces/geometry'
import { TextMeasurer } from '../pieces/measurer'
import { mountHtmlFrame } from './frame'
import { loadPictures } from './pictures'
import { expandPseudoElements, placeFormulas, wrapLooseText } from './prepare'
import type { Reading } from './reading'
import { readPage } from './walk'

/**
 * A slide in HTML is not photographed: the browser lays it out, and it is read back box by box into elements that can
 * be edited in PowerPoint. By their place in the deck, from 0.
 */
export async function importHtmlSlides(deck: DeckSpec, theme: DeckTheme): Promise<Map<number, ImportedSlide>> {
  const imported = new Map<number, ImportedSlide>()
  const m = new TextMeasurer(theme)
  for (const [i, slide] of deck.slides.entries()) {
    if (slide.layout === 'html') imported.set(i, await importHtmlSlide(slide.html, theme, m).catch(failed))
  }
  m.done()
  return imported
}

function failed(error: unknown): ImportedSlide {
  return { els: [], warnings: [`its HTML could not be laid out (${messageOf(error).slice(0, 160)})`] }
}

async function importHtmlSlide(html: string, theme: DeckTheme, m: TextMeasurer): Promise<ImportedSlide> {
  const frame = await mountHtmlFrame(html, theme)
  try {
    const page = frame.contentDocument
    if (!page?.body) throw new Error('the page did not load')
    expandPseudoElements(page.body)
    placeFormulas(page.body, m)
    wrapLooseText(page.body)
    const [backgrounds] = await Promise.all([loadPictures(page), page.fonts.ready])
    const reading: Reading = { theme, backgrounds, fonts: new Map(), warnings: new Set() }
    const els = readPage(page, reading)
    return { els, warnings: [...reading.warnings, ...faultsOf(els)] }
  } finally {
    frame.remove()
  }
}

function* faultsOf(els: SlideElement[]): Generator<string> {
  const content = els.filter(element => element.t === 'text' || element.t === 'image' || element.t === 'math')
  const off = content.filter(box => !liesInside(box, wholePage, 1)).length
  if (off > 0)
    yield `${off === 1 ? 'something runs' : `${off} things run`} off the page (it is 960 × 540) — keep everything inside`
  if (content.length === 0 && !els.some(({ t }) => t === 'draw'))
    yield 'nothing on it could be read (no words, no pictures) — check the HTML'
}
