import type { DeckSpec, SlideLayout, SlideSpec } from '../../../shared/slides/deck'
import type { Box, LaidSlide, LayoutResult, SlideElement, TextElement } from '../../../shared/slides/elements'
import { themeOn } from '../../../shared/slides/own-ground'
import { runsText } from '../../../shared/slides/paragraphs'
import { pathData } from '../../../shared/slides/paths'
import { isPrompt } from '../../../shared/slides/prompts'
import { diagramId, diagramSize } from '../drawings/mermaid'
import { svgSize } from '../drawings/svg'
import { holdsWords } from '../layouts/design/placed-words'
import { areaOf, bottomOf, boxOf, overlapOf, rightOf, spanOf } from '../layouts/pieces/geometry'
import { TextMeasurer } from '../layouts/pieces/measurer'
import { describeElement } from '../layouts/pieces/warnings'
import { newCanvas } from '../pictures/canvas'
import { tellOfCrossedWords } from './crossed-words'
import { breakBetweenWords } from './east-asian-lines'
import type { GroundPainter } from './ground-painter'
import { Clearance } from './keep-clear'
import { tellOfFaults } from './last-look'
import { makeLegible, putOnPaper, shadePhotograph, suitPanels, veilPhotograph } from './legible'
import { breakWell, keepEndings, keepPrefixes, keepWordsWhole } from './line-breaks'
import { dropLoneFeet } from './lone-feet'
import {
  isPictureInPlace,
  isWrittenInShape,
  type Looked,
  leastSize,
  linesOn,
  ornaments,
  ownTexts,
  textsOnGround,
  wordsBox,
} from './looked'
import { endBeforeDrawings, keepOffDrawings } from './off-drawings'
import { fitToRules } from './ruled-page'
import { tellOfAlikeSeries } from './series-apart'
import { breakBeforeDrawings, centreOnTone, keepOnTone, keepUnderEdges } from './title-lines'
import { breakAtDots, keepAddressesWhole } from './whole-addresses'

/** On these the model places and colours things itself, so it is told. Only the title, the ends of lines and what it left to the theme are mended. */
const free: SlideLayout[] = ['canvas', 'html']

export async function lookOver(laid: LayoutResult, deck: DeckSpec, painter: GroundPainter): Promise<void> {
  const m = new TextMeasurer(laid.theme)
  const clearance = new Clearance(laid, painter)
  const isTold = (i: number) => laid.warnings.some(text => text.startsWith(`slide ${i + 1} (`))
  const tellOf = (i: number) => (text: string) =>
    laid.warnings.push(`slide ${i + 1} (${deck.slides[i]?.layout ?? 'bullets'}): ${text}`)
  await clearance.settleTitles()
  for (const [i, slide] of laid.slides.entries()) {
    const layout = deck.slides[i]?.layout ?? 'bullets'
    const tell = tellOf(i)
    const theme = slide.theme ?? laid.theme
    const seenUnder = () =>
      painter.on(
        theme,
        slide.els.filter(one =>
          one.tpl ? !isWrittenInShape(one) : !['text', 'math', 'table', 'chart'].includes(one.t),
        ),
      )
    tellOfPrompts(slide, tell)
    for (const text of ownTexts(slide)) {
      breakAtDots(text, theme, m)
      keepAddressesWhole(text, theme, m)
    }
    // Its looks are the template's, down to the last letter. Only lines may end badly.
    if (layout === 'design') {
      await clearance.dropLostFeet(slide, deck)
      const isDrawnOn = drawsItself(deck.slides[i])
      const inPlaces = isDrawnOn ? { ...slide, els: slide.els.filter(one => one.t === 'text' && one.inherits) } : slide
      breakWell({ slide, theme, m })
      for (const text of ownTexts(inPlaces)) breakBetweenWords(text, theme, m)
      const looked = { slide, theme, m, ground: await seenUnder(), tell }
      breakBeforeDrawings(looked)
      keepOffDrawings(looked)
      suitPanels(looked)
      tellOfFaintWords(looked, { least: 1.6, instead: 'choose another design' })
      if (isDrawnOn) {
        makeLegible(looked, color => color === theme.text)
        if (!isTold(i)) tellOfCrossedWords(looked)
        continue
      }
      if (!isTold(i)) tellOfBrokenWords(looked)
      if (!isTold(i)) tellOfCollisions(looked)
      const touching = isTold(i) ? undefined : ((await clearance.touching(slide)) ?? (await clearance.runningOn(slide)))
      if (touching)
        tell(`${touching} touches something that the template draws there — shorten it, or choose another design`)
      if (!isTold(i)) tellOfCrossedWords(looked)
      continue
    }
    fitToRules(slide, theme, m, free.includes(layout))
    await clearance.dropLostFeet(slide, deck)
    const looked = { slide, theme, m, ground: await seenUnder(), tell }
    if (shadePhotograph(looked)) looked.ground = await seenUnder()
    const isFree = free.includes(layout)
    if (isFree) keepEndings(looked)
    else keepWordsWhole(looked)
    const ours = isFree
      ? { ...looked, slide: { ...slide, els: slide.els.filter(({ name }) => name === 'Title') } }
      : looked
    keepPrefixes(ours)
    breakWell(looked)
    for (const text of ownTexts(ours.slide)) breakBetweenWords(text, theme, m)
    keepOnTone(looked)
    centreOnTone(looked)
    keepUnderEdges(looked)
    keepOffDrawings(ours)
    if (!isFree) endBeforeDrawings(looked)
    suitPanels(looked)
    if (isFree) {
      makeLegible(looked, color => color === laid.theme.text)
    } else {
      makeLegible(looked, () => true)
      putOnPaper(looked)
      veilPhotograph(looked)
    }
    tellOfFaintWords(looked)
    tellOfSmallLabels(looked)
    // What is too much for a slide comes out small and crowded: that has been said.
    if (isTold(i)) continue
    if (!isFree) {
      tellOfSmallWords(looked)
      tellOfCollisions(looked)
    }
    const touching = isTold(i) ? undefined : await clearance.touching(slide)
    const way = isFree ? 'move it, or make it smaller' : 'shorter text or another layout may keep clear of it'
    if (touching) tell(`${touching} touches something that the template draws there — ${way}`)
    if (!isTold(i)) tellOfCrossedWords(looked)
    if (clearance.hasEmptyPlate(slide)) tell('what the template draws for a title is empty — give it a title')
    // A last slide of points may stand on the house's own closing page.
    if (!isTold(i) && !slide.bare && spacious.includes(layout) && !isRowOfSteps(deck.slides[i])) tellOfEmptiness(looked)
  }
  for (const [i, slide] of laid.slides.entries()) tellOfAlikeSeries(slide, slide.theme ?? laid.theme, tellOf(i))
  dropLoneFeet(laid.slides, deck)
  await tellOfFaults(laid, deck, painter)
  m.done()
}

