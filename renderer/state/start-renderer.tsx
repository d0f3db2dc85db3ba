/*
 * Brings the page up in a fixed order: error logging first, then the language, the boot and the
 * first render, and last the signal over IPC that it has been painted.
 */
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { resolveLanguage, setLanguage, translate } from '../../shared/texts/translate'
import { bootRenderer } from './boot'
import { errorText } from './error-text'
import { ipcClient } from './ipc'

/** Starts the page and draws the app once there is something to show. */
export async function startRenderer(render: () => ReactNode): Promise<void> {
  window.addEventListener('error', ({ message, filename, lineno }) =>
    console.error('[window.onerror]', message, filename, lineno),
  )
  window.addEventListener('unhandledrejection', ({ reason }) =>
    console.error('[unhandledrejection]', reason instanceof Error ? reason.stack : String(reason)),
  )
  const box = document.getElementById('root')
  if (!box) throw new Error('The page has no root element')
  try {
    // Comes before boot and render, so that texts translated during them are already in the chosen
    // language.
    await setLanguage(resolveLanguage((await ipcClient.getSettings()).language, navigator.language))
    await bootRenderer()
    createRoot(box).render(render())
  } catch (error) {
    console.error('init failed', error instanceof Error ? error.stack : error)
    box.textContent = translate('启动失败：{0}', errorText(error))
  }
  // Reached after a failed start too, since the catch doesn't rethrow.
  document.body.classList.add('ready')
  // The second callback runs a frame after the first, when the browser has had its chance to
  // paint.
  requestAnimationFrame(() => requestAnimationFrame(() => ipcClient.painted()))
}
