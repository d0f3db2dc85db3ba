/*
 * Brings theme, proxy and menu in line with the current settings at the start, then listens for
 * changes and redoes only what differs between the old and the new settings. Last, it lets pages
 * read the settings and replace them.
 */
import { facts, type MenuItem, type Platform } from '../../../desktop'
import { settingsRequests } from '../../../shared/channels/settings'
import type { ProxySettings, Settings } from '../../../shared/settings/settings'
import { resolveLanguage, setLanguage, translate } from '../../../shared/texts/translate'
import { log } from '../log'
import type { Program } from '../program'
import { answerRequests } from './requests'
import type { SaveTrouble } from './save-trouble'

/** Answers the page's settings, and does at once what they say to the desktop. */
export function answerSettings({ platform, settings }: Program, trouble: SaveTrouble): void {
  applyTheme(platform, settings.current)
  applyProxy(platform, settings.current.proxy)
  applyMenu(platform)
  settings.onChange((next, previous) => {
    // The menu takes its translated label when it is built, so it is built again, and only after
    // the new texts are there.
    if (next.language !== previous.language) void applyLanguage(next).then(() => applyMenu(platform))
    if (next.theme !== previous.theme) applyTheme(platform, next)
    // Compared by content, as an equal proxy may come as another object.
    if (JSON.stringify(next.proxy) !== JSON.stringify(previous.proxy)) applyProxy(platform, next.proxy)
  })
  answerRequests(platform.channels, settingsRequests, {
    getSettings: () => settings.current,
    setSettings(_from, next) {
      // A failed save is thrown on by watch, so the page's call fails and doesn't return true.
      trouble.watch('the settings', () => settings.replace(next))
      return true
    },
  })
}

/** Resolves once texts come in the right language. */
export function applyLanguage({ language }: Settings): Promise<void> {
  return setLanguage(resolveLanguage(language, facts.locale))
}

function applyTheme({ theme }: Platform, settings: Settings): void {
  theme.set(settings.theme)
}

/** An address that cannot be used leaves the route as it was. */
function applyProxy({ net }: Platform, { mode, url }: ProxySettings): void {
  // Custom mode with a blank address gives an empty string here, and the system's proxy is used.
  const custom = mode === 'custom' && url.trim()
  try {
    net.setProxy(custom ? { mode: 'custom', url: custom } : { mode: mode === 'direct' ? 'direct' : 'system' })
  } catch (error) {
    log('proxy: not usable', error)
  }
}

/** Only macOS shows a menu bar. */
function applyMenu({ app }: Platform): void {
  if (facts.platform !== 'darwin') return
  // An empty name stands for a separator.
  const roles = (...names: string[]): MenuItem[] => names.map(role => (role ? { role } : { separator: true }))
  const view = roles('reload', 'toggleDevTools', '', 'resetZoom', 'zoomIn', 'zoomOut', '', 'togglefullscreen')
  app.setMenu([...roles('appMenu', 'editMenu'), { label: translate('视图'), items: view }, ...roles('windowMenu')])
}
