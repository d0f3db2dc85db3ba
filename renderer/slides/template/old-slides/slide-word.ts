import type { Box } from '../../../../shared/slides/elements'
import { footTypes, titleTypes } from '../../../../shared/slides/own-layouts'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import { colorChild } from '../drawing/colors'
import { groupMapping, type Mapping, nodeBox } from '../drawing/placement'
import {
  alignOf,
  anchorOf,
  boldOf,
  capsOf,
  colorOf,
  faceOf,
  highlightOf,
  insideInsets,
  letterOf,
  linesIn,
  opacityOf,
  sizeOf,
  textOf,
} from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import type { TemplateLayout } from '../layouts'
import { attribute, child, children, firstOf, flag, type Node } from '../nodes'
import { asWordsRun, isOnPage, placeholderOf, smallestBox } from '../placeholders'

export interface SlideWord {
  box: FrameBox
  text: string
  size: number
  /** Of letters that what is behind them shows through. */
  alpha?: number
  /** The type of its placeholder; empty when it is none. */
  ph: string
  /** It stands aslant, as a stamp does. */
  isAslant: boolean
  /** The program writes the slide's number there. */
  isField: boolean
  /** With free lines between them. */
  isInParts: boolean
  /** Of a title: the one that its letters name themselves. */
  typeface?: string
  /** Extra space between its letters. */
  letter?: number
  /** The colour that its points give their bullets themselves. */
  bullet?: string
  /** Or they leave that to their place. */
  hasUsualBullets?: boolean
  /** The colour of most of its letters, where its headings have another. */
  ink?: string
  /** The colour that its first words name themselves. */
  lead?: string
  /** Its first line, where that has a colour of its own. */
  heading?: string
  /** What the slide itself fills their placeholder with. */
  fill?: string
}

export function wordsIn(node: Element, mapping: Mapping, context: PartContext, layout: TemplateLayout): SlideWord[] {
  if (node.localName !== 'grpSp') return slideWord(node, mapping, context, layout) ?? []
  const inner = groupMapping(node, mapping)
  return children(node).flatMap(member => wordsIn(member, inner, context, layout))
}

