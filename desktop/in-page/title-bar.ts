import type { Drag, Grip, TitleBarState } from '../windows/title-bar'

/** Signs of 10 by 10 units, drawn with lines. */
const signs = {
  minimise: 'M0 5.5h10',
  maximise: 'M.5.5h9v9h-9z',
  restore: 'M.5 2.5h7v7h-7zM2.5 2.5v-2h7v7h-2',
  close: 'M.5.5l9 9M9.5.5l-9 9',
}
const edges: Grip[] = ['n', 's', 'e', 'w', 'ne', 'nw', 'se', 'sw']
/** In such places a press is meant for what lies there. */
const controls = 'button, a, input, textarea, select, summary, label, [contenteditable], [role=button], [tabindex]'

const style = `
  :host { all: initial; position: fixed; inset: 0; z-index: 2147483645; pointer-events: none; color: var(--symbol) }
  .buttons { position: absolute; top: 0; right: 0; display: flex; height: var(--height); pointer-events: auto }
  button {
    all: unset; display: grid; place-items: center; width: 46px; height: 100%; outline: 0;
    transition: background-color 120ms;
  }
  button:hover { background: color-mix(in srgb, var(--symbol) 9%, transparent) }
  button:active { background: color-mix(in srgb, var(--symbol) 15%, transparent) }
  button.close:hover { background: #c8423b; color: white }
  button.close:active { background: #a8342e; color: white }
  svg { width: 10px; height: 10px; fill: none; stroke: currentColor; overflow: visible; shape-rendering: crispEdges }
  .close svg { shape-rendering: auto }
  .line { position: absolute; inset: 0; box-shadow: inset 0 0 0 1px color-mix(in srgb, var(--symbol) 16%, transparent) }
  .edge { position: absolute; pointer-events: auto }
  .n, .s { left: 12px; right: 12px; height: 5px; cursor: ns-resize }
  .e, .w { top: 12px; bottom: 12px; width: 5px; cursor: ew-resize }
  .ne, .nw, .se, .sw { width: 12px; height: 12px; clip-path: polygon(0 0, 100% 0, 100% 5px, 5px 5px, 5px 100%, 0 100%) }
  .n, .ne, .nw { top: 0 } .s, .se, .sw { bottom: 0 } .e, .ne, .se { right: 0 } .w, .nw, .sw { left: 0 }
  .ne { rotate: 90deg } .se { rotate: 180deg } .sw { rotate: 270deg }
  .nw, .se { cursor: nwse-resize } .ne, .sw { cursor: nesw-resize }
  :host(.maximised) :is(.edge, .line) { display: none }
`

interface TitleBarActions {
  press(button: 'minimise' | 'maximise' | 'close'): void
  drag(step: Drag): void
}

/**
 * Draws what the window's missing frame would offer: buttons, edges to resize it, and places of class "drag" to move it.
 * It has no background, so the page shines through. Answers the function that changes its look.
 */
export function drawTitleBar(actions: TitleBarActions): (state: TitleBarState) => void {
  const host = document.createElement('div')
  const root = host.attachShadow({ mode: 'closed' })
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(style)
  root.adoptedStyleSheets = [sheet]

  const part = (tag: string, className: string, into: Node = root) => {
    const element = document.createElement(tag)
    element.className = className
    into.appendChild(element)
    return element
  }
  part('div', 'line')
  const buttons = part('div', 'buttons')
  buttons.ariaHidden = 'true' // a screen reader has the system's own ways to close a window
  for (const name of ['minimise', 'maximise', 'close'] as const) {
    const button = part('button', name, buttons)
    button.innerHTML = `<svg><path/></svg>`
    // Nobody who walks through the page with Tab may end up on "close", nor stay there after a click.
    button.tabIndex = -1
    button.addEventListener('mousedown', event => event.preventDefault())
    button.addEventListener('click', () => actions.press(name))
    draw(button, signs[name])
  }
  for (const grip of edges) follow(part('div', `edge ${grip}`), () => grip, actions)
  follow(document, event => (movesWindow(event) ? 'move' : null), actions)
  addEventListener('dblclick', event => movesWindow(event) && actions.press('maximise'))

  const show = () => document.documentElement.append(host)
  if (document.documentElement) show()
  else document.addEventListener('readystatechange', show, { once: true })

  return ({ symbolColor, height, maximised }) => {
    host.classList.toggle('maximised', maximised)
    // So wide a strip along the edges resizes the window. Pages keep their scroll bars out of it.
    document.documentElement?.style.setProperty('--window-edge', maximised ? '0px' : '5px')
    host.style.setProperty('--symbol', symbolColor)
    host.style.setProperty('--height', `${height}px`)
    const middle = buttons.querySelector<HTMLElement>('.maximise')
    if (middle) draw(middle, maximised ? signs.restore : signs.maximise)
  }
}

function draw(button: HTMLElement, sign: string): void {
  button.querySelector('path')?.setAttribute('d', sign)
}

function movesWindow(event: Event): boolean {
  const [target] = event.composedPath()
  return target instanceof Element && target.closest('.drag') !== null && !target.closest(controls)
}

/** Reports every step from a press on the element until the button is let go. */
function follow(
  element: HTMLElement | Document,
  gripAt: (event: Event) => Grip | null,
  actions: TitleBarActions,
): void {
  element.addEventListener('pointerdown', event => {
    const [target] = event.composedPath()
    const grip = gripAt(event)
    if (!(event instanceof PointerEvent) || event.button !== 0 || !grip || !(target instanceof Element)) return
    const { screenX, screenY } = event
    let started = false
    const away = new AbortController()
    const step = (next: Event) => {
      if (!(next instanceof PointerEvent)) return
      const { screenX: x, screenY: y } = next
      if (!started && Math.hypot(x - screenX, y - screenY) < 3) return // a click that trembles
      if (!started) actions.drag({ grip, start: true, x: screenX, y: screenY })
      started = true
      actions.drag({ grip, start: false, x, y })
    }
    target.setPointerCapture(event.pointerId)
    // A quick flick may have no move between press and release.
    for (const name of ['pointermove', 'pointerup']) target.addEventListener(name, step, { signal: away.signal })
    for (const end of ['pointerup', 'pointercancel', 'lostpointercapture'])
      target.addEventListener(end, () => away.abort(), { signal: away.signal })
  })
}
