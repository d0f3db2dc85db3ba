/** What can be seen on a page, and what of it can be pressed. */
import {
  actionable,
  clip,
  frames,
  holdsMiddleOf,
  interactiveRoles,
  isDrawn,
  isDrawnTick,
  isInteractive,
  isPressed,
  isVisible,
  roleOf,
  shownText,
  textBlocks,
  tickRoles,
  ticks,
} from './elements'
import { nameOf, wordsOn } from './names'

const unread = 'script, style, noscript, template, svg, canvas, object, embed, head, meta, link'
const skipped = `${unread}, [aria-hidden=true]`

/** Something on the page that can be seen, with all that can be seen in it. */
export interface Piece {
  element: HTMLElement
  role: string
  /** The piece gets a number. */
  isControl: boolean
  pieces: Piece[]
  /** Something in it must be told on its own. */
  holdsMore: boolean
}

export function piecesIn(parent: HTMLElement | ShadowRoot | null): Piece[] {
  const pieces: Piece[] = []
  // Not by `children`: in a hotel's form that is the field of this name.
  for (let child = parent?.firstElementChild; child; child = child.nextElementSibling) {
    const element = child as HTMLElement
    if (element.matches(skipped) || isDrawnTick(element)) continue
    if (isVisible(element)) pieces.push(...piecesOf(element))
    // Around a field that only seems to be hidden, there may be a box that is hidden in the same way.
    else if (element.checkVisibility()) {
      pieces.push(...[...element.querySelectorAll<HTMLElement>('input, select')].filter(isVisible).flatMap(piecesOf))
    }
  }
  return withoutPictures(pieces)
}

/** A tick box that can't be seen is drawn by something at the same place, which is no other thing to press. */
function withoutPictures(pieces: Piece[]): Piece[] {
  const unseen = controlsIn(pieces).filter(
    ({ element }) => element.matches(ticks) && !isDrawn(element) && element.checkVisibility(),
  )
  const isPicture = ({ element, role, isControl }: Piece) =>
    isControl &&
    !interactiveRoles.has(role) &&
    !clip(shownText(element), 9) &&
    unseen.some(tick => touch(element, tick.element))
  return unseen.length > 0 ? pieces.filter(piece => !isPicture(piece)) : pieces
}

function touch(one: Element, other: Element): boolean {
  const [a, b] = [one.getBoundingClientRect(), other.getBoundingClientRect()]
  return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom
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
  if (inner.length === 0) return [piece]
  if (interactiveRoles.has(role)) return [{ ...piece, pieces: inner.flatMap(one => othersIn(one, piece)) }]
  const words = clip(wordsOn(element), 100)
  if (words.length === 100) return [piece]
  // What is said on a box may be just the choice, or the names, of what is in it.
  if (inner.some(one => one.role === 'combobox')) return inner
  const names = inner.map(one => nameOf(one.element, one.role))
  const own = names.reduce((left, name) => left.replace(name, ''), words).trim()
  return !own || names.some(name => name.includes(words)) ? inner : [piece]
}

/** What can be pressed in a button, a tab or a branch without pressing the same as outside of it. */
function othersIn(inner: Piece, { element, role }: Piece): Piece[] {
  const isOther = tickRoles.has(inner.role)
    ? role !== 'option' // which tells by itself whether it is chosen
    : nameOf(inner.element, inner.role) !== nameOf(element, role) &&
      (interactiveRoles.has(inner.role) || !holdsMiddleOf(inner.element, element))
  return isOther ? [inner] : controlsIn(inner.pieces)
}

/** Those that lie in no other one. */
export function controlsIn(pieces: Piece[]): Piece[] {
  return pieces.flatMap(piece => (piece.isControl ? piece : controlsIn(piece.pieces)))
}
