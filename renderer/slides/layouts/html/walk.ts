/*
 * Turns the rendered DOM of an HTML slide into a flat list of slide elements, from back to front.
 * The backgrounds of html and body come first, stretched over the page, then a descent from body
 * hands each child the opacity multiplied so far and the clip that is left. An element is read in
 * one way: as turned words, a drawing, one piece of content, or a box followed by its children.
 * Styles and places come from the live document, which turned words change for a moment.
 */
import type { Box, MathElement, SlideElement, TextElement } from '../../../../shared/slides/elements'
import { bridge } from '../../bridge'
import { liesInside, middleAcross, middleDown, middleOf, rounded } from '../pieces/geometry'
import { type Layer, layers } from '../pieces/shapes'
import { turned } from '../values/turned'
import { boxElements } from './boxes'
import { cornersOf, pictureElement } from './pictures'
import {
  borderBox,
  type Clip,
  fontSizeOf,
  hasWords,
  type Inherited,
  isElement,
  isInlineLevel,
  isSvg,
  marks,
  meeting,
  paddingBox,
  type Reading,
  type Style,
  tellHidden,
  textColorOf,
} from './reading'
import { svgElements } from './svg'
import { textBlockElements } from './text-block'

/** The slide itself cuts what goes past its edges. Words out there are kept, or nobody would be told of them. */
const everywhere: Clip = { x: -1e6, y: -1e6, w: 2e6, h: 2e6 }

/** All that a prepared page shows, in the order in which it is painted. */
export function readPage(html: Document, reading: Reading): SlideElement[] {
  const top = { opacity: 1, clip: everywhere }
  const ground = [html.documentElement, html.body].map(element =>
    boxElements(element, reading.page, 'Background', top, reading),
  )
  return layers(
    layers(ground).filter(({ t }) => t !== 'line' && t !== 'ellipse'),
    walkElement(html.body, top, reading),
  )
}

function walkElement(element: Element, around: Inherited, reading: Reading): Layer {
  const style = getComputedStyle(element)
  const own = { ...around, opacity: around.opacity * Number(style.opacity) }
  if (style.display === 'none' || own.opacity <= 0.01) return []
  const turn = isElement(element) && hasWords(element) && !isSvg(element) && turnOf(element, style)
  // This passes around and not own, because the walk inside turnedWords multiplies in this
  // element's opacity itself; 0.5 would otherwise count twice, as 0.25. On undefined, the element
  // is read below as a box without its turn.
  const words = turn && turnedWords(element, turn, around, reading)
  if (words) return words
  for (const [applies, text] of leftOut) if (applies(style)) reading.warnings.add(text)
  if (element.localName === 'body') return walkChildren(element, own, reading)

  const box = borderBox(element)
  // Hidden boxes still have their children walked, since CSS lets a child of a hidden parent be
  // visible again; only their own paint is dropped.
  const shown = style.visibility !== 'hidden'
  if (isSvg(element)) return shown && svgElements(element, box, own.opacity, reading)
  const code = element.getAttribute(marks.drawn)
  if (code) return shown && { t: 'draw', ...rounded(box), kind: 'html', code }
  const paint = shown && boxElements(element, box, 'Box', own, reading)
  const content = contentOf(element, own, reading)
  if (content) return shown && [paint, content()]
  const clip = style.overflow === 'visible' ? own.clip : clipIn(box, style, own.clip, reading)
  if (!clip && shown) tellHidden(element, reading)
  return [paint, !!clip && walkChildren(element, { ...own, clip }, reading)]
}

function clipIn(box: Box, style: Style, around: Clip, { page }: Reading): Clip | null {
  const inside = paddingBox(box, style)
  // A box that holds the whole page, give or take 1, adds no clip, so words past the slide's edge
  // are kept.
  if (liesInside(page, inside, 1)) return around
  const shown = meeting(inside, around)
  return shown && { ...shown, ...cornersOf(style, box, around, shown) }
}

/** By how many degrees words are turned and nothing else, as beside an axis. */
function turnOf({ textContent }: Element, { transform, writingMode }: Style): number {
  const [a = 1, b = 0, c = 0, d = 1] = (transform.match(/-?[\d.]+(?:e-?\d+)?/g) ?? []).map(Number)
  // A pure turn has a = d, b = -c and determinant 1. For rotate(-90deg) the matrix begins 0, -1,
  // 1, 0, so all three differences are 0 and atan2(-1, 0) gives -90; scale(2) misses the
  // determinant by 3 and counts as no turn. Vertical text with rotate(180deg) comes to 270.
  const isTurnOnly = Math.abs(a - d) + Math.abs(b + c) + Math.abs(a * d - b * c - 1) < 0.01
  // Where Chinese runs downwards, its letters stand upright.
  const isOnSide = writingMode.startsWith('vertical') && !/[\u3040-\u9fff\uac00-\ud7af]/.test(textContent ?? '')
  return isTurnOnly ? (Math.round((Math.atan2(b, a) * 180) / Math.PI) + (isOnSide ? 90 : 0)) % 360 : 0
}

