import '../kit/styles/base.css' // first, so that every other sheet can build on it
import { createRoot } from 'react-dom/client'
import { accentColors } from '../../shared/settings/accent-colors'
import { bridge } from './bridge'
import { OverlayPage } from './OverlayPage'

const root = createRoot(document.getElementById('root') as HTMLElement)

bridge.onState(state => {
  const html = document.documentElement
  const accent = accentColors.find(({ id }) => id === state.accent) ?? accentColors[0]
  html.lang = state.lang
  html.dataset.theme = state.dark ? 'dark' : 'light'
  html.dataset.motion = state.reducedMotion ? 'reduced' : 'full'
  html.style.setProperty('--accent', accent.dark) // the lighter of the two: it has to shine on any desktop
  root.render(<OverlayPage {...state} />)
})
