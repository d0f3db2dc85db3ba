import { controlLine } from './control-line'
import {
  actionable,
  clip,
  fieldRoles,
  interactiveRoles,
  isDrawn,
  isInteractive,
  isPressed,
  isVisible,
  nameOf,
  roleOf,
  shownText,
  ticks,
  wordsOn,
} from './elements'
import { scrollingBoxes } from './handle'
import type { PageSnapshot } from './records'
import { refOf } from './refs'

const unread = 'script, style, noscript, template, svg, canvas, object, embed, head, meta, link'
const skipped = `${unread}, [aria-hidden=true]`
const frames = 'iframe, frame'
const textBlocks =
  'p, li, td, th, dd, dt, blockquote, figcaption, pre, caption, label, span, em, strong, b, i, small, code, time, h1, h2, h3, h4, h5, h6'
/** What they hold is indented. */
const groups = 'ul, ol, nav, form, table, section, dialog, [role=dialog]'
const dialogs = 'dialog[open], [role=dialog]:not([aria-hidden=true]), [aria-modal=true]'
const rows = 'tr, [role=row]'
const onlySeparators = /^[\s|·•,，、/›»:：*]*$/
const deepestIndent = 6
/** Some pages keep all that the user does in their address. */
const longestAddress = 2000
/** A frame that is smaller shows nothing: it counts visitors. */
const leastFrame = 20

export function snapshot(budget: number): PageSnapshot {
  const root: HTMLElement | null = document.body ?? document.documentElement
  const outline = new Outline()
  if (root) outline.tell(piecesIn(root), 0) // a page that has only begun to arrive has none
  const text = `${headLines().join('\n')}\n\n${outline.written(budget).join('\n')}`
  return { text, refs: outline.refs, url: location.href, title: document.title }
}

/** Something on the page that can be seen, with all that can be seen in it. */
interface Piece {
  element: HTMLElement
  role: string
  /** It gets a number. */
  isControl: boolean
  pieces: Piece[]
  /** Something in it must be told on its own. */
  holdsMore: boolean
}

function piecesIn(parent: HTMLElement | ShadowRoot | null): Piece[] {
  const pieces: Piece[] = []
  // Not by `children`: in a hotel's form that is the field of this name.
  for (let child = parent?.firstElementChild; child; child = child.nextElementSibling) {
    const element = child as HTMLElement
    if (element.matches(skipped)) continue
    if (isVisible(element)) pieces.push(...piecesOf(element))
    // Around a field that only seems to be hidden, there may be a box that is hidden in the same way.
    else if (element.checkVisibility()) {
      pieces.push(...[...element.querySelectorAll<HTMLElement>('input, select')].filter(isVisible).flatMap(piecesOf))
    }
  }
  // A tick box that is not seen is drawn by something beside it.
  const isItsPicture = ({ element, role, isControl }: Piece) =>
    isControl && !interactiveRoles.has(role) && !clip(shownText(element), 9)
  const hidden = pieces.some(({ element }) => element.matches(ticks) && !isDrawn(element))
  return hidden ? pieces.filter(piece => !isItsPicture(piece)) : pieces
}

function piecesOf(element: HTMLElement): Piece[] {
  const role = roleOf(element)
  const isOpaque = element.shadowRoot !== null || element.matches(frames) // its text is no part of that around it
  const pieces =
    isOpaque || holdsMoreThanText(element, role) ? [...piecesIn(element.shadowRoot), ...piecesIn(element)] : []
  const holdsMore = isOpaque || pieces.some(piece => piece.isControl || piece.holdsMore)
  const piece = { element, role, isControl: isInteractive(element, role), pieces, holdsMore }
  return piece.isControl ? withOneNumber(piece) : [piece]
}

/** Spares the look at every word of a text. */
function holdsMoreThanText(element: HTMLElement, role: string): boolean {
  if (interactiveRoles.has(role)) return element.querySelector(actionable) !== null
  if (!element.matches(textBlocks)) return true
  const inside = [...element.querySelectorAll('*')]
  return inside.some(one => one.shadowRoot || one.matches(`${actionable}, ${frames}`) || isPressed(one))
}

/** One thing to press has one number, however many boxes it is made of. */
function withOneNumber(piece: Piece): Piece[] {
  const { element, role } = piece
  const inner = controlsIn(piece.pieces)
  if (interactiveRoles.has(role)) {
    return [{ ...piece, pieces: inner.filter(one => interactiveRoles.has(one.role)) }]
  }
  const [only, another] = inner
  const words = clip(wordsOn(element), 100)
  const isNamed = only && !another && nameOf(only.element, only.role).includes(words)
  const isValue = inner.some(one => one.role === 'combobox') && words.length < 100
  return isNamed || isValue ? inner : [piece]
}

/** Those that lie in no other one. */
function controlsIn(pieces: Piece[]): Piece[] {
  return pieces.flatMap(piece => (piece.isControl ? piece : controlsIn(piece.pieces)))
}

interface Line {
  /** How far it is from the screen: below 0 above it, 0 on it. */
  distance: number
  write(): string
  text?: string
}

class Outline {
  refs = 0
  private readonly lines: Line[] = []

  tell(pieces: Piece[], depth: number): void {
    for (const piece of pieces) this.tellOne(piece, depth)
  }

