import { ellipsize } from '../../../shared/basics/values'
import { controlLine } from './control-line'
import {
  actionable,
  clip,
  dialogs,
  fieldRoles,
  frames,
  gridCells,
  interactiveRoles,
  isVisible,
  roleOf,
  shownText,
  textBlocks,
} from './elements'
import { scrollingBoxes } from './handle'
import { nameOf, wordsOn } from './names'
import { controlsIn, type Piece, piecesIn } from './pieces'
import type { PageSnapshot } from './records'
import { refOf } from './refs'
import { withoutCardNumbers } from './secrets'

/** What they hold is indented. */
const groups = 'ul, ol, nav, form, table, section, dialog, [role=dialog]'
const rows = 'tr, [role=row]'
const cells = 'td, th, [role=cell], [role=gridcell], [role=columnheader], [role=rowheader]'
/** An old price must not be taken for the new one. */
const struckOut = 's, del, strike'
const onlySeparators = /^[\s|·•,，、/›»:：*.。()（）]*$/
const deepestIndent = 6
/** So much of a text is told even where the budget ends. */
const leastText = 300
/** Some pages keep all that the user does in their address. */
const longestAddress = 2000
/** A frame that is smaller shows nothing: it counts visitors. */
const leastFrame = 20

export function snapshot(budget: number): PageSnapshot {
  const root: HTMLElement | null = document.body ?? document.documentElement
  const outline = new Outline()
  // A page that has only begun to arrive has none. Its own words are told like those of any box.
  if (root) outline.tell([{ element: root, role: '', isControl: false, pieces: piecesIn(root), holdsMore: true }], 0)
  const text = `${headLines().join('\n')}\n\n${outline.written(budget).join('\n')}`
  return { text: withoutCardNumbers(text), refs: outline.refs, url: location.href, title: document.title }
}

interface Line {
  /** How far it is from the screen: below 0 above it, 0 on it. */
  distance: number
  write(room: number): string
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
    const add = (write: Line['write']) => this.add(element, depth, write)
    if (isControl) {
      const ref = refOf(element)
      this.refs++
      add(() => `[${ref}] ${controlLine(element, role)}`)
      const mayHoldMore = !fieldRoles.has(role) || role === 'combobox' // with its options
      if (mayHoldMore) this.tell(isNamedInFull(element, role) ? controlsIn(pieces) : pieces, depth + 1)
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
      this.addText(element, depth, wholeOf(markedText(element)))
    } else if (element.matches(rows)) {
      this.tellRow(cellsIn(pieces), depth)
    } else {
      this.tellInOrder(piece, depth)
    }
  }

  /** Its own words, and between them what else it holds. What a component has drawn itself comes first. */
  private tellInOrder({ element, pieces }: Piece, depth: number): void {
    const inner = element.matches(groups) || element.shadowRoot ? depth + 1 : depth
    const rest = [...pieces].reverse()
    let words = ''
    for (const node of [...(element.shadowRoot?.childNodes ?? []), ...element.childNodes]) {
      words += ownText(node, element)
      while (holds(node, rest.at(-1)?.element)) {
        this.addText(element, depth, wholeOf(words))
        this.tell(rest.splice(-1), inner)
        words = ''
      }
    }
    this.addText(element, depth, wholeOf(words))
  }

  /** Cells stand side by side, so that an empty one keeps its place. */
  private tellRow(row: Piece[], depth: number): void {
    let texts: string[] = []
    const end = ({ element }: Piece) => {
      if (texts.some(Boolean)) this.addText(element, depth, texts.join(' | '))
      texts = []
    }
    for (const piece of row) {
      const { element, isControl, holdsMore } = piece
      if (isControl || holdsMore) {
        end(piece)
        this.tellOne(piece, depth)
        continue
      }
      const text = wholeOf(markedText(element) || pictureIn(element))
      if (element.matches(gridCells)) {
        this.refs++
        texts.push(`[${refOf(element)}] ${text}`.trim())
      } else if (text || element.matches(cells)) texts.push(text)
    }
    const last = row.at(-1)
    if (last) end(last)
  }

  private addText(element: HTMLElement, depth: number, text: string): void {
    if (onlySeparators.test(text)) return
    this.add(element, depth, room => {
      const told = ellipsize(text, Math.max(room, leastText))
      return element.closest(struckOut) ? `~~${told}~~` : told
    })
  }

  private add(element: HTMLElement, depth: number, write: Line['write']): void {
    const { top, bottom } = element.getBoundingClientRect()
    const distance = bottom < 0 ? bottom : Math.max(0, top - innerHeight)
    this.lines.push({ distance, write: room => '  '.repeat(Math.min(depth, deepestIndent)) + write(room) })
  }

  /** All that is on the screen, then what is nearest to it. A line that finds no room is never written. */
  written(budget: number): string[] {
    let length = 0
    for (const line of [...this.lines].sort((a, b) => hurry(a) - hurry(b))) {
      if (length > budget) break
      line.text = line.write(budget - length)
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

const wholeOf = (text: string) => clip(text, Number.POSITIVE_INFINITY)

/** People read on more often than back. */
const hurry = ({ distance }: Line) => (distance < 0 ? -3 * distance : distance)

/** Grids put boxes around some cells of a row, to scroll them. */
function cellsIn(row: Piece[]): Piece[] {
  const isBox = ({ element, isControl, pieces }: Piece) =>
    !isControl && !element.matches(cells) && pieces.some(one => one.element.matches(cells))
  return row.flatMap(piece => (isBox(piece) ? cellsIn(piece.pieces) : piece))
}

/** Whether its name is all that is written on it. */
function isNamedInFull(element: HTMLElement, role: string): boolean {
  return interactiveRoles.has(role) || nameOf(element, role).includes(clip(wordsOn(element), 1000))
}

/** A label whose words stand in the line of its field. */
function namesItsField(label: HTMLElement): boolean {
  const field = label instanceof HTMLLabelElement && label.control
  return field && isVisible(field) ? nameOf(field, roleOf(field)) === clip(wordsOn(label), 1000) : false
}

function markedText(element: HTMLElement): string {
  const old = [...element.querySelectorAll<HTMLElement>(struckOut)].map(shownText).filter(text => text.trim())
  return old.reduce((all, text) => all.replace(text, () => `~~${text}~~`), shownText(element))
}

/** A tick or a cross says as much as a word, and what its makers call it tells one from the other. */
function pictureIn(cell: Element): string {
  const pictures = cell.querySelectorAll<HTMLElement>('img[alt]:not([alt=""]), svg, i[class], [role=img]')
  const picture = [...pictures].find(isVisible)
  return picture ? nameOf(picture, '') || 'picture' : ''
}

/** Also what lies in a component. */
function holds(node: Node, element?: Element): boolean {
  const root = element?.getRootNode()
  return !!element && (node.contains(element) || (root instanceof ShadowRoot && holds(node, root.host)))
}

/** What stands between elements. A component may put it into a button, or into what isn't shown. */
function ownText(node: Node, { shadowRoot }: Element): string {
  if (!(node instanceof Text)) return ' '
  const slot = node.assignedSlot
  const isShown = !shadowRoot || (slot && !slot.closest(actionable) && slot.parentElement?.checkVisibility() !== false)
  return isShown ? node.data : ' '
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
