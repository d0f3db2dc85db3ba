import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import type { HardwareInfo } from '../../../shared/models/local-models'
import { translate } from '../../../shared/texts/translate'
import { Guard } from '../../kit/Guard'
import { watchPointer } from '../../kit/motion/view-transition'
import { wholeWindowPainted } from '../../kit/on-first-use'
import { cleanIpcError, ipcClient } from '../ipc'
import { bootRenderer } from './boot'
import { veiledStart } from './language'
import { followTheme, takeSystemMotion } from './theme'
import { startTitleBarTracker } from './title-bar'

/** Starts the page, and draws the app as soon as there is something to show. */
export async function startRenderer(render: () => ReactNode): Promise<void> {
  logFailures()
  const box = document.getElementById('root')
  if (!box) throw new Error('The page has no root element')
  try {
    await bootRenderer()
    ipcClient.hardware().then(markTier, () => {}) // not earlier: it starts programs, which holds up other answers
    takeSystemMotion()
    followTheme()
    watchPointer()
    const root = createRoot(box)
    flushSync(() => root.render(<Guard>{render()}</Guard>))
    startTitleBarTracker()
    if (veiledStart) document.body.classList.add('veiled')
  } catch (error) {
    console.error('init failed', stackOf(error))
    box.textContent = translate('启动失败：{0}', cleanIpcError(error))
  }
  document.body.classList.add('ready')
  void wholeWindowPainted().then(() => ipcClient.painted())
}

/** The stylesheet leaves blur out on slow computers. */
function markTier({ tier }: HardwareInfo): void {
  document.documentElement.dataset.perf = tier
}

/** The main process copies what the page's console says into the log. */
function logFailures(): void {
  window.addEventListener('error', ({ message, filename, lineno }) => {
    // Only says that something was measured again in the next frame.
    if (!message.startsWith('ResizeObserver loop')) console.error('[window.onerror]', message, filename, lineno)
  })
  window.addEventListener('unhandledrejection', ({ reason }) => console.error('[unhandledrejection]', stackOf(reason)))
}

/** The browser's own errors have none. */
function stackOf(error: unknown): string {
  return (error instanceof Error && error.stack) || String(error)
}
