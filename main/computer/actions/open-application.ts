/*
 * The requested name is matched against the open windows and the installed apps, and nothing is
 * started or focused until a grant for the match is found. windowOf then picks one of the grant's
 * windows. If there is none, start launches the app and awaitWindow looks repeatedly until a
 * window turns up or the looks run out. Along the way the session takes on the display of the
 * chosen window, and a successor when a launcher hands over to another program.
 */
import type { HelperWindow, Platform } from '../../../desktop'
import { asText, ellipsize } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import { log } from '../../shell'
import { findApp, normalizeAppName } from '../apps/find-app'
import type { AppIdentity } from '../apps/identify'
import type { Grant } from '../session'
import { type Action, badArguments, type ComputerCall, settle } from './call'

/**
 * Looks count from 0 and each follows a 250 ms pause, so a window that was open before can first
 * be accepted on the ninth look, about 2.25 s after the start.
 */
const looksForNew = 8

/** Brings an allowed app to the front, and starts it first when it has no window. */
export const openApplication: Action = async call => {
  const { computer, session, meta } = call
  const { apps, helper, sight } = computer
  const name = asText(call.args.app).trim()
  if (!name) throw badArguments('give the app in "app".')
  meta.text = name
  // Must be read before anything is started: awaitWindow later compares handles with this list to
  // tell which windows are new.
  const wins = await helper.windows()
  const isAllowed = (app: AppIdentity) => apps.grantFor(session, app) !== undefined
  // The refusal names the app that was found: by guessing, the model could read the titles of those that it may not see.
  const running = apps.groupWindowsByApp(wins).map(group => (isAllowed(group.app) ? group : { ...group, wins: [] }))
  const found = await findApp(name, running, computer.installed, isAllowed)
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
  // Failing to focus doesn't end the step. Anything but front === 1, including no answer, only
  // changes the returned text, which then tells the model to click the window.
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
  // Being aside weighs more than being minimized: with an open aside window and a minimized
  // ordinary one, the minimized one is returned. Aside windows count only when there is nothing
  // else.
  const real = own.filter(({ aside }) => !aside)
  const choice = real.length > 0 ? real : own
  return choice.find(({ min }) => !min) ?? choice[0]
}

async function start({ shell, app }: Platform, { name }: Grant, command: string, args: string[] = []): Promise<void> {
  const cannot = (message: string) => new Refusal(translate('打不开这个应用'), message)
  if (!command) throw cannot(`${name} isn't open, and Tavrin doesn't know how to start it — ask the user to open it.`)
  log('computer: starting', name, command)
  // Settings addresses and shortcuts are opened through the shell, without args. Any text that
  // openPath answers is taken as the reason for a failure.
  if (!/^ms-settings:|\.lnk$/i.test(command)) return app.startProgram(command, args)
  const failure = await shell.openPath(command)
  if (failure) throw cannot(`starting ${name} failed: ${failure}`)
}

async function awaitWindow(call: ComputerCall, grant: Grant, before: HelperWindow[]): Promise<HelperWindow> {
  const { computer, session } = call
  const { apps, helper } = computer
  const wanted = normalizeAppName(grant.name)
  /** A launcher hands over to another program, whose new window bears the app's name. So may a page in a browser. */
  const isHandedOver = (win: HelperWindow, looks: number) => {
    const app = apps.identify(win)
    if (win.ghost || win.min || win.w <= 100 || app.key === 'tavrin' || app.key === 'shell') return false
    const own = normalizeAppName(app.name)
    const isNew = !before.some(({ hwnd }) => hwnd === win.hwnd)
    // Some apps open no second window beside the one that another conversation has left open.
    const isIt = isNew
      ? `${own} ${normalizeAppName(win.title)}`.includes(wanted)
      : looks >= looksForNew && own === wanted
    // The app is tried as successor on a copy, so the grant itself stays unchanged while covers
    // still has the last word.
    return isIt && apps.covers({ ...grant, successors: [app] }, app)
  }
  for (let looks = 0; looks < 40; looks++) {
    await settle(call, 250)
    call.signal.throwIfAborted()
    const wins = await helper.windows().catch(() => []) // the next look may do
    const win = windowOf(call, grant, wins) ?? wins.find(win => isHandedOver(win, looks))
    if (!win) continue
    const app = apps.identify(win)
    // Recorded only for a window that the grant doesn't cover yet. The new array keeps earlier
    // successors, so a second handover doesn't displace the first.
    if (!apps.covers(grant, app)) session.successors.set(grant.key, [...(grant.successors ?? []), app])
    return win
  }
  const text = `${grant.name} was started but no window appeared within 10 s. Take a screenshot to see.`
  throw new Refusal(translate('应用没有出现'), text)
}
