import type { Off } from './api'
import type { Session } from './browser/devtools'
import { sendKey, sendMouse } from './browser/input'
import type { BrowserHiddenPage } from './hidden-page'
import type { LiveInput } from './live-input'
import type { BrowserPage } from './page'

/** Shows a hidden page in a page of a window, which sends back what the user does there. */
export class LivePicture {
  private end: Off = () => {}

  constructor(private readonly page: BrowserHiddenPage) {}

  showIn(viewer: BrowserPage | null, session: Session): void {
    this.end()
    this.end = () => {}
    if (!viewer) return
    const start = () => session.tell('Page.startScreencast', { format: 'jpeg', quality: 70 })
    const stop = () => session.tell('Page.stopScreencast')
    const offs = [
      session.on('Page.screencastFrame', ({ data, sessionId }) => {
        session.tell('Page.screencastFrameAck', { sessionId })
        viewer.send('@live-frame', this.page.id, Buffer.from(data, 'base64'))
      }),
      viewer.line.on('@live-input', input => {
        if (input.page !== this.page.id) return
        if (input.kind !== 'shown') return void this.take(input, viewer, session).catch(() => {}) // the page has gone
        stop() // a page that stands still would send no further picture
        start()
      }),
    ]
    start()
    this.end = () => {
      for (const off of offs) off()
      stop()
    }
  }

  private async take(input: LiveInput, viewer: BrowserPage, session: Session): Promise<void> {
    switch (input.kind) {
      case 'mouse': {
        const { width, height } = this.page.size
        const { x, y, dx = 0, dy = 0 } = input.event
        return sendMouse(session, { ...input.event, x: x * width, y: y * height, dx: dx * width, dy: dy * height })
      }
      case 'key':
        return sendKey(session, input.input, input.direction)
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
    }
  }
}
