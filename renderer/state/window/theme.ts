import { accentColors } from '../../../shared/settings/accent-colors'
import type { Settings } from '../../../shared/settings/settings'
import { bubbleColorPair } from '../../kit/colors'
import { getStoreState, setStoreState, subscribeStore } from '../renderer-store'
import { updateSettings } from '../settings'

type Appearance = Pick<Settings, 'theme' | 'fontSize' | 'replyFont' | 'motion' | 'accent' | 'bubbleColor'>

const systemDark = () => window.matchMedia('(prefers-color-scheme: dark)')

/** Puts the look that the settings ask for on the page: the stylesheet reads everything from the root element. */
export function applyTheme({ theme, fontSize, replyFont, motion, accent, bubbleColor }: Appearance): void {
  const dark = theme === 'dark' || (theme === 'system' && systemDark().matches)
  const color = accentColors.find(({ id }) => id === accent) ?? accentColors[0]
  const root = document.documentElement
  Object.assign(root.dataset, {
    theme: dark ? 'dark' : 'light',
    fontSize,
    replyFont,
    motion: motion === 'reduced' ? 'reduced' : 'full',
    accent: color.id,
  })
  root.style.setProperty('--accent', dark ? color.dark : color.light)
  const bubble = bubbleColor ? bubbleColorPair(bubbleColor, dark) : null
  setOrRemove('--bubble-bg', bubble?.bg)
  setOrRemove('--bubble-fg', bubble?.fg)
  if (getStoreState().dark !== dark) setStoreState(() => ({ dark }))
}

function setOrRemove(variable: string, value: string | undefined) {
  if (value) document.documentElement.style.setProperty(variable, value)
  else document.documentElement.style.removeProperty(variable)
}

/** Who wants less motion from all programs gets it from the very first picture on. Later the settings alone count. */
export function takeSystemMotion(): void {
  const { settings } = getStoreState()
  if (settings?.onboarded || settings?.introSeen) return
  if (window.matchMedia('(prefers-reduced-motion: reduce)').matches) {
    updateSettings(settings => ({ ...settings, motion: 'reduced' }))
  }
}

/** Keeps the page's look in step with the settings and with the system's dark mode, from now on. */
export function followTheme(): () => void {
  let shown: Settings | null = null
  const apply = () => {
    const { settings } = getStoreState()
    if (!settings || settings === shown) return
    shown = settings // before applying: that changes the state, and so comes back here
    applyTheme(settings)
  }
  const systemChanged = () => {
    shown = null
    apply()
  }
  apply()
  const unsubscribe = subscribeStore(apply)
  systemDark().addEventListener('change', systemChanged)
  return () => {
    unsubscribe()
    systemDark().removeEventListener('change', systemChanged)
  }
}
