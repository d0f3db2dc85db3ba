import type { Caps, Page, Platform, StartOptions } from '../api'
import { createLateNet } from '../net/late-client'
import type { Routes } from '../net/routes'
import { createClipboard } from './clipboard'
import { missing } from './missing'
import { pictures } from './pictures'
import { ComputerPower } from './power'
import { createSecrets } from './secrets'
import { createShell } from './shell'
import type { Program, System } from './system'
import { PageTheme } from './theme'
import { followTimeZone } from './time-zone'

/** Abilities that depend on the desktop around us. */
export type DesktopCaps = Pick<Caps, 'tray' | 'notices' | 'secrets' | 'keepAwake'>

type Services = Pick<
  Platform,
  'net' | 'shell' | 'tray' | 'notices' | 'clipboard' | 'pictures' | 'power' | 'secrets'
> & { theme: PageTheme; caps: DesktopCaps }

/** The desktop around the program. What this one does not have does nothing. */
export async function startServices(
  system: System,
  routes: Routes,
  options: StartOptions & Program,
  pages: () => Page[],
): Promise<Services> {
  const session = await system.openSession(options)
  const { tray, notices, keyStore, keepAwake } = session
  followTimeZone()
  const theme = new PageTheme()
  const [secrets] = await Promise.all([
    keyStore && createSecrets(keyStore, options.log),
    session.watchDark(dark => theme.setSystemDark(dark)),
  ])
  return {
    net: createLateNet(routes),
    shell: createShell(session.opener),
    tray: tray ?? missing.tray,
    notices: notices ?? missing.notices,
    clipboard: createClipboard(() => pages()[0]),
    pictures,
    power: new ComputerPower(keepAwake ?? undefined),
    secrets: secrets ?? missing.secrets,
    theme,
    caps: { tray: !!tray, notices: !!notices, secrets: !!secrets, keepAwake: !!keepAwake },
  }
}
