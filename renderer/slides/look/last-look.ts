/*
 * Goes over the slides once they are laid out and turns faults that a reader would notice into
 * sentences, told slide by slide. The slide, its stage and its texts with their set lines are
 * gathered once into a Seen, which the checks share. Some checks need only words and positions;
 * others ask the painter how chosen elements look together and have to be awaited. Findings are
 * collected first and told at the end, so none of them sways whether a later check runs.
 */
import type { DeckSpec } from '../../../shared/slides/deck'
import {
  type Box,
  type LaidSlide,
  type LayoutResult,
  markedWords,
  type SlideElement,
  type TextElement,
} from '../../../shared/slides/elements'
import { runsText } from '../../../shared/slides/paragraphs'
import { isDrawnByHand } from '../layouts/free/drawn-by-hand'
import { areaOf, liesInside, overlapOf, rightOf } from '../layouts/pieces/geometry'
import { describeElement, quoted } from '../layouts/pieces/warnings'
import { renderStage, type StageOptions } from '../stage/stage'
import { thingOnDrawing } from './cut-drawings'
import type { GroundPainter } from './ground-painter'
import { isHidden } from './hidden-words'
import { isWrittenInShape, ornaments, ownTexts, tellingOf, type Written } from './looked'
import { paleLabels } from './pale-labels'
import { linesOf } from './set-lines'
import { linesThrough } from './struck-words'

interface Seen {
  slide: LaidSlide
  /** The model has placed it all itself. */
  isFree: boolean
  stage: StageOptions
  /** All that were written for it, with the lines in which they stand. */
  texts: Written[]
}

/** What nobody would hand over, whichever layout it comes from: looked for on the slides as they are at the end. */
export async function tellOfFaults(laid: LayoutResult, deck: DeckSpec, painter: GroundPainter): Promise<void> {
  const { page } = laid
  for (const [i, slide] of laid.slides.entries()) {
    const { tell, isTold } = tellingOf(laid, deck, i)
    // Only the first lost element is named, and it ends the checks of its slide. The warnings
    // dropped for it are this slide's alone: "slide 1 (" is not how a warning for slide 10 begins.
    const lost = slide.els.find(one => isLost(one, page))
    if (lost) {
      // Fewer words, as was asked for by now, would not help.
      laid.warnings = laid.warnings.filter(text => !text.startsWith(`slide ${i + 1} (`))
      tell(
        `${quoted(lost)} can't be seen: where it would go, this page has no room — take a design that has a place for it, or place it yourself with html`,
      )
      continue
    }
    const stage = { theme: slide.theme ?? laid.theme, page, templateMedia: {}, partsOnly: false }
    // Turned texts stay in the list without lines. Their words are still searched for leftover
    // marks, but the checks for edges and struck words have nothing of them to measure.
    const texts = [...ownTexts(slide), ...slide.els.filter(isWrittenInShape)].map(text => ({
      text,
      lines: text.turn ? [] : linesOf(text, stage),
    }))
    const isFree = !!deck.slides[i] && isDrawnByHand(deck.slides[i])
    const seen = { slide, isFree, stage, texts }
    // These four run on any slide that gets this far, even if something has been told about it
    // already; the checks after them may depend on isTold().
    const found = [...leftMarks(seen), ...cutLabels(seen), ...hidden(seen), ...(await faintLabels(seen, painter))]
    // Words that are too many for a design's place are so at its edge, too.
    if (isFree || !isTold()) found.push(...(await atEdges(seen, painter)))
    if (!isTold()) found.push(...(await crossed(seen, painter)), ...lower(seen))
    for (const text of found) tell(text)
  }
}

/** Outside the page, or without any height. */
function isLost(element: SlideElement, page: Box): boolean {
  if (element.tpl || !['text', 'table', 'chart', 'image', 'draw', 'math'].includes(element.t)) return false
  if (!('w' in element) || !('h' in element) || ornaments.includes(element.name ?? '')) return false
  // The height is tested by itself because a box without area would pass the second test: 0 is not
  // less than 0.3 times 0. Otherwise less than 30% on the page counts as lost, so a box 100 wide
  // with 80 of it outside is, and one with 60 outside is not.
  return element.h <= 0 || areaOf(overlapOf(element, page)) < 0.3 * areaOf(element)
}

