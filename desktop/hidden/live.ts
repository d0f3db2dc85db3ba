import type { AppWindow, Off, Size } from '../api'
import type { Session } from '../browser/devtools'
import { sendKey } from '../browser/input'
import type { BrowserPage } from '../browser-page'
import dropDowns from '../in-page/drop-downs?bundle'
import pickers from '../in-page/pickers?bundle'
import type { BrowserHiddenPage } from './hidden-page'
import type { LiveFocus, LiveInput } from './live-input'

const cursorAt = (x: number, y: number) => `getComputedStyle(document.elementFromPoint(${x}, ${y})).cursor`
const cursorEvery = 100
const focused = `(() => {
  let element = document.activeElement
  while (element?.shadowRoot?.activeElement) element = element.shadowRoot.activeElement
  return element
})()`
const toldStates = new Set(['checked', 'disabled', 'expanded', 'invalid', 'pressed', 'required', 'selected'])
/** So long after a press, a page may still open a chooser in answer to it. */
const pressLasts = 5000
/** The browser drops what it draws while so many pictures are on their way to a busy program. */
const mostOnTheWay = 3
const restsAfter = 300

interface Limits {
  maxWidth?: number
  maxHeight?: number
}

/** A page that is zoomed out has more pixels than the place where it is shown, and each one delays the picture. */
async function pixelsOf({ width, height }: Size, viewer: BrowserPage): Promise<Limits> {
  const ratio = await viewer.run('devicePixelRatio').catch(() => 1) // the viewer has gone
  const scale = Number(ratio) / viewer.zoomFactor
  return { maxWidth: Math.ceil(width * scale), maxHeight: Math.ceil(height * scale) }
}

/** Shows a hidden page in a page of a window, which sends back what the user does there. */
export class LivePicture {
  private end: Off = () => {}
  /** Has the page send its picture anew. */
  restart = async () => {}
  /** The viewer keeps the picture that it has. */
  stands = false
  /** Where it is shown, in screen units. */
  private place: Size | null = null
  private prepared = false
  private cursor = ''
  private cursorAsked = 0
  private focus = ''
  private pressed: { window: AppWindow | null; at: number } | null = null

  constructor(private readonly page: BrowserHiddenPage) {}

  showIn(viewer: BrowserPage | null, session: Session): void {
    this.end()
    this.end = () => {}
    if (!viewer) return
    if (!this.prepared) {
      session.tell('Runtime.addBinding', { name: 'tellPicker', executionContextName: 'runtime' })
      const inPage = `${dropDowns}\nlayer.start()\n${pickers}\nlayer.start(field => tellPicker(field))\nvar pickers = layer`
      const script = { source: inPage, worldName: 'runtime', runImmediately: true }
      session.tell('Page.addScriptToEvaluateOnNewDocument', script)
      this.prepared = true
    }
    let shown = true
    const start = (limits: Limits) => {
      if (!shown) return
      session.send('Page.startScreencast', { format: 'jpeg', quality: 70, ...limits }).catch(({ message }: Error) => {
        // Refused between two documents. Any other failure means that the page has gone.
        if (message.includes('Not attached to an active page')) setTimeout(start, 50, limits)
      })
    }
    const stop = () => session.tell('Page.stopScreencast')
    let inARow = 0
    let rest: NodeJS.Timeout | undefined
    const offs = [
      session.on('Page.screencastFrame', ({ data, sessionId }) => {
        session.tell('Page.screencastFrameAck', { sessionId })
        if (this.stands) return
        viewer.send('@live-frame', this.page.id, Buffer.from(data, 'base64'))
        inARow++
        clearTimeout(rest)
        rest = setTimeout(() => {
          if (inARow >= mostOnTheWay) void this.restart() // the last picture may be among those that were dropped
          inARow = 0
        }, restsAfter)
      }),
      session.on('Runtime.bindingCalled', ({ name, payload }) => {
        // Only the user is shown one, not the program that presses a field.
        if (name === 'tellPicker' && this.takePress()) viewer.send('@live-picker', this.page.id, payload)
      }),
      viewer.line.on('@live-input', input => {
        if (input.page !== this.page.id) return
        if (input.kind !== 'shown') return void this.take(input, viewer, session).catch(() => {}) // the page has gone
        void this.restart() // a page that stands still would send no further picture
      }),
    ]
    this.restart = async () => {
      const limits = this.place ? await pixelsOf(this.place, viewer) : {}
      if (!shown) return
      stop()
      start(limits)
    }
    void this.restart()
    this.end = () => {
      shown = false
      clearTimeout(rest)
      for (const off of offs) off()
      stop()
    }
  }

