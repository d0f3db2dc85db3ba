import { contrast } from '../../../shared/slides/colors'
import type { DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import type { LaidSlide, LayoutResult } from '../../../shared/slides/elements'
import { hasChinese } from '../../../shared/slides/fonts'
import { colorsByName, type DeckTheme } from '../../../shared/slides/themes'
import { isDrawnByHand } from '../layouts/free/drawn-by-hand'
import { white } from '../layouts/pieces/ink'
import { TextMeasurer } from '../layouts/pieces/measurer'
import { tellOfCrossedWords } from './crossed-words'
import { breakBetweenWords } from './east-asian-lines'
import {
  tellOfBrokenWords,
  tellOfCollisions,
  tellOfEmptiness,
  tellOfFaintWords,
  tellOfPrompts,
  tellOfSmallLabels,
  tellOfSmallWords,
} from './faults'
import type { GroundPainter } from './ground-painter'
import { Clearance } from './keep-clear'
import { tellOfFaults } from './last-look'
import { makeLegible, putOnPaper, shadePhotograph, suitPanels, veilPhotograph } from './legible'
import { breakWell, keepWordsWhole } from './line-breaks'
import { dropLoneFeet } from './lone-feet'
import { isWrittenInShape, type Looked, ownTexts, type Telling, tellingOf } from './looked'
import { endBeforeDrawings } from './off-drawings'
import { layPaper } from './ruled-page'
import { tellOfAlikeSeries } from './series-apart'
import { breakBeforeDrawings, keepOnTone, keepUnderEdges } from './title-lines'
import { breakAtDots, keepAddressesWhole } from './whole-addresses'

/** A slide with what there is to look it over. */
interface Watched extends Looked, Telling {
  written: SlideSpec
  clearance: Clearance
  groundNow(): Promise<Looked['ground']>
}

export async function lookOver(laid: LayoutResult, deck: DeckSpec, painter: GroundPainter): Promise<void> {
  const m = new TextMeasurer(laid.theme)
  const clearance = new Clearance(laid, painter, m)
  await clearance.settleTitles()
  for (const [i, written] of deck.slides.entries()) {
    const slide = laid.slides[i]
    if (!slide || slide.filled) continue
    const theme = slide.theme ?? laid.theme
    const telling = tellingOf(laid, deck, i)
    tellOfPrompts(slide, telling.tell)
    for (const text of ownTexts(slide)) {
      breakAtDots(text, theme, m)
      keepAddressesWhole(text, theme, m)
    }
    if (written.layout !== 'design') layPaper(slide, theme)
    await clearance.dropLostFeet(slide, deck)
    const groundNow = () => painter.on(theme, slide.els.filter(isUnderWords))
    const watched = { slide, theme, m, ground: await groundNow(), ...telling, written, clearance, groundNow }
    if (written.layout === 'design') await lookOverDesign(watched, laid.theme)
    else await lookOverLayout(watched, laid.theme)
  }
  for (const [i, slide] of laid.slides.entries())
    tellOfAlikeSeries(slide, slide.theme ?? laid.theme, tellingOf(laid, deck, i).tell)
  dropLoneFeet(laid.slides, deck)
  await tellOfFaults(laid, deck, painter)
  m.done()
}

const isUnderWords = (one: LaidSlide['els'][number]) =>
  one.tpl ? !isWrittenInShape(one) : !['text', 'math', 'table', 'chart'].includes(one.t)

/** `usual`: the theme of the deck. Its looks are the template's, down to the last letter. Only lines may end badly. */
async function lookOverDesign(looked: Watched, usual: DeckTheme): Promise<void> {
  const { slide, theme, m, written, clearance, tell, isTold } = looked
  const isDrawnOn = isDrawnByHand(written)
  const named = [usual, theme].flatMap(namedInks)
  breakWell(looked)
  for (const text of ownTexts(slide)) if (!isDrawnOn || text.inherits) breakBetweenWords(text, theme, m)
  breakBeforeDrawings(looked)
  suitPanels(looked)
  if (isDrawnOn) makeLegible(looked, color => named.includes(color))
  tellOfFaintWords(looked, { least: 1.6, isDrawn: isDrawnOn, instead: 'choose another design' })
  if (!isDrawnOn) {
    if (!isTold()) tellOfBrokenWords(looked)
    if (!isTold()) tellOfCollisions(looked)
    const touching = isTold() ? undefined : ((await clearance.touching(slide)) ?? (await clearance.runningOn(slide)))
    if (touching) tell(`${touching} ${touches} — ${isLong(touching) ? 'shorten it, or ' : ''}choose another design`)
  }
  tellOfCrossedWords(looked)
}

/** What a page drawn by hand leaves to the theme. White is written on its main colours, which may be too pale for that. */
function namedInks(theme: DeckTheme): string[] {
  const { text, title, accent, accent2 } = colorsByName(theme)
  return [text, title, accent, accent2, ...([accent, accent2].some(color => contrast(white, color) < 2) ? [white] : [])]
}

const touches = 'touches something that the template draws there'

/** Of a word or two, nothing can be left out. */
const isLong = (words: string) => words.trim().split(/\s+/).length > 2 || hasChinese(words)

/** `usual`: the theme of the deck. */
async function lookOverLayout(looked: Watched, usual: DeckTheme): Promise<void> {
  const { slide, theme, m, written, clearance, tell, isTold, groundNow } = looked
  // There, the model is told. Only the title, the ends of lines and what it left to the theme are mended.
  const isFree = isDrawnByHand(written)
  const named = namedInks(usual)
  if (shadePhotograph(looked)) looked.ground = await groundNow()
  if (!isFree) keepWordsWhole(looked)
  keepOnTone(looked)
  breakWell(looked)
  for (const text of ownTexts(slide)) if (!isFree || text.name === 'Title') breakBetweenWords(text, theme, m)
  keepUnderEdges(looked)
  if (!isFree) endBeforeDrawings(looked)
  suitPanels(looked)
  makeLegible(looked, color => !isFree || named.includes(color))
  if (!isFree) {
    putOnPaper(looked)
    veilPhotograph(looked)
  }
  tellOfFaintWords(looked, { isDrawn: isFree })
  tellOfSmallLabels(looked)
  // What is too much for a slide comes out small and crowded: that has been said.
  if (isTold()) return
  if (!isFree) {
    tellOfSmallWords(looked)
    tellOfCollisions(looked)
  }
  const touching = isTold() ? undefined : await clearance.touching(slide)
  const shorter = touching && isLong(touching) ? 'shorter text or ' : ''
  const way = isFree ? 'move it, or make it smaller' : `${shorter}another layout may keep clear of it`
  if (touching) tell(`${touching} ${touches} — ${way}`)
  if (!isTold()) tellOfCrossedWords(looked)
  if (clearance.hasEmptyPlate(slide)) tell('what the template draws for a title is empty — give it a title')
  // A last slide of points may stand on the house's own closing page.
  if (!isTold() && !slide.bare) tellOfEmptiness(looked, written)
}
