import type { AppTier } from '../../../shared/settings'
import type { Target } from './apps'
import { withoutExe } from './identify'

const rising: AppTier[] = ['view', 'click', 'full']

/** As the model reads them. */
export const tierLabels: Record<AppTier, string> = {
  view: 'view only',
  click: 'click only (no typing or keys)',
  full: 'full — click and type',
}

/** Why an action that needs this tier may not touch the window; null when it may. Every action passes here. */
export function checkTier(target: Target | undefined, needed: AppTier): string | null {
  if (!target) return 'there is no window there.'
  const { win, grant } = target
  const { key, name } = target.app
  if (key === 'tavrin') return "that's Tavrin's own window — it isn't part of the task."
  if (key === 'switcher') {
    return "that's Windows' window switcher, which shows every app's windows: it stays covered. Close it (key Escape) and use open_application to switch apps."
  }
  if (!grant) return `that is in ${name}, which you haven't been allowed to use — request_access for it first.`
  if (rising.indexOf(grant.tier) < rising.indexOf(needed)) {
    return grant.tier === 'view'
      ? `${name} is view-only: you can look but not click or type there.`
      : `${name} is click-only: you can click there but not type or press keys.`
  }
  if (win.admin === 1) {
    return `${name} runs as administrator, so Windows doesn't let Tavrin control it. Ask the user to do this part.`
  }
  return null
}

const browsers =
  'chrome msedge firefox brave opera vivaldi iexplore 360se 360chrome qqbrowser sogouexplorer arc ucbrowser maxthon liebao 2345explorer thorium chromium yandex whale google-chrome microsoft-edge firefox-esr brave-browser vivaldi-stable'
const passwordManagers = '1password keepass keepassxc bitwarden lastpass dashlane enpass'
/** Whoever types in these can run anything. */
const systemTools =
  'cmd powershell pwsh windowsterminal wt conhost openconsole mintty putty kitty alacritty wezterm wezterm-gui hyper tabby code cursor windsurf devenv idea64 pycharm64 webstorm64 clion64 goland64 rider64 regedit mmc run gnome-terminal konsole xterm terminator tilix uxterm urxvt xfce4-terminal mate-terminal lxterminal qterminal'

/** What the access card offers first. */
export function suggestedTier(key: string): AppTier {
  const isIn = (names: string) => names.split(' ').includes(withoutExe(key))
  if (isIn(browsers) || isIn(passwordManagers)) return 'view'
  return isIn(systemTools) ? 'click' : 'full'
}
