// Titles that stand on something, or beside it, and seem to run over its edge.
import { colorDistance } from '../../../shared/slides/colors'
import type { Box, TextElement, TextPara } from '../../../shared/slides/elements'
import { titleTypes } from '../../../shared/slides/own-layouts'
import { runsText } from '../../../shared/slides/paragraphs'
import { bottomOf, middleAcross, rightOf, spanOf } from '../layouts/pieces/geometry'
import { heightOf, type TextMeasurer } from '../layouts/pieces/measurer'
import { leadsOn } from './best-breaks'
import { grain } from './ground'
import { softStep } from './ground-fields'
import { changed } from './keep-clear'
import { type Looked, ownTexts, wordsBox } from './looked'
import { linesOf } from './set-lines'

/** A title that ends right before a drawing seems to run into it: it takes two lines, where there is room for them. */
export function breakBeforeDrawings({ slide, theme, m, ground }: Looked): void {
  for (const text of ownTexts(slide)) {
    const box = wordsBox(text, m, theme)
    if (!titleTypes.includes(text.fills?.type ?? '') || box.h > 1.5 * text.line) continue
    // On a photograph, the ground changes under any words.
    const isDrawn = [0, 0.5].some(share =>
      ground.leavesTone({ ...box, y: box.y + share * box.h, h: 0.5 * box.h, w: box.w + text.size }),
    )
    const broken = isDrawn ? onTwoLines(text) : undefined
    // The second may not stand on the line that is drawn under titles.
    const isFree = !!broken && ground.evenness(wordsBox(broken, m, theme)) > ground.evenness(box) - 0.02
    if (isFree) text.paras = broken.paras
  }
}

/**
 * The title of a cover that stands on a cloud or a sheet stays on that, however pale it is: in more lines, or a little
 * smaller. If it would begin at the very edge, it stands in the middle, unless other words begin there, too.
 */
export function keepOnTone(looked: Looked): void {
  const { slide, m, ground } = looked
  const texts = slide.bare ? ownTexts(slide) : []
  const title = texts.find(({ name }) => name === 'Title')
  if (!title || title.turn) return
  const isLoose = !isCentred(title) && !texts.some(one => one !== title && Math.abs(one.x - title.x) < 12)
  const placed = (tried: TextElement) => (isLoose ? inMiddleOfTone(tried, looked) : tried)
  const isLeaving = linesIn(title, looked).some(line => ground.leavesTone(line))
  const better = isLeaving
    ? shorter(title, m)
        .map(placed)
        .find(tried => isOnTone(tried, looked))
    : undefined
  Object.assign(title, better ?? placed(title))
}

const isCentred = ({ paras: [first] }: TextElement) => (first?.inherited?.align ?? first?.align) === 'c'

/** In more lines, as many as its place holds, and a little smaller. */
function shorter(title: TextElement, m: TextMeasurer): TextElement[] {
  const most = Math.max(title.h, heightOf(title, m))
  const whole = Math.min(1, (1.02 * m.width(title.paras, title)) / title.w)
  const changes = [1, 0.95, 0.9, 0.85].flatMap(scale =>
    [1, 0.85, 0.75, 0.65, 0.55].map(share => ({ scale, width: share * whole, down: 0 })),
  )
  return changes.map(change => changed(title, change)).filter(tried => heightOf(tried, m) <= most)
}

function linesIn(text: TextElement, { theme, m, ground }: Looked): Box[] {
  const lines = linesOf(text, { theme, page: ground.page })
  return lines.length > 0 ? lines : [wordsBox(text, m, theme)]
}

function isOnTone(title: TextElement, looked: Looked): boolean {
  const lines = linesIn(title, looked)
  const sheet = toneAround(lines, looked)
  return lines.every(line => line.x >= sheet.x && rightOf(line) <= rightOf(sheet))
}

function inMiddleOfTone(title: TextElement, looked: Looked): TextElement {
  const lines = linesIn(title, looked)
  const [words, sheet] = [spanOf(lines), toneAround(lines, looked)]
  if (!words || sheet.x <= grain || rightOf(sheet) >= looked.ground.page.w) return title
  const [left, right] = [words.x - sheet.x, rightOf(sheet) - rightOf(words)]
  const isAtEdge = left <= 0.5 * title.size && right >= left + 0.4 * title.size
  return isAtEdge ? { ...title, x: title.x + (right - left) / 2 } : title
}

/**
 * From side to side as far as there is no edge for any of these lines: a cloud is narrower at its top, and its edge isn't
 * upright, as `marginsOf` wants it.
 */
function toneAround(lines: Box[], { ground }: Looked): Box {
  const ends = lines.map(line => {
    const toneAt = (x: number) => ground.main({ ...line, x, w: grain })
    // A gradient changes little from one place to the next.
    const endFrom = (x: number, step: number): number =>
      x <= 0 || x >= ground.page.w || colorDistance(toneAt(x), toneAt(x - 2 * step)) > softStep
        ? x
        : endFrom(x + step, step)
    const middle = middleAcross(line)
    return [endFrom(middle, -grain) + grain, endFrom(middle, grain)] as const
  })
  const x = Math.max(...ends.map(([from]) => from))
  return { ...ground.page, x, w: Math.min(...ends.map(([, to]) => to)) - x }
}

/** A title of several lines may come close to the edge of a sheet or a band over it: it stands lower, where it has the room. */
export function keepUnderEdges({ slide, theme, m, ground }: Looked): void {
  const title = ownTexts(slide).find(({ name }) => name === 'Title')
  const box = title && wordsBox(title, m, theme)
  // From the top of the template's own place on, further lines change nothing over the first.
  const isInPlace = !!title?.inherits && title.valign === 'top'
  if (!title || !box || title.turn || isInPlace || box.h < 1.5 * title.line) return
  const [above, below] = [0.6 * title.size, 0.4 * title.size]
  const next = Math.min(...slide.els.flatMap(one => (!one.tpl && 'y' in one && one.y > title.y ? one.y : [])))
  const isFree = (down: number) =>
    ground.evenness({ ...box, y: box.y + down - above, h: above + box.h + below }) > 0.995 &&
    (down === 0 || bottomOf(box) + down + below <= next)
  const down = [0, 4, 8, 12, 16, 20, 24].find(isFree)
  if (down) Object.assign(title, changed(title, { scale: 1, down }))
}

/** Nothing where there is no room for them. */
function onTwoLines(text: TextElement): TextElement | undefined {
  const [para, ...others] = text.paras
  const broken = para && others.length === 0 && !text.turn && text.h >= 2 * text.line ? inTwoLines(para) : undefined
  return broken && { ...text, paras: [broken] }
}

/** About as long as each other, and none ends in a word that leads on to the next one. */
export function inTwoLines(para: TextPara): TextPara | undefined {
  if (para.runs.length > 1) return undefined
  const words = runsText(para.runs)
  const places = Array.from(words.matchAll(/[ \u00a0]/g), ({ index }) => index)
  const costOf = (place: number) => {
    const [before = '', next = ''] = [words.slice(0, place).split(/\s/).at(-1), words.slice(place + 1).split(/\s/)[0]]
    const phrase = Number(leadsOn(before)) - Number(leadsOn(next))
    return Math.abs(2 * place - words.length) / words.length + 0.25 * phrase
  }
  const [middle] = places.toSorted((one, other) => costOf(one) - costOf(other))
  if (middle === undefined) return undefined
  const lines = `${words.slice(0, middle)}\n${words.slice(middle + 1)}`
  return { ...para, runs: [{ ...para.runs[0], text: lines }] }
}
