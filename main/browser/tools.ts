import { anyOf } from '../../shared/basics/any-of'
import { asText } from '../../shared/basics/values'
import { translate } from '../../shared/texts/translate'
import { modeOf } from '../../shared/tools/leave'
import type { ToolResult } from '../../shared/tools/tool'
import type { ToolFamily, ToolRun } from '../chat'
import type { Program } from '../shell'
import type { Nearby } from '../web'
import type { BrowserTabs } from './tabs/tabs'
import { browserToolDefinition } from './tool/definition'

/** The user speaks of a website, or of something that is done on one. */
const browserIntentPattern = anyOf(
  /浏览器|网页|网站|官网|网址|网上|帮我(?![写画译算改]).{0,12}[退买查交抢约订填投]|链接|登[录陆]|帮我[在去到上].{0,16}[网站页上里]|点一下|点击/,
  /填写?.{0,8}[表单卷]|下单|订.{0,8}(票|酒店|餐|位|房|座|外卖|民宿)|预[订约]|报名(?!表)|签到(?!表)|[买抢退改].{0,8}票|余票|购物车|挂.{0,12}号|缴费|充值|注册.{0,6}账号/,
  /快递|外卖|航班|机票|酒店|订单|比价|有货|抢购|选课|挂号|签证|话费|投简历|淘宝|京东|拼多多|12306|携程|美团(?!店)|饿了么|闲鱼|微博|知乎|小红书|豆瓣/,
  /https?:\/\/|www\.|\.(?<!@[\w.-]{1,80})(com|cn|net|org|io)\b/,
  /\b(browser|web ?sites?|web ?pages?|online|log ?in|sign ?(me )?(in|up)|fill (in|out)|click|add to (my )?cart|checkout|unsubscribe)\b/,
  /\b(book|reserve|order) (me |us )?(an?|the|some|my|our|two|three|four|\d+)\b|\bbuy (me|us|some|two|three|four|\d+)\b|\b((?<!\b(had|have|got|parking) (a |the |my )?)tickets?|reservations?|appointments?|parcels?|flights?|delivery|subscriptions?|refund|check[ -]in|cancel my|on their (web ?)?site)\b/,
  /\bon (the|my|their) ([\w.-]+ ){1,3}(page|site|portal|account)\b|\b(amazon|ebay|airbnb|linkedin|gmail|facebook|reddit)\b/,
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
          const assertOpen = (address: string) => nearby.assertOpen(address, turn, call)
          const context = { tabs, convId, attachments, signal, card: call, assertOpen, vision, full: turn.reading.full }
          const more = { mode: modeOf(turn), first: ++calls === 1 }
          return { ...(await runBrowserTool(call.args, { ...context, ...more })), changed: true }
        },
      }
    },
  }
}

function taken({ args }: ToolRun, holder: string): ToolResult {
  return {
    ok: false,
    text: `Error: ${holder} is using the conversation's browser tab — one at a time. Do this part another way, or leave it to them.`,
    meta: { kind: 'browser', action: asText(args.action), error: translate('另一个智能体正在用浏览器') },
  }
}