function leftMarks({ texts }: Seen): string[] {
  return texts.flatMap(({ text }) => {
    // Runs in mono are left out, since code may well show such signs. Paragraphs are joined by
    // line breaks so that, with the m flag, a "# " is found at the start of each paragraph and not
    // just of the first.
    const words = text.paras.map(({ runs }) => runsText(runs.filter(run => !run.mono))).join('\n')
    const [mark] = /\*\*|^#{1,4} |<\/?(?:b|i|p|div|span|strong|em)>|&(?:nbsp|amp|lt|gt);|\]\(http/m.exec(words) ?? []
    return mark ? [`"${describeElement(text)}" shows ${JSON.stringify(mark.trim())} as letters — write it without`] : []
  })
}

function hidden({ slide, texts }: Seen): string[] {
  return texts
    .filter(({ text, lines }) => isHidden(text, lines, slide))
    .map(
      ({ text }) => `something is drawn over "${describeElement(text)}" — move one of them, or choose another design`,
    )
}

function cutLabels({ slide, stage }: Seen): string[] {
  return slide.els.flatMap(chart => {
    if (chart.t !== 'chart' || chart.tpl) return []
    const written = JSON.stringify(chart.chart)
    // The chart is rendered by itself, and the texts between its tags that end in "…" are
    // collected. A label that has the "…" in its own data is found in the written chart as well,
    // so it doesn't count as cut.
    const labels = [...renderStage({ els: [chart] }, stage).matchAll(/>([^<>]+…)</g)].map(([, label = '']) => label)
    const cut = labels.find(label => !written.includes(label))
    return cut ? [`"${cut}" is cut short in its chart — write a shorter label`] : []
  })
}

async function faintLabels({ slide, stage }: Seen, painter: GroundPainter): Promise<string[]> {
  const found: string[] = []
  for (const [i, drawing] of slide.els.entries()) {
    if (drawing.t !== 'draw' || drawing.tpl) continue
    // Only what comes before the drawing in the list can lie beneath it. Texts are left out, so
    // that their letters don't count as ground.
    const under = slide.els.slice(0, i).filter(({ t }) => t !== 'text')
    const ground = await painter.on(stage.theme, under)
    const labels = await paleLabels(drawing, ground.main(drawing), stage.theme)
    // A label that occurs several times is named once, and four are named at most, to keep the
    // sentence short.
    const named = [...new Set(labels)].slice(0, 4).map(label => `"${label}"`)
    if (named.length > 0)
      found.push(
        `in its drawing, ${named.join(', ')} can hardly be read on what lies there — draw it in another colour`,
      )
  }
  return found
}

async function atEdges({ slide, stage, texts, isFree }: Seen, painter: GroundPainter): Promise<string[]> {
  const shapes = slide.els.filter(
    ({ t, name }) => ['rect', 'ellipse', 'path', 'image', 'draw'].includes(t) && name !== markedWords,
  )
  const drawn = await painter.closeUp(stage.theme, shapes)
  const touching = texts.filter(({ lines }) => {
    // Lines that aren't on the page are ignored. A text with none left is never reported here, as
    // some() is false for an empty list.
    const onPage = lines.filter(line => liesInside(line, stage.page, 2))
    // One ruled line is enough to excuse the whole text, even if another of its lines ends at an
    // edge.
    return onPage.some(line => drawn.endsAt(line)) && !onPage.some(line => drawn.isRuled(line))
  })
  const named = touching.slice(0, 3).map(({ text }) => `"${describeElement(text)}"`)
  const [verb, them] = named.length > 1 ? ['stand', 'them'] : ['stands', 'it']
  const way = isFree ? `shorten ${them}, or give ${them} more room` : `shorten ${them}, or choose another design`
  return named.length > 0 ? [`${named.join(', ')} ${verb} right at the edge of the shape behind ${them} — ${way}`] : []
}

