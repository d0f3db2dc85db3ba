/*
 * Reads the designs that a deck needs from its template, gives each frame a theme, and finds a
 * plain page for the slides that choose no design. designsOf leads: it gathers names, has them
 * read, and passes their colours through asUsual before themeOn makes themes of them. usualDesign
 * draws nothing and only compares names, places and masters, so it can be asked without a ground
 * to draw on.
 */
import { colorDistance, contrast } from '../../../shared/slides/colors'
import type { DeckSpec } from '../../../shared/slides/deck'
import type { Box } from '../../../shared/slides/elements'
import { named } from '../../../shared/slides/layout-names'
import type { TemplateParts } from '../../../shared/slides/template'
import type { DeckDesigns, NamedDesign } from '../../../shared/slides/template-designs'
import type { GroundColors, TemplateFrames } from '../../../shared/slides/template-frames'
import type { DrawGround } from '../look/ground-painter'
import { readDesigns, readPlainFrame, sheetOf } from '../template'
import { pagesForWords } from './pages-for-words'
import { themeOn } from './template-theme'

export async function designsOf(
  deck: DeckSpec,
  template: TemplateParts,
  frames: TemplateFrames,
  page: Box,
  draw: DrawGround,
): Promise<DeckDesigns> {
  const names = deck.slides.flatMap(slide => (slide.layout === 'design' ? slide.design : []))
  const hasWordsAlone = deck.slides.some(({ layout }) => /^(quote|statement|section)$/.test(layout))
  const forWords = hasWordsAlone ? pagesForWords(template.designs ?? []) : {}
  // These are read as well, though no slide names them. A page for sections isn't among them.
  const own = [forWords.quote, forWords.statement].flatMap(name => name ?? [])
  const filled = await readDesigns(template, { names: [...names, ...own], frames, page }, draw)
  const all = [...filled.values()].flatMap(design => [design, ...(design.inTurn ?? [])])
  // The frames are changed in place, so those in `filled` have their theme and foot when it is
  // returned. A frame without colours gets no theme.
  for (const { frame, filled: isOnSlide } of all) {
    const colors = frame.colors && asUsual(frame.colors, frames.content.colors, !!isOnSlide)
    frame.theme = colors && themeOn(colors, deck, frames)
    frame.foot = frames.content.foot
  }
  const usual = usualDesign(deck, template, frames)
  const frame = usual && (await readPlainFrame(usual, template, frames, page, draw))
  const colors = frame?.colors && asUsual(frame.colors, frames.content.colors)
  const theme = colors && themeOn(colors, deck, frames)
  return { filled, houseNames: template.houseNames, forWords, usual: frame && { ...frame, theme } }
}

/** Who has another main colour than the theme, or none for words, has it in each design with the usual ground. */
function asUsual(colors: GroundColors, usual: GroundColors | undefined, isOnSlide = false): GroundColors {
  const { background, text, fills: [main] = [] } = colors
  const isOther =
    !!usual && (usual.isPlain || usual.fills?.[0] !== main) && colorDistance(background, usual.background) < 12
  // Colours stay as they are unless the design is filled on a slide, or its main colour differs
  // (or the usual page is plain) on nearly the same ground.
  if (!usual || !(isOnSlide || isOther)) return colors
  const isSeen = !!usual.accents[0] && contrast(usual.accents[0], background) >= 2
  // The usual ink is taken only where it can be read on this ground, whatever is decided about the
  // accents.
  const ink = contrast(usual.text, background) >= 4.5 ? usual.text : text
  const { accents, fills, isPlain } = isSeen ? usual : colors
  return { ...colors, text: ink, accents, fills, isPlain }
}

/**
 * The design with only a title that goes with most of the others, unless the template's usual page does. What opens or ends
 * the deck or a part of it, or has a sentence alone, says nothing of the pages between, and nor does a single one of them.
 */
export function usualDesign(
  { slides }: DeckSpec,
  template: TemplateParts,
  { content }: Pick<TemplateFrames, 'content'>,
): NamedDesign | undefined {
  const designs = template.designs ?? []
  // The last slide is dropped and the first set apart as the cover. A deck of one slide leaves
  // nothing to count, and the result is undefined.
  const [cover, ...chosen] = slides.slice(0, -1).map(slide => (slide.layout === 'design' ? slide.design : undefined))
  const masters = chosen.flatMap(name => {
    const design = designs.find(one => one.name === name)
    // A design that the cover has too is left out wherever it appears again.
    const isTelling = !!design && name !== cover && design.places.length > 0 && !isForFewWords(design)
    return isTelling ? (sheetOf(design, template)?.master.part ?? []) : []
  })
  const countOf = (master: string) => masters.filter(other => other === master).length
  // The sort is stable, so in a tie the master used first wins: of a, b, b, a it is a.
  const [most] = masters.toSorted((one, other) => countOf(other) - countOf(one))
  const partsOf = (master: string) =>
    designs.filter(design => !design.slide && sheetOf(design, template)?.master.part === master)
  // One slide is not enough to go by, and where the content page belongs to this master, the usual
  // page fits already.
  if (!most || countOf(most) < 2 || partsOf(most).some(({ part }) => part === content.part)) return undefined
  // The first match in the template's order is taken. Places other than a title may only be rooms
  // with nothing beside them.
  return partsOf(most).find(
    design =>
      !isForFewWords(design) &&
      design.places.every(({ kind, beside }) => kind === 'title' || (kind === 'room' && !beside)),
  )
}

/**
 * Told by the design's name alone, not by its places.
 */
const isForFewWords = ({ name }: NamedDesign) =>
  [named.section, named.quote, named.statement, named.end].some(kind => kind.test(name))
