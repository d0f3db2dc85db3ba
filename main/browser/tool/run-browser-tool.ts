import { lookUp } from '../../../shared/basics/look-up'
import { asText, ellipsize, messageOf } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { BrowserToolMeta } from '../../../shared/tools/tool-cards'
import { Refusal } from '../../../shared/tools/tool-failure'
import { log } from '../../shell'
import type { AskOnCard } from '../tabs/tab'
import { type Action, ActionFailure, type BrowserCall, type BrowserToolContext, type CardFacts } from './browser-call'
import { confirmForPage } from './confirm-submit'
import { type BrowserAction, browserActions, effects } from './definition'
import { click, onlyMoves, press, refIn, select, type } from './element-actions'
import { askUser, open, screenshot, scroll, travel, wait } from './page-actions'
import { browserPageResult } from './page-result'

const actions: Record<BrowserAction, Action> = {
  open,
  snapshot: async () => 'The page now:',
  click,
  type,
  select,
  press,
  scroll,
  back: call => travel(call, 'back'),
  forward: call => travel(call, 'forward'),
  screenshot,
  wait,
  ask_user: askUser,
}

/** All others look at the page that is there. */
const leaves = new Set<BrowserAction>(['open', 'back', 'forward', 'ask_user'])

/** On an element that `ref` names. */
const usesNumbers = new Set<BrowserAction>(['click', 'type', 'select', 'scroll'])

/** A key is for what has the keyboard: on another page that is something else, too. */
const isForPageSeen = (action: BrowserAction, args: BrowserCall['args']) =>
  action === 'press' ? !onlyMoves(args) : usesNumbers.has(action) && refIn(args) > 0

/** What the browser calls a page that didn't come. */
const networkFailure = /^ERR_/

/** Carries out one action, and answers with the page as it is then. */
export async function runBrowserTool(args: Record<string, unknown>, context: BrowserToolContext): Promise<ToolResult> {
  const { tabs, convId, signal, card } = context
  const meta: BrowserToolMeta = { kind: 'browser', action: asText(args.action) }
  const show = (facts: CardFacts) => card.show({ ...Object.assign(meta, facts) })
  const failed = (text: string, error: string): ToolResult => ({
    ok: false,
    text,
    meta: { ...meta, url: tabs.find(convId)?.state.url ?? '', error },
  })
  const action = browserActions.find(name => name === meta.action)
  if (!action) {
    return failed(`Error: give an action, one of ${browserActions.join(', ')}.`, translate('参数格式有误'))
  }
  const does = asText(args.does)
  const said = lookUp(effects, does)
  if (does && !said) {
    return failed(`Error: "does" is one of ${Object.keys(effects).join(', ')}.`, translate('参数格式有误'))
  }
  try {
    const tab = await tabs.open(convId)
    if (context.first) tabs.reveal(convId)
    if (!tab.held) await tab.waitWhileUserWrites(signal)
    if (tab.held && action !== 'ask_user') {
      show({ held: true })
      const handedBack = await tab.waitWhileHeld(signal).finally(() => show({ held: false }))
      if (!handedBack) return failed('The user still has the browser (or stopped the task).', translate('已停止'))
    }
    const told = said === 'send' && context.mode === 'full' ? undefined : said
    const call = { ...context, tab, args, told, show }
    return await askingFor(call, () => act(call, action, meta))
  } catch (error) {
    const { message, summary, denied } = failureOf(error, action, signal)
    return { ...failed(`Error: ${message}`, summary), ...(denied && { denied }) }
  }
}

/** Meanwhile, the card of the call asks the user what the page wants to know. */
async function askingFor<Result>(call: BrowserCall, work: () => Promise<Result>): Promise<Result> {
  let asked: Promise<unknown> | undefined
  const ask: AskOnCard = (...question) => {
    const answer = confirmForPage(call, ...question)
    asked = answer.catch(() => {}) // the task was stopped
    return answer
  }
  try {
    await call.tab.startCall(ask, call.signal)
    return await work()
  } finally {
    call.tab.endCall(ask)
    await asked // a question on a card that has ended would stay there
  }
}

async function act(call: BrowserCall, action: BrowserAction, meta: BrowserToolMeta): Promise<ToolResult> {
  const { tab, args, signal, seen } = call
  const assertOpen = () => call.assertOpen(...tab.sources)
  if (!leaves.has(action)) await assertOpen() // even what fails tells of the page
  if (isForPageSeen(action, args) && tab.document !== seen.before) {
    const [what, summary] =
      action === 'press'
        ? ['the key was not meant for', translate('页面变了')]
        : [`[${refIn(args)}] is no number of`, translate('页面上没有这个元素')]
    throw new ActionFailure(
      `${what} the page that is there now, so nothing was done: look at that page, and use its numbers in your next step.`,
      summary,
    )
  }
  signal.throwIfAborted() // the call may have waited for an answer to what the page had asked before
  const done = await actions[action](call)
  if (done === null) {
    await tab.waitWhileUserWrites(signal)
    return act(call, action, meta) // from the start: they may have moved the page, or left it
  }
  try {
    await assertOpen() // links and redirects lead anywhere
    const result = await browserPageResult(call, done, meta)
    await assertOpen() // also while the page was read
    return result
  } catch (error) {
    // What was done stays done: else the model would do it again.
    const { message } = failureOf(error, action, signal)
    return { ok: true, text: `${done}\nThe page that is there now can't be read: ${message}`, meta }
  }
}

function failureOf(error: unknown, action: string, signal: AbortSignal): ActionFailure {
  if (error instanceof ActionFailure) return error
  if (error instanceof Refusal) return new ActionFailure(error.message, error.card, error.denied)
  if (signal.aborted) return new ActionFailure('stopped', translate('已停止'))
  const message = messageOf(error)
  log('browser tool failed:', action, message)
  return new ActionFailure(
    message,
    networkFailure.test(message) ? translate('打不开这个网页') : ellipsize(message, 120),
  )
}