const drawsItself = (slide?: SlideSpec) =>
  slide?.layout === 'design' &&
  !!(slide.html || slide.elements || slide.places?.some(one => !('layout' in one) && one.html))

/** What a template says to those who write in it. */
function tellOfPrompts({ els }: LaidSlide, tell: Looked['tell']): void {
  const prompt = els.find(
    one => one.t === 'text' && one.tpl && isPrompt(one.paras.map(({ runs }) => runsText(runs)).join(' ')),
  )
  if (prompt) tell(`the template's "${describeElement(prompt)}" shows on it — choose another design or layout`)
}

/** On the template's own slides, all words are written into its shapes. */
function tellOfBrokenWords({ slide, m, tell }: Looked): void {
  const texts = [...ownTexts(slide), ...slide.els.filter(isWrittenInShape)]
  const broken = texts.find(text => !text.nowrap && !text.downwards && !holdsWords(text, { m }))
  if (broken) tell(`"${describeElement(broken)}" has a word or number that is broken in two — shorten it`)
}

/** `least`: the contrast below which they are. */
function tellOfFaintWords(looked: Looked, { least = 2, instead = 'give it another colour' } = {}): void {
  const { slide, theme, ground, tell } = looked
  const inShapes = slide.els.filter(isWrittenInShape).filter(({ highlight }) => !highlight)
  const faint = [...textsOnGround(slide), ...inShapes].filter(text => {
    const colors = [
      ...new Set([text.color, ...text.paras.flatMap(({ runs }) => runs.flatMap(({ color }) => color ?? []))]),
    ]
    const isLost = (line: Box) => colors.every(color => ground.readable(color, line, least) < 0.5)
    return (text.alpha ?? 1) > 0.5 && linesOn(looked, text).some(isLost)
  })
  for (const text of faint.slice(0, 4))
    tell(`"${describeElement(text)}" can hardly be read on what lies under it — ${instead}`)
  const hasPaper = slide.els.some(({ name }) => name === 'Sheet')
  const lost = slide.els.find(
    one =>
      (one.t === 'table' || one.t === 'chart') &&
      !one.tpl &&
      !hasPaper &&
      ground.readable(themeOn(one.ground, theme).text, one, least) < 0.5,
  )
  if (lost) tell(`its ${lost.t} can hardly be read on what lies under it — choose another layout or design`)
}

function tellOfSmallWords({ slide, tell }: Looked): void {
  const isSmall = (text: TextElement) => !text.inherits && text.size < leastSize(text)
  const small = ownTexts(slide).find(text => isSmall(text) && text.name !== 'Label' && !isFoot(text))
  if (small)
    tell(
      `"${describeElement(small)}" is ${small.size} pt, too small to read — say it in fewer words, or split the slide`,
    )
  const table = slide.els.find(element => element.t === 'table' && element.size < 9)
  if (table) tell('its table is set too small to read — fewer rows or columns, or split it')
}