async function crossed(seen: Seen, painter: GroundPainter): Promise<string[]> {
  const struck = await struckWords(seen, painter)
  if (struck) return [`a line runs through ${struck} — move one of them`]
  const { slide, isFree, texts, stage } = seen
  // Bars across the months of a plan are meant to be.
  if (isFree) return []
  const thing = await thingOnDrawing(slide, texts, stage.page, els => painter.closeUp(stage.theme, els))
  return thing ? [`${thing} lies across something that the template draws there — choose another design`] : []
}

async function struckWords({ slide, stage, texts }: Seen, painter: GroundPainter): Promise<string | undefined> {
  // Each pair of a text line and a drawn line that may cross it is a candidate only; whether the
  // crossing shows is decided below by painting.
  const crossing = texts.flatMap(({ text, lines }) =>
    lines.flatMap(words => linesThrough(words, text, slide).map(line => ({ text, words, line }))),
  )
  for (const { text, words, line } of crossing) {
    // The slice has to reach past the drawn line even where that comes after the text. With the
    // text at 2 and the line at 5 it takes elements 0 to 5; with the text at 7 and the line at 3,
    // 0 to 6.
    const over = Math.max(slide.els.indexOf(text), slide.els.indexOf(line) + 1)
    const under = slide.els.slice(0, over).filter(({ t }) => t !== 'text')
    const drawn = await painter.closeUp(stage.theme, under)
    // The same elements without the one line: if the place of the words looks no different, the
    // line is covered or too faint there and isn't reported.
    const without = await painter.closeUp(
      stage.theme,
      under.filter(one => one !== line),
    )
    if (drawn.differsFrom(without, words)) return quoted(text)
  }
}

/** Of several things side by side, one takes a line more, and what is under that stands lower than in the others. */
function lower({ texts }: Seen): string[] {
  // The nearest text above that begins at the same left edge, to within 1, or undefined if there
  // is none.
  const over = ({ text }: Written) =>
    texts.filter(one => Math.abs(one.text.x - text.x) < 1 && one.text.y < text.y).sort((a, b) => b.text.y - a.text.y)[0]
  for (const one of texts) {
    const others = texts.filter(
      other => isLike(other.text, one.text) && Math.abs(downTo(other, one)) < 5 * one.text.size,
    )
    const [first, ...rest] = others
    const above = over(one)
    // At least two others are needed, and they must agree on their height to within 2. Otherwise
    // there is no common row from which this one could have slipped.
    if (!first || !above || rest.length === 0 || rest.some(other => Math.abs(downTo(other, first)) > 2)) continue
    const isLonger = others.every(other => rowsOf(above) > rowsOf(over(other)))
    // The shift must be more than 0.7 of the letter size: at size 20, a text 15 lower is told and
    // one 14 lower is not.
    if (isLonger && downTo(first, one) > 0.7 * one.text.size) {
      const [longer, under] = [above, one].map(({ text }) => `"${describeElement(text)}"`)
      return [
        `${longer} takes more lines than its like beside it, so ${under} stands lower than the others — shorten it, or set it smaller`,
      ]
    }
  }
  return []
}

/**
 * Measured between first lines, not boxes, and positive where the second stands lower. Without
 * lines it is Infinity, which fails the nearness test in lower().
 */
const downTo = ({ lines: [from] }: Written, { lines: [to] }: Written) => (from && to ? to.y - from.y : Infinity)

/**
 * Pieces at nearly the same height count as one row: 100 and 101 both round to 25. A missing text
 * has 0 rows, so anything with a line counts as longer.
 */
const rowsOf = (written: Written | undefined) => new Set(written?.lines.map(({ y }) => Math.round(y / 4))).size

const isBold = ({ bold, paras: [first] }: TextElement) => !!(bold || first?.runs[0]?.bold)

/** In another column, and of the same kind. */
const isLike = (one: TextElement, other: TextElement) =>
  (one.x >= rightOf(other) || other.x >= rightOf(one)) &&
  one.size === other.size &&
  one.name === other.name &&
  isBold(one) === isBold(other) &&
  Math.abs(one.w - other.w) < 1
