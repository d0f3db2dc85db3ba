/*
 * Runs one capture at a time and hands its outcome to the composer. A picture becomes a file that
 * goes out on the files bus and then flies to its chip; other results end in a toast or in
 * silence. Hovering prepares a capture ahead, and both paths share the two variables below.
 */
import { dayKey, formatClock } from '../../../shared/basics/format'
import type { CaptureResult } from '../../../shared/capture'
import { translate } from '../../../shared/texts/translate'
import { nextFrame } from '../../kit/motion/motion'
import { cleanIpcError, composerFilesBus, composerTextBus, getStoreState, ipcClient, showToast } from '../../state'
import { flyScreenshotIntoComposer, pictureChips } from './fly-in'

/**
 * Set before the first await, so a second call during a capture returns at once.
 */
let running = false
let preparedAt = 0

/** Lets the user cut a piece out of the screen, and attaches it to the message. */
export async function captureScreenshot(): Promise<void> {
  const { info, settings } = getStoreState()
  if (running || !info?.canCapture) return
  running = true
  const hideWindow = settings?.capture.hideWindow !== false
  const { classList } = document.documentElement
  try {
    if (!hideWindow) {
      classList.add('capturing') // tooltips and menus stay out of the picture
      // Two frames, so that the page is painted with the class before the screen is taken.
      await nextFrame().then(nextFrame)
    }
    takeResult(await ipcClient.capture({ hideWindow }))
  } catch (error) {
    // A rejected call takes the same way as a reported failure.
    takeResult({ error: 'failed', message: cleanIpcError(error) })
  } finally {
    classList.remove('capturing')
    running = false
    // The next hover may prepare again without waiting out the ten seconds.
    preparedAt = 0
  }
}

function takeResult(result: CaptureResult): void {
  if ('png' in result) {
    const now = Date.now()
    // Colons are not allowed in file names everywhere: 14:05 becomes 14.05.
    const name = `${translate('截图')} ${dayKey(now)} ${formatClock(now).replaceAll(':', '.')}.png`
    const file = new File([result.png as Uint8Array<ArrayBuffer>], name, { type: 'image/png' })
    // Counted before the file is sent out, or its own chip could be taken for an old one.
    const chipsBefore = pictureChips().length
    composerFilesBus.emit([file])
    composerTextBus.emit()
    void flyScreenshotIntoComposer(file, result.from, chipsBefore)
  }
  if ('copied' in result) showToast(translate('截图已复制到剪贴板'), 'success')
  if (!('error' in result)) return
  if (result.error === 'failed') showToast(translate('截图没有成功：{0}', result.message ?? ''), 'error')
  if (result.error === 'permission') {
    const advice = '需要屏幕录制权限：在「系统设置 → 隐私与安全性 → 屏幕录制」里允许 Tavrin，然后重新打开 Tavrin'
    showToast(translate(advice), 'error')
  }
}

export function prepareCaptureOnHover(): void {
  if (running || Date.now() - preparedAt < 10_000) return
  // Noted before the call, so hovering again within ten seconds does not repeat it.
  preparedAt = Date.now()
  ipcClient.prepareCapture().catch(() => {}) // the capture then opens its windows itself
}
