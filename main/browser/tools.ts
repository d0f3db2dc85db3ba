import { anyOf } from '../../shared/any-of'
import { translate } from '../../shared/texts/translate'
import type { ToolResult } from '../../shared/tool'
import { asText } from '../../shared/values'
import type { ToolFamily, ToolRun } from '../chat'
import type { Program } from '../shell'
import type { BrowserTabs } from './tabs/tabs'
import { browserToolDefinition } from './tool/definition'

/** The user speaks of a website, or of something that is done on one. */
const browserIntentPattern = anyOf(
  /浏览器|网页上|网站上|在网上[帮给替]|打开(这个|那个)?(网站|网页|链接)|登[录陆]|帮我[在去到上].{0,16}[网站页上里]/,
  /填写?[表单]|下单|订(票|酒店|机票|餐|位)|预[订约]|报名|签到|抢票|购物车|点一下|点击/,
  /https?:\/\/|www\.|\.(com|cn|net|org|io)\b/,
  /browser|website|web ?page|\b(log ?in|sign ?in|fill (in|out)|click|book (a|the)|add to cart)/,
)

/** Working on web pages, in the conversation's own tab. */
export function browserTools({ attachments }: Pick<Program, 'attachments'>, tabs: BrowserTabs): ToolFamily {
  return {
    owns: name => name === 'browser',
    offer(turn) {
      const { request, convId, signal } = turn
      if (!turn.mayChange || !request.convId) return null
      if (!tabs.find(convId) && !browserIntentPattern.test(turn.question)) return null
      const vision = request.vision === true
      let calls = 0
      return {
        tools: [browserToolDefinition(vision)],
        repeatable: true,
        async run(call) {
          const holder = turn.claimResource('browser')
          if (holder) return taken(call, holder)
          const { runBrowserTool } = await import('./tool/run-browser-tool')
          const context = { tabs, convId, attachments, signal, card: call, vision, full: turn.reading.full }
          return { ...(await runBrowserTool(call.args, { ...context, first: ++calls === 1 })), changed: true }
        },
      }
    },
  }
}

function taken({ args }: ToolRun, holder: string): ToolResult {
  return {
    ok: false,
    text: `Error: ${holder} is using the conversation's browser tab — one at a time. Do this part another way, or leave it to them.`,
    meta: { kind: 'browser', action: asText(args?.action), error: translate('另一个智能体正在用浏览器') },
  }
}
