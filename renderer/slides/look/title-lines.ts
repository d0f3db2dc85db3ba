// Titles that stand on something, or beside it, and seem to run over its edge.
import { colorDistance } from '../../../shared/slides/colors'
import type { TextElement, TextPara } from '../../../shared/slides/elements'
import { titleTypes } from '../../../shared/slides/own-layouts'
import { runsText } from '../../../shared/slides/paragraphs'
import { bottomOf, rightOf } from '../layouts/pieces/geometry'
import { leadsOn } from './best-breaks'
import { softStep } from './ground-fields'
import { changed } from './keep-clear'
import { type Looked, ownTexts, wordsBox } from './looked'

/** A title that ends right before a drawing seems to run into it: it takes two lines, where there is room for them. */
export function breakBeforeDrawings({ slide, theme, m, ground }: Looked): void {
  for (const text of ownTexts(slide)) {
    const box = wordsBox(text, m, theme)
    if (!titleTypes.includes(text.fills?.type ?? '') || box.h > 1.5 * text.line) continue
    const isDrawn = [0, 0.5].some(share => {
      const line = { ...box, y: box.y + share * box.h, h: 0.5 * box.h, w: text.size }
      const [last, next] = [-1, 0].map(by => ground.main({ ...line, x: rightOf(box) + by * text.size }))
      return colorDistance(last ?? '', next ?? '') > 12
    })
    const broken = isDrawn ? onTwoLines(text) : undefined
    // The second may not stand on the line that is drawn under titles.
    const isFree = !!broken && ground.evenness(wordsBox(broken, m, theme)) > ground.evenness(box) - 0.02
    if (isFree) text.paras = broken.paras
  }
}

/** The title of a cover that begins on a cloud or a sheet stays on that, however pale it is: on two lines, or a little smaller. */
export function keepOnTone({ slide, theme, m, ground }: Looked): void {
  for (const text of slide.bare ? ownTexts(slide).filter(({ name }) => name === 'Title') : []) {
    const isOnTone = (tried: TextElement) => !ground.leavesTone(wordsBox(tried, m, theme))
    if (wordsBox(text, m, theme).h > 1.5 * text.line || isOnTone(text)) continue
    const smaller = [0.95, 0.9, 0.85].map(scale => changed(text, { scale, down: 0 }))
    const better = [onTwoLines(text), ...smaller].find(tried => tried && isOnTone(tried))
    if (better) Object.assign(text, better)
  }
}

/** The title of a cover that begins at the very edge of a cloud or a sheet stands in its middle, unless other words begin there, too. */
export function centreOnTone({ slide, theme, m, ground }: Looked): void {
  const texts = slide.bare ? ownTexts(slide) : []
  const title = texts.find(({ name }) => name === 'Title')
  if (!title || title.turn || texts.some(one => one !== title && Math.abs(one.x - title.x) < 12)) return
  const box = wordsBox(title, m, theme)
  const steps = Array.from({ length: 60 }, (_, i) => 4 * i)
  const isOther = (x: number) => colorDistance(ground.main({ ...box, x, w: 4 }), ground.main(box)) > softStep
  const left = steps.find(by => isOther(box.x - by - 4)) ?? Infinity
  const right = steps.find(by => isOther(rightOf(box) + by))
  if (right === undefined || left > 0.5 * title.size || right < left + 0.4 * title.size) return
  Object.assign(title, { x: title.x + (right - left) / 2 })
}

/** A title of several lines may come close to the edge of a sheet or a band over it: it stands lower, where it has the room. */
export function keepUnderEdges({ slide, theme, m, ground }: Looked): void {
  const [title] = slide.bare ? [] : ownTexts(slide).filter(({ name }) => name === 'Title')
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
