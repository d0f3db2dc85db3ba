import type { PageSource } from '../../desktop'
import { anyWord } from '../../shared/basics/any-of'
import { asText } from '../../shared/basics/values'
import { translate } from '../../shared/texts/translate'
import { modeOf } from '../../shared/tools/leave'
import type { ToolResult } from '../../shared/tools/tool'
import type { ToolFamily, ToolRun, Turn } from '../chat'
import type { Program } from '../shell'
import type { Nearby } from '../web'
import type { BrowserTabs } from './tabs/tabs'
import { browserToolDefinition } from './tool/definition'

/** The user speaks of a website, or of something that is done on one. */
const browserIntentPattern = anyWord(
  'website, site, webpage, browser, online, log in, checkout, ticket, parcel, reserve, book me, order me, https, www, 网站, 网页, 浏览器, 官网, 网上, 登录, 下单, 预订, 购物车, 挂号, 订票',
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
      if (!tabs.stateOf(convId) && !wanted) return null
      const vision = request.vision === true
      let calls = 0
      return {
        tools: [browserToolDefinition(vision)],
        repeatable: true,
        async run(call) {
          const holder = turn.claimResource('browser')
          if (holder) return taken(call, holder)
          tabs.startWork(convId)
          const { runBrowserTool } = await import('./tool/run-browser-tool')
          const assertOpen = (...sources: PageSource[]) => nearby.assertOpen(sources, turn, call)
          const context = { tabs, convId, attachments, signal, card: call, assertOpen, vision, full: turn.reading.full }
          const more = { mode: modeOf(turn), forFiles: wayToFiles(turn), first: ++calls === 1 }
          return { ...(await runBrowserTool(call.args, { ...context, ...more })), changed: true }
        },
      }
    },
  }
}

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
