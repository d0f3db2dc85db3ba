/*
 * Asks the desktop portal over the session bus for the colour scheme, then listens for changes.
 * Without a bus or an answer it asks gsettings once, and later changes go unheard.
 */
import { run } from '../system/run'
import type { Bus, Remote } from './bus'

const settings: Remote = {
  service: 'org.freedesktop.portal.Desktop',
  path: '/org/freedesktop/portal/desktop',
  interface: 'org.freedesktop.portal.Settings',
}
const group = 'org.freedesktop.appearance'
const key = 'color-scheme'
const dark = 1

/** Whether the desktop is dark now, and again whenever that changes. */
export async function watchDark(bus: Bus | null, tell: (dark: boolean) => void): Promise<void> {
  const value = await bus?.call(settings, 'Read', 'ss', group, key).catch(() => undefined)
  if (bus && value !== undefined) {
    tell(value === dark)
    await bus.listen(settings, 'SettingChanged', (changedGroup: string, changedKey: string, now: unknown) => {
      if (changedGroup === group && changedKey === key) tell(now === dark)
    })
  } else {
    tell(await isGnomeDark())
  }
}

async function isGnomeDark(): Promise<boolean> {
  const read = async (name: string) => (await run('gsettings', ['get', 'org.gnome.desktop.interface', name])).out
  // The theme is asked for only if the scheme doesn't say dark. gsettings prints strings in
  // quotes, so the pattern ends with one: 'Adwaita-dark' matches.
  return (await read('color-scheme')).includes('dark') || /-dark'$/i.test((await read('gtk-theme')).trim())
}
