import type { LiveFocus, LiveInput } from '../hidden/live-input'
import type { Connection } from './connection'
import { mac } from './keys'
import type { PickerField } from './pickers'

type WithoutPage<T> = T extends unknown ? Omit<T, 'page'> : never

const buttons = ['left', 'middle', 'right', 'back', 'forward']

/** Draws a hidden page into the box and lets the user work in it. */
export function showLive(connection: Connection, box: HTMLElement, page: string): () => void {
  const canvas = document.createElement('canvas')
  canvas.style.cssText = 'position:absolute;inset:0;width:100%;height:100%;touch-action:none;opacity:0' // black until drawn
  // Takes the keyboard, so that input methods work. It lies where the user clicked: there they open their windows.
  const keyboard = document.createElement('textarea')
  keyboard.style.cssText = 'position:absolute;width:1px;height:1em;padding:0;border:0;opacity:0;pointer-events:none'
  keyboard.ariaLabel = box.ariaLabel
  box.append(canvas, keyboard)

  const send = (input: WithoutPage<LiveInput>) => connection.send('@live-input', { page, ...input })
  const offs = [
    connection.on('@live-frame', drawInto(canvas, page)),
    connection.on('@live-cursor', (from, cursor) => {
      if (from === page) canvas.style.cursor = String(cursor)
    }),
    connection.on('@live-copied', (from, text) => {
      if (from === page && text) void navigator.clipboard.writeText(String(text))
    }),
  ]
  offs.push(showPickers(connection, box, canvas, page, send))
  offs.push(showFocus(connection, keyboard, page))
  listenToMouse(canvas, keyboard, send)
  listenToKeyboard(keyboard, send)
  send({ kind: 'shown' })
  return () => {
    for (const off of offs) off()
    canvas.remove()
    keyboard.remove()
  }
}

type Send = (input: WithoutPage<LiveInput>) => void

/** Pictures that come while one is being decoded are left out, but for the last. */
function drawInto(canvas: HTMLCanvasElement, page: string) {
  const context = canvas.getContext('2d', { alpha: false })
  let waiting: BlobPart | null = null
  let drawing = false
  const draw = async () => {
    if (drawing) return
    drawing = true
    while (waiting) {
      const blob = new Blob([waiting], { type: 'image/jpeg' })
      waiting = null
      const picture = await createImageBitmap(blob)
      if (canvas.width !== picture.width) canvas.width = picture.width
      if (canvas.height !== picture.height) canvas.height = picture.height
      context?.drawImage(picture, 0, 0)
      canvas.style.opacity = ''
      picture.close()
    }
    drawing = false
  }
  return (from: unknown, bytes: unknown) => {
    if (from !== page) return
    waiting = bytes as BlobPart
    void draw()
  }
}

/** What has the focus in the page stands here once more, unseen, so that screen readers can say it. */
function showFocus(connection: Connection, keyboard: HTMLElement, page: string): () => void {
  let told = 0
  let twin: HTMLElement | undefined
  const off = connection.on('@live-focus', (from, focus) => {
    if (from !== page) return
    const { role, name, value, states } = JSON.parse(String(focus)) as LiveFocus
    twin?.remove()
    twin = document.createElement('span')
    twin.id = `live-focus-${++told}` // another one each time, or nothing would be said
    twin.role = /^[a-z]+$/.test(role) ? role : 'group' // the others are the browser's own words
    twin.ariaLabel = name
    twin.textContent = value
    for (const [state, is] of Object.entries(states)) twin.setAttribute(`aria-${state}`, is)
    twin.style.cssText = 'position:absolute;inset:0;opacity:0;pointer-events:none'
    keyboard.after(twin)
    for (const attribute of ['aria-owns', 'aria-activedescendant']) keyboard.setAttribute(attribute, twin.id)
  })
  return () => {
    off()
    twin?.remove()
  }
}

/** The picker of a field of our own, which lies unseen where the page has its one. */
function showPickers(connection: Connection, box: HTMLElement, canvas: Element, page: string, send: Send): () => void {
  let field: HTMLInputElement | null = null
  const close = () => field?.remove()
  canvas.addEventListener('mousedown', close)
  const off = connection.on('@live-picker', (from, told) => {
    if (from !== page) return
    close()
    const { x, y, w, h, ...facts } = JSON.parse(String(told)) as PickerField
    const own = Object.assign(document.createElement('input'), facts)
    const [left, top, width, height] = [x, y, w, h].map(part => `${100 * part}%`)
    own.style.cssText = 'position:absolute;padding:0;border:0;opacity:0;pointer-events:none'
    Object.assign(own.style, { left, top, width, height })
    own.tabIndex = -1
    own.addEventListener('input', () => send({ kind: 'picked', value: own.value }))
    box.append(own)
    field = own
    own.getBoundingClientRect() // has it laid out: the picker opens where it lies by then
    try {
      own.showPicker()
    } catch {
      close() // the press was too long ago
    }
  })
  return () => {
    off()
    close()
  }
}