  private tellOne(piece: Piece, depth: number): void {
    const { element, role, isControl, pieces, holdsMore } = piece
    const add = (write: () => string) => this.add(element, depth, write)
    if (isControl) {
      const ref = refOf(element)
      this.refs++
      add(() => `[${ref}] ${controlLine(element, role)}`)
      if (!fieldRoles.has(role)) this.tell(isNamedInFull(element, role) ? controlsIn(pieces) : pieces, depth + 1)
    } else if (namesItsField(element)) {
      this.tell(controlsIn(pieces), depth)
    } else if (element.matches(frames)) {
      const { width, height } = element.getBoundingClientRect()
      if (Math.min(width, height) >= leastFrame) add(() => `frame ${JSON.stringify(nameOf(element, ''))}`)
    } else if (role === 'img') {
      const text = clip(element.getAttribute('alt'), 80)
      if (text) add(() => `img ${JSON.stringify(text)}`)
    } else if (role === 'heading') {
      const text = clip(shownText(element), 120)
      const level = Number(/^h([1-6])$/.exec(element.localName)?.[1] ?? 2)
      if (text) add(() => `${'#'.repeat(level)} ${text}`)
      if (holdsMore) this.tell(pieces, depth) // the results of a search are links in headings
    } else if (element.matches(textBlocks) && !holdsMore) {
      this.addText(piece.element, depth, clip(shownText(element), 300))
    } else if (element.matches(rows)) {
      this.tellRow(pieces, depth)
    } else {
      this.addText(element, depth, clip(ownText(element), 240))
      this.tell(pieces, element.matches(groups) || element.shadowRoot ? depth + 1 : depth)
    }
  }

  /** Cells stand side by side, so that an empty one keeps its place. */
  private tellRow(cells: Piece[], depth: number): void {
    let texts: string[] = []
    const end = ({ element }: Piece) => {
      if (texts.some(Boolean)) this.addText(element, depth, texts.join(' | '))
      texts = []
    }
    for (const cell of cells) {
      if (!cell.isControl && !cell.holdsMore) texts.push(clip(shownText(cell.element), 300))
      else {
        end(cell)
        this.tellOne(cell, depth)
      }
    }
    const last = cells.at(-1)
    if (last) end(last)
  }

  private addText(element: HTMLElement, depth: number, text: string): void {
    if (!onlySeparators.test(text)) this.add(element, depth, () => text)
  }

  private add(element: HTMLElement, depth: number, write: () => string): void {
    const { top, bottom } = element.getBoundingClientRect()
    const distance = bottom < 0 ? bottom : Math.max(0, top - innerHeight)
    this.lines.push({ distance, write: () => '  '.repeat(Math.min(depth, deepestIndent)) + write() })
  }

  /** All that is on the screen, then what is nearest to it. A line that finds no room is never written. */
  written(budget: number): string[] {
    let length = 0
    for (const line of [...this.lines].sort((a, b) => hurry(a) - hurry(b))) {
      if (length > budget) break
      line.text = line.write()
      length += line.text.length + 1
    }
    return [...this.withGaps()]
  }

  private *withGaps(): Generator<string> {
    let [above, below] = [0, 0]
    for (const line of [...this.lines, null]) {
      if (line && line.text === undefined) {
        line.distance < 0 ? above++ : below++
        continue
      }
      if (above > 0) yield `… (${above} more lines above: scroll up to see them)`
      if (below > 0) yield `… (${below} more lines below: scroll down to see them)`
      above = below = 0
      if (line?.text) yield line.text
    }
  }
}

/** People read on more often than back. */
const hurry = ({ distance }: Line) => (distance < 0 ? -3 * distance : distance)

/** Whether its name is all that is written on it. */
function isNamedInFull(element: HTMLElement, role: string): boolean {
  return interactiveRoles.has(role) || nameOf(element, role).includes(clip(wordsOn(element), 1000))
}

/** A label whose words stand in the line of its field. */
function namesItsField(label: HTMLElement): boolean {
  const field = label instanceof HTMLLabelElement && label.control
  return field && isVisible(field) ? nameOf(field, roleOf(field)) === clip(wordsOn(label), 1000) : false
}

function ownText(element: HTMLElement): string {
  return [...element.childNodes].map(node => (node instanceof Text ? node.data : ' ')).join('')
}

function headLines(): string[] {
  const lines = [`Page: ${clip(document.title, 120)}`, `URL: ${clip(location.href, longestAddress)}`, extentLine()]
  // Pages keep dialogs ready inside boxes that they hide.
  const dialog = [...document.querySelectorAll<HTMLElement>(dialogs)].find(
    one => one.checkVisibility() && isVisible(one),
  )
  if (dialog) lines.push(`A dialog is open: ${JSON.stringify(clip(dialog.ariaLabel || shownText(dialog), 80))}`)
  return lines
}

function extentLine(): string {
  if (document.contentType === 'application/pdf') {
    return "It is a PDF, whose text can't be listed here: read it with fetch_url, or look at a screenshot"
  }
  const height = Math.max(0, ...[document.documentElement, document.body].map(element => element?.scrollHeight ?? 0))
  const hidden = height - innerHeight
  if (hidden > 4) {
    return `Scrolled ${Math.round((scrollY / hidden) * 100)}% (page ${height}px tall, ${innerHeight}px visible)`
  }
  const [box] = scrollingBoxes()
  if (!box) return 'The whole page is visible'
  const { scrollTop, scrollHeight, clientHeight } = box
  const share = Math.round((scrollTop / (scrollHeight - clientHeight)) * 100)
  return `The whole page is visible, but for a box in it: scrolled ${share}% (${scrollHeight}px tall, ${clientHeight}px visible)`
}
