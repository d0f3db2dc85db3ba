import type { Session } from './devtools'

/** Long enough for a page to say where its new window shall go. */
const patience = 3000

/**
 * A window that a page wants to open is never opened here: its address is handed on, and the target closes again. The
 * first request tells the address, however the window was asked for.
 */
export async function turnAwayPopup(session: Session, handOn: (address: string) => void): Promise<void> {
  const close = () => session.tell('Page.close')
  const timer = setTimeout(close, patience)
  void session.ended.then(() => clearTimeout(timer))
  session.on('Fetch.requestPaused', ({ requestId, request }) => {
    session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    handOn(request.url)
    close()
  })
  await session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
}
