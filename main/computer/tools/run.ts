/*
 * Finds the computer action the model asked for by name, runs it and turns whatever comes of it
 * into a tool result. Actions that work on the desktop are wrapped, once, in a guard that waits
 * out a pause, takes control for the conversation and goes back to watching the user. Whatever the
 * lookup, the guard or the action throws ends in one catch, where a Refusal passes as it is and
 * other errors are first put into words. The session carries the pause and the stale mark that
 * both the guard and those words depend on.
 */
import { lookUp } from '../../../shared/basics/look-up'
import { ellipsize, messageOf } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { Refusal } from '../../../shared/tools/tool-failure'
import { log } from '../../shell'
import { listApps, requestAccess } from '../actions/access'
import { type Action, badArguments, type ComputerCall } from '../actions/call'
import { keyboardActions } from '../actions/keyboard'
import { lookingActions } from '../actions/looking'
import { mouseActions } from '../actions/mouse'
import { openApplication } from '../actions/open-application'
import { takenByUser } from '../actions/targets'
import { computerActions } from './declarations'

/**
 * The first two are not wrapped, so nothing here makes them wait for a pause or take control.
 * Looking and opening an app still run on a stale session; mouse and keyboard are refused there
 * until the model has looked again.
 */
const actions: Record<(typeof computerActions)[number], Action> = {
  request_access: requestAccess,
  list_apps: listApps,
  open_application: inControl(openApplication, { needsFreshPicture: false }),
  ...allInControl(lookingActions, { needsFreshPicture: false }),
  ...allInControl({ ...mouseActions, ...keyboardActions }, { needsFreshPicture: true }),
}

/** Never throws: every failure is a result. */
export async function runComputerTool(given: Omit<ComputerCall, 'args' | 'meta'>, args: ComputerCall['args']) {
  const call: ComputerCall = { ...given, args, meta: { kind: 'computer', action: given.action } }
  try {
    // The name comes from the model, so one like "constructor" must count as unknown and not find
    // what objects inherit.
    const action = lookUp(actions, call.action)
    if (!action) throw badArguments(`unknown action "${call.action}". Actions: ${computerActions.join(', ')}.`)
    const result = await action(call)
    // A plain string is short for success. `meta` comes last, so it wins over one in the action's
    // own result.
    return { ...(typeof result === 'string' ? { ok: true, text: result } : result), meta: call.meta }
  } catch (error) {
    return failure(call, error instanceof Refusal ? error : explain(call, messageOf(error)))
  }
}

function failure({ meta }: ComputerCall, { card, message, denied }: Refusal): ToolResult {
  return { ok: false, text: `Error: ${message}`, meta: { ...meta, error: card }, ...(denied && { denied }) }
}

/** The hand that has just sent the message leaves the mouse first. */
const handLeavesMs = 1000

interface Needs {
  /** The action relies on what the model has seen, so it must not run after the user has changed that. */
  needsFreshPicture: boolean
}

function allInControl<Name extends string>(plain: Record<Name, Action>, needs: Needs): Record<Name, Action> {
  const guarded = Object.entries<Action>(plain).map(([name, action]) => [name, inControl(action, needs)])
  return Object.fromEntries(guarded)
}

/** The action runs only while its conversation has the computer, in sight of the user and within their reach. */
function inControl(action: Action, { needsFreshPicture }: Needs): Action {
  return async call => {
    const { computer, session, card, meta } = call
    const { control, helper } = computer
    const letGo = () => void helper.attempt('release')
    const watch = () => control.watchUserAgain(session)
    let watching: NodeJS.Timeout | undefined
    // Set before control is asked for, because getControl calls it when it finds the session
    // paused.
    session.onPause = () => card.show({ ...meta, paused: true })
    try {
      await getControl(call)
      // Checked only once control is there: the user may have worked on the computer during that
      // very wait.
      if (session.stale && needsFreshPicture) throw stalePicture()
      // An action that takes longer than the second is watched while it still runs; for a shorter
      // one the timer is cleared, and the watch begins after it.
      if (needsFreshPicture) watching = setTimeout(watch, handLeavesMs)
      const result = await control.during(() => action(call))
      if (call.action !== 'cursor_position') await watch()
      return result
    } catch (error) {
      void watch()
      if (messageOf(error) === 'timeout') letGo() // the model is told that it failed, so it must not go on
      throw error
    } finally {
      clearTimeout(watching)
      session.onPause = null
    }
  }
}

async function getControl({ computer: { control }, session, signal, card, meta }: ComputerCall): Promise<void> {
  do {
    if (session.paused) {
      session.onPause?.()
      // False stands both for a stopped task and for a computer that was not handed back, hence
      // the double wording.
      if (!(await control.waitWhilePaused(session, signal))) {
        throw new Refusal(
          translate('已停止'),
          'stopped (the user stopped the task, or did not hand the computer back).',
        )
      }
      card.show({ ...meta })
    }
    if (!(await control.takeControl(session, signal))) {
      const text = 'another conversation is using the computer right now. Try again later.'
      throw new Refusal(translate('另一个对话正在操作电脑'), text)
    }
    // Thrown inside the guard, this reaches `explain`, which answers "stopped" because the signal
    // is aborted.
    signal.throwIfAborted()
  } while (session.paused) // it began while control was being taken
}

function stalePicture(): Refusal {
  return new Refusal(
    translate('你刚用过电脑，模型要先重新看一眼'),
    'Not executed: the user used the computer while you were paused, so the screen may have changed. Take a screenshot first, then decide again.',
  )
}

/**
 * The order decides: an aborted call is "stopped" whatever its message says. "blocked" must be the
 * whole message, while "helper exited" or "timeout" may stand anywhere in it. What matches nothing
 * goes to the model in full, and to the card cut to 100 characters.
 */
function explain({ action, session, signal }: ComputerCall, message: string): Refusal {
  if (signal.aborted) return new Refusal(translate('已停止'), 'stopped')
  if (session.stale && message.startsWith('interrupted')) return takenByUser(message)
  log(`computer: ${action} failed: ${message}`)
  if (message === 'blocked') {
    const text = 'Windows blocked the input (a window of an app run as administrator, or the screen is locked).'
    return new Refusal(translate('系统没有让 Tavrin 操作这里'), text)
  }
  if (/helper (exited|failed|keeps stopping)|ENOENT|EACCES|EPERM|unsupported/i.test(message)) {
    return new Refusal(
      translate('没能启动操作电脑的小程序（可能被安全软件拦下了）'),
      `the program Tavrin uses to work the mouse and keyboard could not start (${message}). Tell the user; they may need to allow tavrin-hands in their security software.`,
    )
  }
  if (/timeout/i.test(message)) {
    const text = 'the computer did not respond in time (the app may be busy). Take a screenshot and try again.'
    return new Refusal(translate('电脑没有及时响应'), text)
  }
  return new Refusal(ellipsize(message, 100), message)
}