function listenToMouse(canvas: HTMLCanvasElement, keyboard: HTMLTextAreaElement, send: Send): void {
  const tell = (type: 'move' | 'down' | 'up' | 'wheel', event: MouseEvent, more: object = {}) => {
    const { width, height } = canvas.getBoundingClientRect()
    const button = type === 'down' || type === 'up' ? buttons[event.button] : undefined
    send({
      kind: 'mouse',
      event: {
        type,
        x: event.offsetX / width,
        y: event.offsetY / height,
        button,
        buttons: event.buttons,
        clicks: event.detail,
        modifiers: modifiersOf(event),
        ...more,
      },
    })
  }
  canvas.addEventListener('pointermove', event => tell('move', event))
  canvas.addEventListener('pointerdown', event => canvas.setPointerCapture(event.pointerId))
  canvas.addEventListener('mousedown', event => {
    event.preventDefault()
    keyboard.style.left = `${event.offsetX}px`
    keyboard.style.top = `${event.offsetY}px`
    keyboard.focus({ preventScroll: true })
    tell('down', event)
  })
  canvas.addEventListener('mouseup', event => tell('up', event))
  canvas.addEventListener('contextmenu', event => event.preventDefault())
  canvas.addEventListener(
    'wheel',
    event => {
      event.preventDefault()
      const { width, height } = canvas.getBoundingClientRect()
      tell('wheel', event, { dx: event.deltaX / width, dy: event.deltaY / height })
    },
    { passive: false },
  )
}

function listenToKeyboard(keyboard: HTMLTextAreaElement, send: Send): void {
  const stroke = (event: KeyboardEvent, direction: 'down' | 'up') => {
    if (event.key === 'F6') return // left to the viewer, or the keyboard would never get out again
    event.stopPropagation() // the page's keys are no shortcuts of ours
    const { key, code, keyCode } = event
    if (event.isComposing || unfinished.has(key)) return
    const writes = key.length === 1 && writesLetter(event)
    const command = !writes && (event.ctrlKey || event.metaKey)
    if (command && keyCode === letters.V) return // comes as a paste
    event.preventDefault()
    if (command && (keyCode === letters.C || keyCode === letters.X)) {
      if (direction === 'down') send({ kind: 'copy', cut: keyCode === letters.X })
      return
    }
    const text = key === 'Enter' ? '\r' : writes ? key : undefined
    const modifiers = writes ? 8 * Number(event.shiftKey) : modifiersOf(event)
    const commands = mac && event.metaKey ? menuCommands(event) : undefined
    send({ kind: 'key', direction, input: { key, code, keyCode, text, modifiers, commands } })
  }
  const write = (text: string) => {
    keyboard.value = ''
    if (text) send({ kind: 'text', text })
  }
  keyboard.addEventListener('keydown', event => stroke(event, 'down'))
  keyboard.addEventListener('keyup', event => stroke(event, 'up'))
  keyboard.addEventListener('compositionupdate', event => send({ kind: 'compose', text: event.data }))
  keyboard.addEventListener('compositionend', event => write(event.data))
  keyboard.addEventListener('input', event => {
    if (!(event as InputEvent).isComposing) write(keyboard.value)
  })
  keyboard.addEventListener('paste', event => {
    event.preventDefault()
    write(event.clipboardData?.getData('text/plain') ?? '')
  })
}

/** What they write comes as text. "\0" is a character that no key of the layout has, as some input tools send it. */
const unfinished = new Set(['Process', 'Dead', 'Unidentified', '\0'])

/** By their numbers: with Caps Lock, or on a keyboard for other letters, they are called otherwise. */
const letters = { A: 65, C: 67, V: 86, X: 88, Z: 90 }

function menuCommands({ keyCode, shiftKey }: KeyboardEvent): string[] | undefined {
  if (keyCode === letters.A) return ['SelectAll']
  if (keyCode === letters.Z) return [shiftKey ? 'Redo' : 'Undo']
}

/** Many keyboards have "@" and others only with AltGr, or with Option on a Mac. */
function writesLetter(event: KeyboardEvent): boolean {
  const { ctrlKey, metaKey, altKey } = event
  return event.getModifierState('AltGraph') || !(ctrlKey || metaKey || (altKey && !mac))
}

const modifiersOf = (event: KeyboardEvent | MouseEvent) =>
  Number(event.altKey) + 2 * Number(event.ctrlKey) + 4 * Number(event.metaKey) + 8 * Number(event.shiftKey)