/** Their content is meant to take a page. */
const spacious: SlideLayout[] = [
  'bullets',
  'two-column',
  'comparison',
  'table',
  'metrics',
  'timeline',
  'pipeline',
  'cards',
]

/** Three steps and more stand in one row, which gets no higher with others. */
const isRowOfSteps = (slide?: SlideSpec) => !!slide && 'steps' in slide && slide.steps.length > 2

function tellOfEmptiness({ slide, ground, tell }: Looked): void {
  const title = slide.els.find(({ name }) => name === 'Title')
  const foot = title?.t === 'text' ? bottomOf(title) : 0
  // A title may also stand beside the content.
  const top = foot < ground.page.h / 2 ? foot : 0
  const isContent = (element: SlideElement) => !element.tpl && element !== title && !isFoot(element)
  const content = spanOf(
    slide.els.flatMap(one => (isContent(one) && 'h' in one && bottomOf(one) > top ? [boxOf(one)] : [])),
  )
  const share = (content?.h ?? 0) / (ground.page.h - top)
  if (share < 0.22)
    tell('most of the page under its title is empty — give it more to show, or join it with another slide')
}

/** The size of letters that a drawing names, in its own units. Diagrams of ours have them all alike. */
function labelSize(code: string): number {
  const sizes = [...code.matchAll(/font-size\s*[:=]\s*["']?([\d.]+)(?:px)?[;"'\s}]/g)].map(([, size]) => Number(size))
  return code.includes(diagramId) ? diagramSize : Math.min(...sizes)
}

/** As small as any other words may be. */
const leastLabel = 10

function tellOfSmallLabels({ slide, tell }: Looked): void {
  for (const element of slide.els) {
    if (element.t !== 'draw' || element.tpl || element.kind !== 'svg') continue
    const size = (labelSize(element.code) * element.w) / (svgSize(element.code)?.w ?? element.w)
    if (size < leastLabel) {
      const about = Math.max(1, Math.round(size))
      tell(
        `the labels of its drawing come out about ${about} pt, too small to read — give it more room, or fewer boxes in a row`,
      )
    }
  }
}

function tellOfCollisions({ slide, theme, m, ground, tell }: Looked): void {
  const standing = slide.els.flatMap((element): { element: SlideElement; box: Box }[] => {
    if (
      element.tpl ||
      isAslant(element) ||
      ornaments.includes(element.name ?? '') ||
      element.t === 'line' ||
      element.t === 'path'
    )
      return []
    if (element.t === 'rect' || element.t === 'ellipse' || element.w >= ground.page.w - 2) return []
    return [{ element, box: element.t === 'text' ? wordsBox(element, m, theme) : element }]
  })
  // Where its number and its pictures stand, the template says.
  const off = standing.find(
    ({ element, box }) =>
      element.name !== 'Slide Number' &&
      !isPictureInPlace(element) &&
      (box.x < -2 || box.y < -2 || rightOf(box) > ground.page.w + 2 || bottomOf(box) > ground.page.h + 2),
  )
  if (off) tell(`"${describeElement(off.element)}" runs off the page — say it in fewer words`)
  const [pair] = standing.flatMap((one, i) =>
    standing.slice(i + 1).flatMap(other => {
      const shared = overlapOf(one.box, other.box)
      if (isFoot(one.element) && isFoot(other.element)) return []
      const isLarge = areaOf(shared) > 0.03 * Math.min(areaOf(one.box), areaOf(other.box))
      return shared.w > 4 && shared.h > 4 && isLarge && showsIn(shared, one.element) && showsIn(shared, other.element)
        ? [[one, other]]
        : []
    }),
  )
  const [one, other] = pair ?? []
  if (one && other)
    tell(
      `"${describeElement(one.element)}" runs into "${describeElement(other.element)}" — say it in fewer words, or split the slide`,
    )
}

/** Of what is cut to an outline, its box may have empty corners. */
function showsIn({ x, y, w, h }: Box, element: SlideElement): boolean {
  if ((element.t !== 'image' && element.t !== 'draw') || !element.clip) return true
  const [pen, outline] = [newCanvas({ w: 1, h: 1 }), new Path2D(pathData(element.clip))]
  const shares = [0.1, 0.3, 0.5, 0.7, 0.9]
  return shares.some(down =>
    shares.some(across => pen.isPointInPath(outline, x + across * w - element.x, y + down * h - element.y)),
  )
}

/** How close these stand to each other, the template says. */
const isFoot = ({ name = '' }: SlideElement) => ['Footer', 'Date', 'Slide Number'].includes(name)

/** Around slanting words lies much that they don't touch. */
const isAslant = (element: SlideElement) => element.t === 'text' && (element.turn ?? 0) % 90 !== 0
