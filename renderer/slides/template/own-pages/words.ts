import { lookUp } from '../../../../shared/basics/look-up'
import type { Align } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import { sansFont } from '../../../../shared/slides/fonts'
import { namedMarkFont, runsLeftwards } from '../../../../shared/slides/paragraphs'
import { escapeHtml } from '../../../content/texts/escape-html'
import { withFaces } from '../../deck/template-theme'
import { counted } from '../../layouts/values/numerals'
import { alignments, css, placedAt, tag, verticalPlaces } from '../../markup'
import { usualPitch } from '../../stage/lowered'
import { type TabStop, withTab } from '../../stage/tabs'
import { schemeColor } from '../drawing/colors'
import { anchorOf, colorOf, insideInsets, longestOf, textOf, usualColor } from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import { attribute, child, children, firstOf, type Node, share, whole } from '../nodes'
import { asLevel, type LevelLook, readLevel } from './levels'

/** From where words have what they don't say themselves. */
export interface Inheritance {
  /** The settings of text bodies, the nearest first. */
  bodies: Node[]
  /** The settings of paragraphs: first those meant for this place, then those for all of its kind. */
  near: (level: string) => Node[]
  far: (level: string) => Node[]
  /** Between these two. */
  color?: string
}

const sides = { l: 'flex-start', c: 'center', r: 'flex-end' }

/** The words of a shape as they are, each in its own look. `turn`: of the shape, in degrees. */
export function standingWords(
  shape: Element,
  room: Box,
  turn: number,
  from: Inheritance,
  context: PartContext,
): string {
  const { bodies } = from
  const direction = firstOf(bodies, body => attribute(body, 'vert'))
  const by = lookUp({ vert: 90, vert270: 270 }, direction) ?? 0
  const [w, h] = by ? [room.h, room.w] : [room.w, room.h]
  const box = insideInsets({ x: room.x + (room.w - w) / 2, y: room.y + (room.h - h) / 2, w, h }, bodies, context, {
    w: 1,
    h: 1,
  })
  const isUnwrapped = firstOf(bodies, body => attribute(body, 'wrap')) === 'none'
  const { html, align } = paragraphsOf(shape, from, context)
  const columns = whole(bodies[0], 'numCol') ?? 1
  const style = css({
    ...placedAt(box),
    display: 'flex',
    'flex-direction': 'column',
    'justify-content': verticalPlaces[firstOf(bodies, anchorOf) ?? 'top'],
    'align-items': isUnwrapped ? sides[align] : 'stretch',
    'white-space': isUnwrapped ? 'pre' : 'pre-wrap',
    'writing-mode': direction === 'eaVert' && 'vertical-rl',
    transform: turn + by !== 0 && `rotate(${turn + by}deg)`,
  })
  return html && tag('div', { style }, tag('div', { style: css({ columns: columns > 1 && `${columns}` }) }, html))
}

/** In points. */
const usualTab = 72

/** `align`: of the first one. */
function paragraphsOf(shape: Element, from: Inheritance, context: PartContext): { html: string; align: Align } {
  const fit = firstOf(from.bodies, body => child(body, 'normAutofit'))
  const lookIn = (paragraph: Element, run: Node) => lookOf(paragraph, run, from, context, share(fit, 'fontScale') || 1)
  const paragraphs = children(child(shape, 'txBody'), 'p')
  const looks = paragraphs.map(paragraph => lookIn(paragraph, children(paragraph, 'r', 'fld')[0]))
  const closer = 1 - share(fit, 'lnSpcReduction')
  const counts: number[] = []
  const written = paragraphs.map((paragraph, i) => {
    const look = looks[i] as LevelLook
    const parts = children(paragraph, 'r', 'fld', 'br').filter(run => run.localName === 'br' || textOf(run))
    const runs = parts.map(run => ({
      text: run.localName === 'br' ? '\n' : textOf(run),
      look: lookIn(paragraph, run),
      raised: whole(child(run, 'rPr'), 'baseline') ?? 0,
    }))
    // Browsers show no line after the last break.
    if (runs.at(-1)?.text === '\n') runs.push({ text: '\u200b', look: lookIn(paragraph, undefined), raised: 0 })
    const tab = tabOf(look, look.indent)
    const pitch = typeof look.pitch === 'number' ? usualPitch * look.pitch * closer : `${look.pitch.points}px`
    const hasMark = !!look.mark && runs.length > 0
    const level = whole(child(paragraph, 'pPr'), 'lvl') ?? 0
    counts.splice(level + 1)
    if (runs.length > 0) counts[level] = look.mark?.counting ? (counts[level] ?? 0) + 1 : 0
    const style = css({
      position: 'relative',
      'margin-top': i > 0 && look.before * closer,
      // Margins would take the larger gap, and not both.
      'padding-bottom': look.after,
      'padding-inline-start': look.indent,
      direction: look.isLeftwards && 'rtl',
      'text-indent': !hasMark && look.markAt - look.indent,
      'text-align': alignments[look.align ?? 'l'],
      // An empty one is as high as its letters would be.
      'font-size': runs.length === 0 ? look.size : 1,
      'line-height': `${pitch}`,
      // Without a stop of its own, a tab leads to where the lines go on.
      'tab-size': tab.endsAtTab ? 0 : (tab.tab ?? ((!hasMark && look.indent - look.markAt) || usualTab)),
      display: tab.endsAtTab && 'flow-root',
    })
    const write = (some: typeof runs) => some.map(run => runHtml(run, context)).join('')
    const words = runs.length > 0 ? withTab(runs, tab, write) : '\u200b'
    return tag('div', { style }, hasMark ? markHtml(look, counts[level] ?? 0) : '', words)
  })
  const isEmpty = !child(shape, 'txBody')?.textContent?.trim()
  return { html: isEmpty ? '' : written.join(''), align: looks[0]?.align ?? 'l' }
}