  fit(place: Size): void {
    this.place = place
    void this.restart()
  }

  /** The window in which the user has just pressed something in the page. Each press is answered once. */
  takePress(): AppWindow | null {
    const { pressed } = this
    this.pressed = null
    return pressed && Date.now() - pressed.at < pressLasts ? pressed.window : null
  }

  private async take(input: LiveInput, viewer: BrowserPage, session: Session): Promise<void> {
    const presses = input.kind === 'key' || (input.kind === 'mouse' && input.event.type === 'down')
    if (presses) this.pressed = { window: viewer.window, at: Date.now() }
    // A key that has answered a dialog comes up in the page. What an input method writes comes without any key.
    const acts = input.kind === 'mouse' ? presses : !(input.kind === 'key' && input.direction === 'up')
    if (acts) this.page.emit('pressed')
    switch (input.kind) {
      case 'mouse': {
        const { width, height } = this.page.size
        const { event } = input
        const [x, y] = [event.x * width, event.y * height]
        if (event.type === 'move') void this.showCursor(viewer, x, y)
        const [dx, dy] = [(event.dx ?? 0) * width, (event.dy ?? 0) * height]
        return this.page.sendMouse({ ...event, x, y, dx, dy })
      }
      case 'key':
        await sendKey(session, input.input, input.direction)
        // What is written, its writer knows.
        if (input.direction === 'up' && (input.input.key === ' ' || input.input.key.length > 1)) {
          await this.showFocus(viewer, session)
        }
        return
      case 'compose': {
        const end = input.text.length
        return session.send('Input.imeSetComposition', { text: input.text, selectionStart: end, selectionEnd: end })
      }
      case 'text':
        return session.send('Input.insertText', { text: input.text })
      case 'copy':
        // The hidden browser has a clipboard of its own.
        viewer.send('@live-copied', this.page.id, await this.page.run('getSelection().toString()', { isolated: true }))
        if (input.cut) this.page.edit('cut')
        return
      case 'picked':
        await this.page.run(`pickers.take(${JSON.stringify(input.value)})`, { isolated: true })
    }
  }

  /** A screen reader finds only a picture of the page, so it has to be told where the keyboard is in there. */
  private async showFocus(viewer: BrowserPage, session: Session): Promise<void> {
    const { result } = await session.send('Runtime.evaluate', { expression: focused })
    const { objectId } = result
    if (!objectId) return
    const { nodes } = await session.send('Accessibility.getPartialAXTree', { objectId, fetchRelatives: false })
    session.tell('Runtime.releaseObject', { objectId })
    const [node] = nodes
    const states = node?.properties?.filter(({ name }) => toldStates.has(name)) ?? []
    const told: LiveFocus = {
      role: String(node?.role?.value ?? ''),
      name: String(node?.name?.value ?? ''),
      value: String(node?.value?.value ?? ''),
      states: Object.fromEntries(states.map(({ name, value }) => [name, String(value.value)])),
    }
    const focus = JSON.stringify(told)
    if (focus === this.focus) return
    this.focus = focus
    viewer.send('@live-focus', this.page.id, focus)
  }

  private async showCursor(viewer: BrowserPage, x: number, y: number): Promise<void> {
    if (Date.now() - this.cursorAsked < cursorEvery) return
    this.cursorAsked = Date.now()
    const cursor = String(await this.page.run(cursorAt(x, y), { isolated: true }).catch(() => 'auto'))
    if (cursor === this.cursor) return
    this.cursor = cursor
    viewer.send('@live-cursor', this.page.id, cursor.replace(/^.*,\s*/, '')) // without pictures of the page's own
  }
}
