/*
 * Offers the browser tool for a turn and runs its calls in the tab of the conversation. The choice
 * is made once per offer, from the question, the needs of the turn and the tab's state; the object
 * returned then keeps what its calls share: their count, the current step and the pages seen. A
 * call first claims the browser, then marks the tab as working, and only then loads and starts the
 * code that does the work.
 */
import type { PageSource } from '../../desktop'
import { anyOf, anyWord } from '../../shared/basics/any-of'
import { asText } from '../../shared/basics/values'
import { translate } from '../../shared/texts/translate'
import { modeOf } from '../../shared/tools/leave'
import type { ToolResult } from '../../shared/tools/tool'
import type { ToolFamily, ToolRun, Turn } from '../chat'
import type { Program } from '../shell'
import { type Nearby, pageRule } from '../web'
import type { BrowserTabs } from './tabs/tabs'
import type { SeenPage } from './tool/browser-call'
import { browserToolDefinition } from './tool/definition'

/** The user speaks of a website, or of something that is done on one. */
const browserIntentPattern = anyOf(
  /浏览器|网页上|网站上|在网上[帮给替]|打开(这个|那个)?(网站|网页|链接)|登[录陆]|帮我[在去到上].{0,16}[网站页上里]/,
  /填写?.{0,8}[表单]|下单|订.{0,8}(票|酒店|餐|位)|预[订约]|报名|签到|抢票|购物车|点一下|点击/,
  /https?:\/\/|www\.|\.(com|cn|net|org|io)\b/,
  /browser|website|web ?page|\b(log ?in|sign ?in|fill (in|out)|click|add to cart)|\bbook (an?|the)\b/,
  anyWord('site, online, checkout, ticket, parcel, reserve, book me, order me, 网站, 网页, 官网, 网上, 挂号'),
)

/** Working on web pages, in the conversation's own tab. */
export function browserTools(
  { attachments }: Pick<Program, 'attachments'>,
  tabs: BrowserTabs,
  nearby: Nearby,
): ToolFamily {
  return {
    owns: name => name === 'browser',
    neededFor: ['browser'],
    offer(turn) {
      const { request, convId, signal } = turn
      if (!turn.mayChange || !request.convId) return null
      const wanted = browserIntentPattern.test(turn.question) || turn.needs.has('browser')
      // A conversation that has a tab keeps the tool even when the question says nothing of the
      // web, so "now the next one" still works.
      if (!tabs.stateOf(convId) && !wanted) return null
      const vision = request.vision === true
      let calls = 0
      let step = -1
      let seen: SeenPage = { before: undefined, last: undefined }
      return {
        tools: [browserToolDefinition(vision)],
        guidance: { web: pageRule },
        repeatable: true,
        async run(call) {
          // The claim comes before anything touches the tab, so a refused call leaves tab, step
          // and count as they were.
          const holder = turn.claimResource('browser')
          if (holder) return taken(call, holder)
          tabs.startWork(convId)
          // Calls of one step are handed the same object. The first call of a new step makes a
          // fresh one, whose "before" is the page that was last until then. This must stay ahead
          // of the first await, or calls that run side by side could mix up their steps.
          if (call.step !== step) seen = { before: seen.last, last: seen.last }
          step = call.step
          const { runBrowserTool } = await import('./tool/run-browser-tool')
          const assertOpen = (...sources: PageSource[]) => nearby.assertOpen(sources, turn, call)
          const context = { tabs, convId, attachments, signal, card: call, assertOpen, vision, full: turn.reading.full }
          const more = { mode: modeOf(turn), forFiles: wayToFiles(turn), first: ++calls === 1, seen }
          return { ...(await runBrowserTool(call.args, { ...context, ...more })), changed: true }
        },
      }
    },
  }
}

/**
 * With no open folder there is no way to offer, hence the empty text; with commands switched off
 * only reading is left.
 */
function wayToFiles({ roots, settings }: Turn): string {
  if (roots.length === 0) return ''
  const read = 'read the file with read_file.'
  if (!settings.workspace.commands) return `Instead, ${read}`
  return `Start a local server for its folder with run_command and open that address, or ${read}`
}

function taken({ args }: ToolRun, holder: string): ToolResult {
  return {
    ok: false,
    text: `Error: ${holder} is using the conversation's browser tab — one at a time. Do this part another way, or leave it to them.`,
    meta: { kind: 'browser', action: asText(args.action), error: translate('另一个智能体正在用浏览器') },
  }
}
