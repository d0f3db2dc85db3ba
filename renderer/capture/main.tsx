/*
 * Asks the bridge what was captured, loads the picture and the language side by side, and then
 * renders the page with both ready.
 */
import '../kit/styles/base.css' // first, so that every other sheet can build on it
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { accentColors } from '../../shared/settings/accent-colors'
import { localeTag, setLanguage } from '../../shared/texts/translate'
import { bridge } from './bridge'
import { CapturePage } from './CapturePage'

async function startCapturePage(): Promise<void> {
  const info = await bridge.info()
  if (!info) return
  const picture = Object.assign(new Image(), { className: 'capture-picture', alt: '', draggable: false })
  picture.src = bridge.loadable(`app://zivel/__capture/${encodeURIComponent(info.id)}`)
  // A picture that fails to decode is let through, so that the page still starts and can be
  // cancelled.
  await Promise.all([setLanguage(info.lang), picture.decode().catch(() => {})]) // without it the page stays black
  const root = document.documentElement
  root.lang = localeTag()
  // An unknown accent leaves the colour of the style sheet in force.
  const accent = accentColors.find(({ id }) => id === info.accent)
  if (accent) root.style.setProperty('--accent', accent.dark)
  document.body.prepend(picture)
  const box = document.getElementById('root') as HTMLElement
  // Has the first render in the DOM before this call returns.
  flushSync(() => createRoot(box).render(<CapturePage picture={picture} onMac={info.platform === 'darwin'} />))
}

void startCapturePage()
