import type { HelperWindow, Platform } from '../../../desktop'
import { asText, ellipsize } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import { log } from '../../shell'
import { findApp, normalizeAppName } from '../apps/find-app'
import { mayPassOn } from '../apps/tiers'
import type { Grant } from '../session'
import { type Action, badArguments, type ComputerCall, settle } from './call'

/** Brings an allowed app to the front, and starts it first when it has no window. */
export const openApplication: Action = async call => {
  const { computer, session, meta } = call
  const { apps, helper, sight } = computer
  const name = asText(call.args.app).trim()
  if (!name) throw badArguments('give the app in "app".')
  meta.text = name
  const wins = await helper.windows()
  // The refusal names the app that was found: by guessing, the model could read the titles of those that it may not see.
  const running = apps
    .groupWindowsByApp(wins)
    .map(group => (apps.grantFor(session, group.app) ? group : { ...group, wins: [] }))
  const found = await findApp(name, running, computer.installed)
  const grant = found && apps.grantFor(session, found)
  if (!grant) {
    const text = `${found?.name ?? name} hasn't been allowed: request_access for it first.`
    throw new Refusal(translate('还没有允许这个应用'), text)
  }
  computer.control.say(session, translate('打开「{0}」', grant.name))
  let win = windowOf(call, grant, wins)
  if (!win) {
    await start(computer.platform, grant, found.launch ?? found.exe, found.args)
    win = await awaitWindow(call, grant, wins)
  }
  const inFront = (await helper.attempt('focus', win.hwnd))?.front === 1
  session.display = sight.displayOf(win).id
  await settle(call, 350)
  Object.assign(meta, { app: grant.name, text: grant.name })
  const state = inFront
    ? 'is in front'
    : `is open (${computer.onWindows ? 'Windows' : 'the desktop'} may not have brought it to the front — click it)`
  return `${grant.name} ${state}: "${ellipsize(win.title, 80)}". Take a screenshot to see it.`
}

function windowOf({ computer: { apps } }: ComputerCall, grant: Grant, wins: HelperWindow[]): HelperWindow | undefined {
  const own = wins.filter(win => !win.ghost && !win.popup && apps.covers(grant, apps.identify(win)))
  const real = own.filter(({ aside }) => !aside)
  const choice = real.length > 0 ? real : own
  return choice.find(({ min }) => !min) ?? choice[0]
}

async function start({ shell, app }: Platform, { name }: Grant, command: string, args: string[] = []): Promise<void> {
  const cannot = (message: string) => new Refusal(translate('打不开这个应用'), message)
  if (!command) throw cannot(`${name} isn't open, and Tavrin doesn't know how to start it — ask the user to open it.`)
  log('computer: starting', name, command)
  if (!/^ms-settings:|\.lnk$/i.test(command)) return app.startProgram(command, args)
  const failure = await shell.openPath(command)
  if (failure) throw cannot(`starting ${name} failed: ${failure}`)
}

async function awaitWindow(call: ComputerCall, grant: Grant, before: HelperWindow[]): Promise<HelperWindow> {
  const { apps, helper } = call.computer
  /** A launcher hands over to another program, whose new window bears the app's name. So may a page in a browser. */
  const isHandedOver = (win: HelperWindow) => {
    const { key, name } = apps.identify(win)
    if (before.some(({ hwnd }) => hwnd === win.hwnd) || win.ghost || win.min || win.w <= 100) return false
    const named = [win.title, name].some(text => normalizeAppName(text).includes(normalizeAppName(grant.name)))
    return named && key !== 'tavrin' && key !== 'shell' && mayPassOn(grant.tier, key)
  }
  for (let looks = 0; looks < 40; looks++) {
    await settle(call, 250)
    call.signal.throwIfAborted()
    const wins = await helper.windows().catch(() => []) // the next look may do
    const win = windowOf(call, grant, wins) ?? wins.find(isHandedOver)
    if (!win) continue
    const { key, exe } = apps.identify(win)
    if (!apps.covers(grant, { key, exe })) {
      grant.keys = [...new Set([...grant.keys, key])]
      grant.successors = [...(grant.successors ?? []), exe]
    }
    return win
  }
  const text = `${grant.name} was started but no window appeared within 10 s. Take a screenshot to see.`
  throw new Refusal(translate('应用没有出现'), text)
}