/** Turned words are read as they lie without their turn, and stand around the same middle with it. */
function turnedWords(element: HTMLElement, turn: number, own: Inherited, reading: Reading): TextElement[] | undefined {
  const at = middleOf(borderBox(element))
  const { width, height, writingMode } = getComputedStyle(element)
  const written = element.style.cssText
  const level = { 'writing-mode': 'horizontal-tb', width: height, height: width }
  const upright = { transform: 'none', ...(writingMode.startsWith('vertical') && level) }
  // Without its transform and vertical writing the element gets 0 from turnOf, which ends the
  // recursion when it is walked again. Priority important lets these values win over the page's
  // style sheets.
  for (const [name, value] of Object.entries(upright)) element.style.setProperty(name, value, 'important')
  const from = middleOf(borderBox(element))
  const els = layers(walkElement(element, { ...own, clip: everywhere }, reading))
  element.style.cssText = written
  const texts = els.filter(one => one.t === 'text')
  // Nothing but words can be turned.
  if (texts.length < els.length) return undefined
  return texts.map(text => {
    // Offsets are taken from the middle of the level box, turned, and added to the middle of the
    // turned one; w and h stay those of level text, as turn carries the rotation.
    const [across, down] = turned([middleAcross(text) - from.x, middleDown(text) - from.y], turn)
    const { w, h } = text
    return { ...text, ...rounded({ x: at.x + across - w / 2, y: at.y + down - h / 2, w, h }), turn }
  })
}

const leftOut: [applies: (style: Style) => boolean, warning: string][] = [
  [
    ({ transform }) => transform !== 'none' && !transform.startsWith('matrix(1, 0, 0, 1,'),
    'a rotation or scaling (transform) is left out: the shape is drawn upright, in its box — design it so',
  ],
  [({ filter }) => filter !== 'none', 'filters (blur, drop-shadow…) are left out — do without them'],
  [
    ({ writingMode }) => writingMode.includes('vertical'),
    'vertical writing is drawn across — use one character a line instead',
  ],
]

/** How to read an element that is one thing, and not a holder of others. */
function contentOf(element: Element, own: Inherited, reading: Reading): (() => Layer) | undefined {
  // Readers are returned as functions so that a hidden element's content is never built, while its
  // kind still keeps its children from being walked.
  if (element.localName === 'img') return () => pictureElement(element as HTMLImageElement, own.clip, reading)
  if (element.localName === 'video') return () => videoElement(element)
  if (element.hasAttribute(marks.formula)) return () => mathElement(element, reading)
  if (hasWords(element) && [...element.children].every(isInlineLevel))
    return () => textBlockElements(element, own, reading, object => walkElement(object, own, reading))
}

function walkChildren(parent: Element, own: Inherited, reading: Reading): Layer {
  return [...parent.children]
    .map(child => ({ child, level: stackingOf(getComputedStyle(child)) }))
    .sort((a, b) => a.level - b.level)
    .map(({ child }) => walkElement(child, own, reading))
}

function stackingOf({ position, zIndex }: Style): number {
  const index = Number(zIndex) || 0
  // Siblings fall into three bands: z-index -1 gives -1001, a static element 0, and a positioned
  // one 1000 with auto or 1002 with 2. The sort is stable, so equals keep their order in the page.
  return position === 'static' ? 0 : index + (index < 0 ? -1000 : 1000)
}

function videoElement(video: Element): Layer {
  const src = video.getAttribute('src') || video.querySelector('source')?.getAttribute('src')
  return !!src && { t: 'video', ...rounded(borderBox(video)), src: bridge().stored(src) }
}

function mathElement(placeholder: Element, { theme }: Reading): MathElement {
  const style = getComputedStyle(placeholder)
  return {
    t: 'math',
    ...rounded(borderBox(placeholder)),
    latex: placeholder.getAttribute(marks.formula) ?? '',
    size: fontSizeOf(style),
    color: textColorOf(style) ?? theme.text,
    ...(placeholder.hasAttribute(marks.inline) && { inline: true }),
  }
}
