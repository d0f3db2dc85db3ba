import type { Session } from './devtools'

interface GuardOptions {
  mainFrame: string
  /** Whether the page may go to this address. Others are handed on, and the page stays. */
  stays(address: string): boolean
  handOn(address: string): void
  /** The window's close button, or the system, wants the page to go. Answers whether it may. */
  mayClose(): boolean
  /** Nobody can answer the page's dialogs, so they are answered for it. */
  unattended: boolean
}

/** Keeps a page of ours where it belongs, and asks before its window closes. */
export async function guardPage(session: Session, options: GuardOptions): Promise<void> {
  const { mainFrame } = options
  /** The document that is about to replace the page. It also asks the page to close. */
  let next: string | null = null

  session.on('Page.frameRequestedNavigation', ({ frameId, disposition }) => {
    if (frameId === mainFrame && disposition === 'currentTab') next = 'soon'
  })
  session.on('Page.frameStartedNavigating', ({ frameId, loaderId }) => {
    if (frameId === mainFrame) next = loaderId
  })
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.loaderId === next) next = null // the one before may arrive late
  })
  session.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === mainFrame) next = null
  })

  // Browsers ask a page before it closes only when its user has done something in it. This counts as that.
  session.on('Page.loadEventFired', () => session.tell('Runtime.evaluate', { expression: '0', userGesture: true }))
  session.on('Page.javascriptDialogOpening', ({ type, frameId, defaultPrompt }) => {
    if (type === 'beforeunload') {
      const accept = next !== null || frameId !== mainFrame || options.mayClose()
      session.tell('Page.handleJavaScriptDialog', { accept })
    } else if (options.unattended) {
      session.tell('Page.handleJavaScriptDialog', { accept: true, promptText: defaultPrompt })
    }
  })

  session.on('Fetch.requestPaused', ({ requestId, request, frameId }) => {
    if (frameId !== mainFrame || options.stays(request.url)) return session.tell('Fetch.continueRequest', { requestId })
    session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    options.handOn(request.url)
  })
  await session.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] })
}