function slideWord(
  shape: Element,
  mapping: Mapping,
  context: PartContext,
  layout: TemplateLayout,
): [SlideWord] | undefined {
  const body = child(shape, 'txBody')
  const runs = children(body, 'p').flatMap(paragraph => children(paragraph, 'r', 'fld'))
  const looks = runs.filter(run => textOf(run).trim()).map(run => child(run, 'rPr'))
  if (looks.length === 0) return undefined
  const placeholder = placeholderOf(shape)
  const inherited = placeholder && layout.near(placeholder)
  const [own, settings] = [nodeBox(shape, mapping), child(body, 'bodyPr')]
  const isTitle = titleTypes.includes(placeholder?.type ?? '')
  const inside = own && insideInsets(own, [settings], context, smallestBox)
  const turned = isTitle && own?.rot && { turn: own.rot }
  const whole = inside ? { ...(isTitle ? asWordsRun(inside, [settings]) : inside), ...turned } : inherited
  if (!whole || !isOnPage(whole, context.page)) return undefined
  const size = Math.max(...looks.map(look => sizeOf(look, context) ?? 0)) || inherited?.size || 18
  const [alpha = 1] = looks.flatMap(look => opacityOf(look, context) ?? [])
  const anchor = anchorOf(settings) ?? inherited?.anchor ?? 'top'
  const place = isTitle && anchor !== 'top' && !whole.turn ? withoutBlankEnd(whole, body, 1.2 * size) : whole
  const face = (script: 'latin' | 'ea') =>
    ofMost(runs, look => faceOf(look, script, context) ?? inherited?.face?.[script] ?? context.theme.minor[script])
  // Among points, a few stressed words don't tell how the others look.
  const longest = runs.toSorted((a, b) => textOf(b).length - textOf(a).length)[0]
  const telling = /^(body|obj)$/.test(placeholder?.type ?? '') ? [child(longest, 'rPr')] : looks
  // A paragraph inherits nothing from a sample, and LibreOffice has only those, but for footers and numbers.
  const inheritsAlign = !!context.textStyles || footTypes.includes(placeholder?.type ?? '')
  const box = {
    ...place,
    size,
    color:
      (isTitle ? usualColor(runs, inherited?.color, context) : firstOf(telling, look => colorOf(look, context))) ??
      inherited?.color,
    bold: firstOf(telling, boldOf) ?? inherited?.bold,
    italic: flag(child(longest, 'rPr'), 'i') ?? inherited?.italic,
    caps: firstOf(looks, capsOf) ?? inherited?.caps,
    highlight: (highlightOf(child(longest, 'rPr'), context) ?? inherited?.highlight) || undefined,
    face: { latin: face('latin'), ea: face('ea') },
    align: alignOf(child(body, 'p', 'pPr')) ?? (inheritsAlign ? inherited?.align : undefined) ?? 'l',
    anchor,
  }
  const [lead, ink] = [colorOf(looks[0], context), usualColor(runs, inherited?.color, context)]
  const [first, ...others] = children(body, 'p').filter(({ textContent }) => textContent?.trim())
  const isHeaded =
    !!lead && lead !== ink && others.length > 0 && usualColor(children(first, 'r'), ink, context) === lead
  return [
    {
      box,
      // New slides have the house's own lines at their foot.
      text: (placeholder?.type === 'ftr' ? linesIn(body).join('\n') : runs.map(textOf).join('')).trim(),
      size,
      ...(alpha < 1 && { alpha }),
      ph: placeholder?.type ?? '',
      isAslant: (own?.rot ?? 0) % 90 !== 0,
      isField: runs.every(run => !textOf(run).trim() || attribute(run, 'type') === 'slidenum'),
      isInParts: /\S\s*\n\s*\n\s*\S/.test(linesIn(body).join('\n')),
      typeface: isTitle ? firstOf(looks, look => faceOf(look, 'latin', context)) : undefined,
      letter: firstOf(looks, look => letterOf(look, context)),
      bullet: firstOf(children(body, 'p'), p => colorChild(child(p, 'pPr', 'buClr'), context.pal)?.c),
      hasUsualBullets: placeholder?.type === 'body' && children(body, 'p').filter(hasUsualBullet).length > 2,
      ink,
      lead,
      heading: isHeaded ? children(first, 'r').map(textOf).join('').trim() : undefined,
      fill: placeholder && colorChild(child(shape, 'spPr', 'solidFill'), context.pal)?.c,
    },
  ]
}

const hasUsualBullet = (paragraph: Element) =>
  !!paragraph.textContent?.trim() && children(child(paragraph, 'pPr'), 'buClr', 'buNone').length === 0

/** Many a hand moves a title up with empty lines after it. A new one stands as high without these. */
function withoutBlankEnd<Place extends Box>(place: Place, body: Node, line: number): Place {
  const lines = linesIn(body)
  const blank = lines.length - 1 - lines.findLastIndex(text => text.trim())
  return blank > 0 && place.h > (blank + 1) * line ? { ...place, h: place.h - blank * line } : place
}

/** A title may have one word in another colour. */
const usualColor = (runs: Element[], usual: string | undefined, context: PartContext) =>
  ofMost(runs, look => colorOf(look, context) ?? usual)

/** What most letters have. */
function ofMost(runs: Element[], read: (look: Node) => string | undefined): string | undefined {
  const letters = new Map<string | undefined, number>()
  for (const run of runs) {
    const look = read(child(run, 'rPr'))
    letters.set(look, (letters.get(look) ?? 0) + textOf(run).trim().length)
  }
  return [...letters].toSorted((a, b) => b[1] - a[1])[0]?.[0]
}
