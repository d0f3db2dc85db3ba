import type { AppTier } from '../../../shared/settings/settings'
import type { Target } from './apps'
import { programFile, withoutExe } from './identify'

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
  if (showsOtherApps(key)) return `${name} ${copies}`
  if (!grant) return `that is in ${name}, which you haven't been allowed to use — request_access for it first.`
  if (rising.indexOf(grant.tier) < rising.indexOf(needed)) {
    return grant.tier === 'view'
      ? `${name} is view-only: you can look but not click or type there.`
      : `${name} is click-only: you can click there but not type or press keys.`
  }
  if (needed !== 'view' && isIn(screenKeyboards, key)) {
    return `${name} types into other apps: use the actions type and key instead.`
  }
  if (win.admin === 1) {
    return `${name} runs as administrator, so Windows doesn't let Tavrin control it. Ask the user to do this part.`
  }
  return null
}

const browsers =
  'chrome msedge firefox brave opera vivaldi iexplore 360se 360chrome qqbrowser sogouexplorer arc ucbrowser maxthon liebao 2345explorer thorium chromium yandex whale google-chrome microsoft-edge firefox-esr brave-browser vivaldi-stable'
const passwordManagers = '1password keepass keepassxc bitwarden lastpass dashlane enpass'
const terminals =
  'cmd powershell pwsh windowsterminal wt conhost openconsole mintty putty kitty alacritty wezterm wezterm-gui hyper tabby wsl bash git-bash gnome-terminal konsole xterm terminator tilix uxterm urxvt xfce4-terminal mate-terminal lxterminal qterminal'
const systemTools =
  'code cursor windsurf devenv idea64 pycharm64 webstorm64 clion64 goland64 rider64 powershell_ise taskmgr regedit mmc run macros'
/** What is clicked there is typed into whichever app has the keyboard. */
const screenKeyboards = 'osk tabtip textinputhost onboard florence matchbox-keyboard kvkbd'

/** They show pictures of the screen, with all that is painted over for the model. */
const screenCopiers =
  'snippingtool screensketch screenclippinghost magnify psr zoomit sharex greenshot snipaste lightshot picpick snagit32 snagiteditor fscapture obs obs32 obs64 bandicam gnome-screenshot org.gnome.screenshot flameshot spectacle org.kde.spectacle ksnip xfce4-screenshooter mate-screenshot kmag simplescreenrecorder com.obsproject.studio'
export const copies = 'shows pictures of other apps, so it stays covered: use the action screenshot.'

const isIn = (names: string, key: string) => names.split(' ').includes(withoutExe(programFile(key)))
export const showsOtherApps = (key: string) => isIn(screenCopiers, key)
export const isBrowserApp = (key: string) => isIn(browsers, key)
export const isTerminalApp = (key: string) => isIn(terminals, key)

/** What the access card offers first. */
export function suggestedTier(key: string): AppTier {
  if (isBrowserApp(key) || isIn(passwordManagers, key)) return 'view'
  // Whoever types in these can run anything.
  return isTerminalApp(key) || isIn(systemTools, key) ? 'click' : 'full'
}

/** Whether the user, who allowed this much in one app, would be offered as much in the other. */
export function mayPassOn(tier: AppTier, key: string): boolean {
  return rising.indexOf(tier) <= rising.indexOf(suggestedTier(key))
}