/** From where its lines begin to where they go on after a tab, or end. */
const tabOf = ({ tabAt, endsAtTab }: LevelLook, start: number): TabStop =>
  tabAt > start ? { tab: tabAt - start, ...(endsAtTab && { endsAtTab }) } : {}

/** What a run looks like, and its paragraph. `scale`: by how much too many words were made smaller. */
export function lookOf(paragraph: Element, run: Node, from: Inheritance, context: PartContext, scale = 1): LevelLook {
  const { near, far, color } = from
  const name = `lvl${1 + (whole(child(paragraph, 'pPr'), 'lvl') ?? 0)}pPr`
  const own = [asLevel(paragraph, run ? child(run, 'rPr') : child(paragraph, 'endParaRPr')), ...near(name)]
  const look = readLevel([...own, ...far(name)], context)
  const isLink = !!child(run, 'rPr', 'hlinkClick')
  const said = firstOf(own, level => colorOf(child(level, 'defRPr'), context))
  return {
    ...look,
    size: look.size * scale,
    color: (isLink ? schemeColor(context.pal, 'hlink') : undefined) ?? said ?? color ?? look.color,
    underline: look.underline || isLink,
  }
}

/** How most words of a shape look, or would if there were any. */
export function lookOfWords(shape: Element, from: Inheritance, context: PartContext): LevelLook {
  const runs = children(child(shape, 'txBody'), 'p').flatMap(paragraph => children(paragraph, 'r', 'fld'))
  const longest = longestOf(runs)
  return longest
    ? lookOfRun(longest, from, context)
    : readLevel([...from.near('lvl1pPr'), ...from.far('lvl1pPr')], context)
}

export const lookOfRun = (run: Element, from: Inheritance, context: PartContext): LevelLook =>
  lookOf(run.parentElement as Element, run, from, context)

interface StandingRun {
  text: string
  look: LevelLook
  raised: number
}

function runHtml({ text, look, raised }: StandingRun, context: PartContext): string {
  const { color = usualColor(context), opacity, bold, italic, underline, caps, letter } = look
  // The face for Arabic would stand first.
  const face = { ...look.face, cs: runsLeftwards(text) ? look.face.cs : undefined }
  const style = css({
    color,
    opacity: opacity?.toString(),
    'font-family': withFaces(sansFont, face).css,
    'font-weight': bold ? '700' : '400',
    'font-style': italic && 'italic',
    'text-decoration': underline && 'underline',
    'text-transform': caps === true && 'uppercase',
    'font-variant-caps': caps === 'small' && 'small-caps',
    'letter-spacing': letter,
    'font-size': look.size * (raised ? 0.7 : 1),
    'vertical-align': raised !== 0 && (raised > 0 ? 'super' : 'sub'),
  })
  return tag('span', { style }, escapeHtml(text))
}

function markHtml({ mark, markAt, indent, size, color }: LevelLook, count: number): string {
  if (!mark) return ''
  // Without room before the words, it pushes them aside.
  const place = {
    position: markAt < indent && 'absolute',
    'inset-inline-start': markAt,
    'font-size': size * mark.scale,
    color: mark.color ?? color,
  }
  if (mark.picture) return tag('img', { src: mark.picture, style: css({ ...place, height: 0.7 * size }) })
  // As English: a Chinese face would draw a dot as large as a letter.
  const style = css({ ...place, 'font-family': namedMarkFont(mark.typeface).css })
  return tag('span', { lang: 'en', style }, escapeHtml(mark.counting ? counted(count, mark.counting) : mark.text))
}
