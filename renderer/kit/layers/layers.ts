import { type RefObject, useEffect, useEffectEvent, useState } from 'react'

/**
 * The open floating layers, the topmost last. Only the topmost answers Escape, Tab and presses outside of it, and each
 * gives the focus back to what opened it.
 */
const layers: Layer[] = []

interface Layer {
  /** A modal has a backdrop as its parent; pressing that closes it. */
  kind: 'popover' | 'modal'
  panel: HTMLElement
  /** A press on the anchor is left to the anchor, which opens and closes its popover itself. */
  anchor?: Element | null
  close(): void
}

interface LayerOptions extends Omit<Layer, 'panel'> {
  open: boolean
  panel: RefObject<HTMLElement | null>
}

/** Makes a panel with the attribute `data-layer` a layer while it is open. Call it where the panel is drawn. */
export function useLayer({ open, kind, panel, anchor, close }: LayerOptions): void {
  // Read while the panel is drawn for the first time: a field with autofocus takes the focus before any effect runs.
  const [opener] = useState(() => document.activeElement)
  const onClose = useEffectEvent(close)

  useEffect(() => {
    const box = panel.current
    if (!open || !box) return
    openers.set(box, opener === document.body ? (anchor ?? null) : opener)
    const end = addLayer({ kind, panel: box, anchor, close: () => onClose() })
    takeFocus(kind, box)
    return () => {
      end()
      giveFocusBack(box)
    }
  }, [open, kind, panel, anchor, opener])
}

/**
 * Hands the keyboard to something in the window itself. An open dialog or menu keeps it, as the next key is an answer to
 * that, and passes it on when it closes.
 */
export function giveKeyboard(target: HTMLElement): void {
  const [lowest] = layers
  if (lowest && document.activeElement !== target) openers.set(lowest.panel, target)
  else target.focus()
}

let listening: AbortController | undefined

function addLayer(layer: Layer) {
  if (layer.kind === 'modal') for (const below of layers) if (below.kind === 'popover') below.close()
  layers.push(layer)
  listening ??= listen()
  return () => {
    layers.splice(layers.indexOf(layer), 1)
    if (layers.length > 0) return
    listening?.abort()
    listening = undefined
  }
}

function listen() {
  const controller = new AbortController()
  const { signal } = controller
  window.addEventListener('keydown', onKeyFirst, { capture: true, signal })
  window.addEventListener('keydown', onKeyLast, { signal })
  window.addEventListener('mousedown', onPress, { capture: true, signal })
  window.addEventListener('focusin', onFocus, { signal })
  window.addEventListener('blur', closePopovers, { signal })
  return controller
}

function onKeyFirst(event: KeyboardEvent) {
  const top = layers.at(-1)
  if (!top) return
  if (event.key === 'Tab') keepTabInside(event, top)
  if (top.kind === 'popover' && isEscape(event)) {
    event.preventDefault()
    event.stopPropagation() // nothing below may take it for its own
    top.close()
  }
}

/** A dialog comes last: its content may want Escape first, for example to leave a field that is being edited. */
function onKeyLast(event: KeyboardEvent) {
  const top = layers.at(-1)
  if (top?.kind !== 'modal' || !isEscape(event) || event.defaultPrevented) return
  event.preventDefault()
  top.close()
}

/** While text is being composed, Escape belongs to the input method. */
const isEscape = (event: KeyboardEvent) => event.key === 'Escape' && !event.isComposing

function onPress(event: MouseEvent) {
  const target = event.target instanceof Node ? event.target : null
  let closed = false
  for (const layer of layers.toReversed()) {
    if (layer.kind === 'modal') {
      const opened = event.detail > 1 // by the first press of a double click
      if (!closed && !opened && target === layer.panel.parentElement) layer.close()
      return
    }
    if (layer.panel.contains(target) || layer.anchor?.contains(target)) return
    layer.close()
    closed = true
  }
}

/** The focus has left a popover, by a shortcut for example: it would only be in the way now. */
function onFocus({ target, relatedTarget: from }: FocusEvent) {
  const top = layers.at(-1)
  if (top?.kind !== 'popover' || !(target instanceof Element) || !(from instanceof Node)) return
  if (!top.panel.contains(from) || top.anchor?.contains(target)) return
  if (!target.closest('[data-layer]')) closePopovers() // a layer that is just opening sees to the rest itself
}

function closePopovers() {
  for (const layer of layers.toReversed()) if (layer.kind === 'popover') layer.close()
}

const tabStops =
  'a[href], button, input, textarea, select, summary, iframe, [contenteditable], [tabindex]:not([tabindex="-1"])'

function keepTabInside(event: KeyboardEvent, { kind, panel }: Layer) {
  const focused = document.activeElement
  if (kind === 'popover' && !panel.contains(focused)) return
  const stops = [...panel.querySelectorAll<HTMLElement>(tabStops)].filter(
    stop => stop.tabIndex >= 0 && !stop.matches(':disabled, [inert] *') && stop.checkVisibility(),
  )
  const edge = event.shiftKey ? stops[0] : stops.at(-1)
  if (edge && focused !== edge && focused !== panel && panel.contains(focused)) return
  const next = event.shiftKey ? stops.at(-1) : stops[0]
  if (focused === document.body) {
    // What had it is gone or disabled. The browser goes on from there, which may lead out of the panel.
    setTimeout(() => panel.contains(document.activeElement) || next?.focus())
    return
  }
  event.preventDefault()
  next?.focus()
}

const openers = new WeakMap<Element, Element | null>()

function takeFocus(kind: Layer['kind'], panel: HTMLElement) {
  const focused = document.activeElement
  if (panel.contains(focused)) return
  // A list that opens while someone types must not end the typing.
  if (kind === 'popover' && focused?.matches('input, textarea, [contenteditable]')) return
  const find = (selector: string) => panel.querySelector<HTMLElement>(selector)
  const item = kind === 'popover' ? (find('.menu-item.selected') ?? find('.menu-item:not(:disabled)')) : null
  const start = item ?? panel
  start.focus({ preventScroll: true })
}

function giveFocusBack(panel: Element) {
  const focused = document.activeElement
  if (focused && focused !== document.body && !panel.contains(focused)) return // the user has gone on
  let target = openers.get(panel) ?? null
  // What opened this layer may have lain in a menu that closed at the same moment: then that menu's opener is meant.
  for (let box = closedLayerAround(target); box; box = closedLayerAround(target)) target = openers.get(box) ?? null
  if (target instanceof HTMLElement) focusAlsoHidden(target)
}

/** Some buttons are shown only while the focus is in their row. */
function focusAlsoHidden(target: HTMLElement) {
  const row = target.checkVisibility() ? null : target.parentElement
  const shown = [...(row?.querySelectorAll('button') ?? [])].find(button => button.checkVisibility())
  shown?.focus({ preventScroll: true })
  target.focus({ preventScroll: true })
}

function closedLayerAround(element: Element | null): Element | null {
  const box = element?.closest('[data-layer]') ?? null
  return box && layers.every(layer => layer.panel !== box) ? box : null
}
