/*
 * Turns a tool call that has ended into one translated line for the notes to the model.
 * `toolActivityLine` is the way in: it settles media work that outlives its call, lets `lineFor`
 * choose a writer by card and tool name, works out the outcome, and passes the writer a cleaned
 * copy of the card's data. A writer returns its line, or an empty string for nothing to tell.
 * Writers run inside `fromStep`, and a missing result from it becomes an empty string too. No
 * state is kept between calls.
 */
import type { AgentToolMeta, TeamTaskMeta } from '../../../shared/agents'
import { lookUp } from '../../../shared/basics/look-up'
import { ellipsize, fieldsOf, jsonIn, oneLine } from '../../../shared/basics/values'
import { wordsTold } from '../../../shared/basics/word-count'
import type { ToolPart } from '../../../shared/chat/conversation'
import type { GenPart } from '../../../shared/chat/generation'
import { formatMinutesSeconds } from '../../../shared/media/media-time'
import type { ScheduleToolMeta } from '../../../shared/schedule'
import { translate } from '../../../shared/texts/translate'
import type {
  BrowserToolMeta,
  ChatSearchMeta,
  ComputerMeta,
  DrawToolMeta,
  FileToolMeta,
  McpToolMeta,
  PdfToolMeta,
  SkillToolMeta,
  SlidesToolMeta,
  VideoToolMeta,
} from '../../../shared/tools/tool-cards'
import type { RetoldTool } from '../../../shared/tools/tool-facts'
import type { WorkflowToolMeta } from '../../../shared/workflows'
import type { FetchMeta, SearchMeta } from '../../../shared/workspace'
import { wasStopped } from '../conversations/message-parts'
import { fromStep } from './from-step'
import { cutOffLine, generationLine, outlivesItsCall } from './generation-activity'

/** A finished call, as a note tells of it. */
export interface Call<Meta> {
  /**
   * The copy made by `withoutQuotes`. `part` still holds the call as it was, with its raw
   * arguments and the state of its sub-agent.
   */
  meta: Meta
  part: ToolPart
  outcome: 'done' | 'failed' | 'denied'
  /** Why it failed, for kinds that say no more. */
  error: string
  /** The media it made. */
  gen?: GenPart
}

type Line<Meta> = (call: Call<Meta>) => string

/** One line on what a call did, so that the model knows it in later turns; empty where there is nothing to tell. */
export function toolActivityLine(part: ToolPart, gen?: GenPart): string {
  const { meta, status } = part
  // Must come first: the checks below would drop such a call if it had no `meta` or no writer.
  if (wasStopped(part) && outlivesItsCall(gen)) return fromStep(() => cutOffLine(gen)) ?? ''
  const line = meta && lineFor(part.name, meta.kind)
  if (!meta || !line || status === 'running' || status === 'waiting') return ''
  // A refusal wins over an error. An error in `meta` counts even when the status says otherwise:
  // status "done" with `meta.error` set gives "failed".
  const outcome = status === 'denied' ? 'denied' : status === 'error' || meta.error ? 'failed' : 'done'
  const error = meta.error || translate('出错了')
  // The table has lost the type of each writer's `meta`, hence the cast; the match rests on
  // `lineFor` picking the right writer.
  return fromStep(() => line({ meta: withoutQuotes(meta) as never, part, outcome, error: theirs(error), gen })) ?? ''
}

/** Names and titles, too, may come from others. */
function withoutQuotes(value: unknown, depth = 0): unknown {
  // Strings are handled before the depth test, so they are cleaned at the deepest level reached as
  // well. In `figures[0].label`, `meta` is depth 0, the list 1, its item 2 and the label 3: an
  // object there would be returned as it is, but the label is cleaned.
  if (typeof value === 'string') return value.slice(0, 500).replace(/["“”「」『』]/g, "'")
  if (depth > 2 || typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.slice(0, 100).map(one => withoutQuotes(one, depth + 1))
  return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, withoutQuotes(one, depth + 1)]))
}

/** Others wrote it: a page, a server, a file. Without quotes of its own it can't end ours, and then speak as we do. */
const theirs = (text: string) => ellipsize(oneLine(text).replace(/["“”「」『』]/g, "'"), 120)

const search: Line<SearchMeta> = ({ meta, outcome, error }) =>
  outcome === 'failed'
    ? translate('联网搜索「{0}」：失败（{1}）', meta.query, error)
    : translate('联网搜索「{0}」：{1} 条结果', meta.query, meta.results.length)

const fetched: Line<FetchMeta> = ({ meta, outcome, error }) =>
  outcome === 'failed' ? translate('打开网页 {0}：失败（{1}）', meta.url, error) : translate('打开网页 {0}', meta.url)

/**
 * A call without a query may have opened a chat; its title then stands in.
 */
const chats: Line<ChatSearchMeta> = ({ meta }) =>
  translate('搜索以前的对话「{0}」', meta.query || meta.opened?.title || '')

const mcp: Line<McpToolMeta> = ({ meta, part, outcome }) => {
  const args = oneLine(part.args)
  // Arguments over 160 characters keep 159 and an ellipsis, so 200 become 160 in all. Empty ones,
  // also as `{}`, are left out with their leading space.
  const shown = args === '' || args === '{}' ? '' : ` ${args.length > 160 ? `${args.slice(0, 159)}…` : args}`
  const tool = translate('{0} 的工具 {1}', meta.server, part.name)
  if (outcome === 'denied') return translate('{0}{1}：用户拒绝了', tool, shown)
  if (outcome === 'done') return translate('{0}{1}：成功', tool, shown)
  // The text that the call returned serves as the reason when there is no separate error.
  const said = meta.error || meta.text
  return translate('{0}{1}：失败（{2}）', tool, shown, said ? translate('「{0}」', theirs(said)) : translate('出错了'))
}

const browser: Line<BrowserToolMeta> = ({ meta: { action, url = '', target = '', text = '', ask = '' }, ...call }) => {
  // All the lines are built before one is picked, so the fields that an action doesn't use need
  // their empty defaults.
  const steps: Record<string, string> = {
    open: translate('浏览器打开 {0}', url),
    click: translate('浏览器里点击「{0}」', theirs(target)),
    type: translate('浏览器里输入「{0}」', text),
    select: translate('浏览器里选择「{0}」', text),
    ask_user: translate('请用户在浏览器里操作：{0}', ask),
  }
  return withOutcome(lookUp(steps, action), call)
}

const tiers = { full: '可操作', click: '只能点', view: '只能看' }

const computer: Line<ComputerMeta> = ({ meta: { action, app = '', target = '', text = '', apps = [] }, ...call }) => {
  // Handled before failures are dropped below, so a failed request for access is still told.
  // Without granted apps the line tells of the request alone.
  if (action === 'request_access') {
    const granted = apps.map(({ name, tier }) => name + translate('（{0}）', translate(tiers[tier])))
    return withOutcome(
      granted.length
        ? translate('获准使用电脑上的应用：{0}', granted.join(translate('、')))
        : translate('请求使用电脑上的应用'),
      call,
    )
  }
  // Other failed steps leave no line; refused ones go on to `withOutcome`, which says so.
  if (call.outcome === 'failed') return ''
  if (action === 'open_application') return withOutcome(translate('在电脑上打开「{0}」', text || app), call)
  if (action === 'type') return withOutcome(translate('在「{0}」里输入「{1}」', app, text), call)
  if (action === 'key' && app) return withOutcome(translate('在「{0}」里按 {1}', app, text), call)
  // Matches "click" and any longer action with that ending, but only with a target to name. Other
  // actions, and a key press without an app, end here with an empty string.
  return withOutcome(
    action.endsWith('click') && target ? translate('在「{0}」里点击「{1}」', app, theirs(target)) : '',
    call,
  )
}

const videoJobs = { subs: '生成字幕', animate: '制作动画视频', edit: '剪辑视频' }

const video: Line<VideoToolMeta> = ({ meta, outcome, error }) => {
  const job = translate(videoJobs[meta.op])
  if (outcome === 'failed') return translate('{0}：失败（{1}）', job, error)
  // No id means there is no result to name. A refused call gets no wording of its own, so without
  // an id it ends here too.
  if (!meta.id) return ''
  if (meta.undone) return translate('{0}：做出了 {1}，但之后用户撤销了它（不要再用）', job, meta.id)
  if (meta.op === 'subs') {
    return translate('{0}：{1}（{2} 条，用户可以在卡片里修改）', job, meta.id, meta.cues?.length ?? 0)
  }
  // Unknown facts are left out with their separator: with no duration, a width of 1280 and a
  // height of 720, only "1280×720" is told.
  const facts = [meta.duration && formatMinutesSeconds(meta.duration), sizeOf(meta)].filter(Boolean).join(' · ')
  return translate('{0}：做出了 {1}（{2}），已经显示给用户', job, meta.id, facts)
}

const slides: Line<SlidesToolMeta> = ({ meta, outcome, error }) => {
  if (outcome === 'failed') return translate('制作幻灯片：失败（{0}）', error)
  if (!meta.id) return ''
  // Entries marked `kept` are not reported as missing: of three entries with one kept, the line
  // counts two and gives their reasons.
  const left = (meta.left ?? []).filter(slide => !slide.kept)
  const reasons = left.map(({ at, why }) => translate('该在第 {0} 页之后：{1}', at, why)).join(translate('；'))
  return (
    translate(
      '制作幻灯片：做出了 {0}「{1}」（{2} 页，PPT 文件），已经显示给用户',
      meta.id,
      meta.title ?? '',
      meta.slides ?? 0,
    ) + (left.length ? translate('；有 {0} 页写错了没放进去（{1}）', left.length, reasons) : '')
  )
}

const pdf: Line<PdfToolMeta> = ({ meta, outcome, error }) => {
  const { file = '' } = meta
  if (outcome === 'failed') return translate('读 PDF 的图：失败（{0}）', error)
  if (meta.op === 'page') return translate('看了 PDF「{0}」第 {1} 页', file, meta.page ?? 0)
  if (meta.op === 'cut') return translate('从 PDF「{0}」第 {1} 页截了一块：{2}', file, meta.page ?? 0, meta.id ?? '')
  // Any `op` other than "page" and "cut" is told as a search for figures, and finding none is a
  // result worth telling.
  const { figures = [] } = meta
  if (figures.length === 0) return translate('从 PDF「{0}」没找到图', file)
  const list = figures.map(
    ({ id, label, page }) => `${id} ${theirs(label)}${translate('（{0}）', translate('第 {0} 页@@pdf', page))}`,
  )
  return translate('从 PDF「{0}」截出 {1} 张图：{2}', file, figures.length, list.join(translate('，')))
}

const file: Line<FileToolMeta> = ({ meta: { id, name = '', words }, outcome, error }) => {
  if (outcome === 'failed') return translate('制作文件：失败（{0}）', error)
  return id ? translate('制作文件：做出了 {0}「{1}」{2}，已经显示给用户', id, name, wordsTold(words)) : ''
}

const draw: Line<DrawToolMeta> = ({ meta, outcome, error }) => {
  if (outcome === 'failed') return translate('绘制示意图：失败（{0}）', error)
  const facts = [meta.lang?.toUpperCase(), sizeOf(meta)].filter(Boolean).join(' · ')
  return meta.id ? translate('绘制示意图：画出了 {0}（{1}，PNG），已经显示给用户', meta.id, facts) : ''
}

const agent: Line<AgentToolMeta> = ({ meta, part, outcome, error }) => {
  // A stop may show only as an error text, so that is compared with the translated word. It takes
  // `meta.error`, since `error` has been shortened and falls back to a general text.
  const stopped = part.sub?.status === 'stopped' || meta.error === translate('已停止')
  const who = agentName(meta, part)
  if (meta.teammate) {
    // A teammate stopped before it joined leaves no line. The next check is thus for one whose
    // call succeeded and whose own run was stopped later.
    if (outcome !== 'done') return stopped ? '' : translate('队友「{0}」：没能加入团队（{1}）', who, error)
    if (stopped) return translate('队友「{0}」：被停下了，没有做完', who)
    return translate('队友「{0}」：加入了团队（之后用 send_message 按名字联系它；它每次空闲都会把最后的话交给你）', who)
  }
  // Has to precede the outcome test: a stop recorded in `meta.error` makes the outcome "failed"
  // and would be told as a failure.
  if (stopped) return translate('子智能体「{0}」：被停下了，没有做完', who)
  if (outcome !== 'done') return translate('子智能体「{0}」：没有完成（{1}）', who, error)
  // The call can be done while the agent still works. Only a background agent is told of then.
  if (part.sub?.status === 'streaming') {
    return meta.background ? translate('子智能体「{0}」：还在后台工作，做完后结果会自动交给你', who) : ''
  }
  // The agent can fail although the call that started it succeeded; its own error is preferred.
  if (part.sub?.status === 'error') return translate('子智能体「{0}」：没有完成（{1}）', who, part.sub.error ?? error)
  return meta.partial
    ? translate('子智能体「{0}」：交回了报告，但没有做完（task_output 可以再读一遍）', who)
    : translate('子智能体「{0}」：完成，交回了报告（task_output 可以再读一遍）', who)
}

const message: Line<AgentToolMeta> = ({ meta, outcome }) =>
  outcome === 'done' ? translate('给「{0}」发了消息', meta.name) : ''

const stop: Line<AgentToolMeta> = ({ meta, outcome }) =>
  outcome === 'done' ? translate('停下了「{0}」', meta.name) : ''

/** An agent with all that the model may call it by. */
function agentName({ name, id, type }: AgentToolMeta, part: ToolPart): string {
  const called = argumentOf(part, 'name')
  // The name in the arguments is added only if it differs from the one shown. Name "Scout", id
  // "a1", argument "helper" and type "general-purpose" give "a1, helper" in brackets after
  // "Scout".
  const more = [id, called !== name && called, type !== 'general-purpose' && type].filter(Boolean)
  return more.length ? name + translate('（{0}）', more.join(', ')) : name
}

/** The result has come as a note, which later requests don't hold. */
const workflow: Line<WorkflowToolMeta> = ({ meta: { name, runId, status } }) => {
  // Without a run id there is nothing the model could resume or read again. The outcome of the
  // call isn't consulted: the state of the run decides.
  if (!runId) return ''
  if (status === 'running' || status === 'paused')
    return translate('工作流「{0}」（{1}）：结果会自动交给你', name, runId)
  return status === 'stopped'
    ? translate('工作流「{0}」：没做完就停下了（用 resume: "{1}" 可以接着做）', name, runId)
    : translate('工作流「{0}」（{1}）：已经结束（task_output 可以再读它的结果）', name, runId)
}

const teamTask: Line<TeamTaskMeta> = ({ meta: { op, id = '', subject = '', status = '', owner }, outcome }) => {
  if (outcome !== 'done') return ''
  if (op === 'create') return translate('团队任务清单：新建任务 #{0}「{1}」', id, subject)
  if (op !== 'update') return ''
  // Before the general line, which would give "deleted" as the present state of a task that is
  // gone.
  if (status === 'deleted') return translate('团队任务清单：删除了任务 #{0}', id)
  return translate(
    '团队任务清单：任务 #{0}「{1}」现在是 {2}{3}',
    id,
    subject,
    status,
    owner ? translate('（{0}）', owner) : '',
  )
}

const skill: Line<SkillToolMeta> = ({ meta: { op, name }, outcome }) => {
  // Using a skill is told only when it worked. Saving is also told when the user refused, while a
  // failed save stays silent.
  if (op === 'use') return outcome === 'done' ? translate('使用技能「{0}」', name) : ''
  if (op !== 'save' || outcome === 'failed') return ''
  return outcome === 'done' ? translate('保存了技能「{0}」', name) : translate('保存技能「{0}」：用户拒绝了', name)
}

/** With its id: the user may want it changed. */
const schedule: Line<ScheduleToolMeta> = ({ meta: { id = '', name, label = '' }, outcome }) => {
  if (outcome !== 'done' || !id) return ''
  return name
    ? translate('定时任务「{0}」（{1}）：{2}', name, id, label)
    : translate('这个对话的定时提醒（{0}）：{1}', id, label)
}

/**
 * The `Record` type makes the compiler demand a writer for each `RetoldTool`. `Line<never>` lets
 * writers for different cards share the table, but it also means that nothing checks whether a
 * writer suits its tool's card: match them by hand when adding one.
 */
const lines: Record<RetoldTool, Line<never>> = {
  web_search: search,
  fetch_url: fetched,
  search_chats: chats,
  browser,
  computer,
  computer_apps: computer,
  edit_video: video,
  make_subtitles: video,
  render_animation: video,
  make_slides: slides,
  draw_figure: draw,
  make_file: file,
  pdf_figures: pdf,
  pdf_page: pdf,
  agent,
  send_message: message,
  stop_task: stop,
  stop_agent: stop,
  task_create: teamTask,
  task_update: teamTask,
  workflow,
  use_skill: skill,
  save_skill: skill,
  generate_image: generationLine,
  generate_video: generationLine,
  cron_create: schedule,
  scheduled_task_create: schedule,
  scheduled_task_update: schedule,
}

function lineFor(tool: string, card: string): Line<never> | undefined {
  // The card decides before the name: a server may give its tool any name, even one that is in the
  // table.
  if (card === 'mcp') return mcp
  if (card === 'computer') return computer // also by the service's own tools
  // Refused before the tool had a card of its own, or never run.
  return card === 'other' || card === 'held' ? undefined : lookUp(lines, tool)
}

function sizeOf({ w, h }: { w?: number; h?: number }): string {
  // Both sides are needed, and a zero counts as missing.
  return w && h ? `${w}×${h}` : ''
}

function withOutcome(step: string | undefined, { outcome, error }: Pick<Call<unknown>, 'outcome' | 'error'>): string {
  // An empty step stays empty whatever the outcome, so no line consists of a bare failure or
  // refusal.
  if (!step || outcome === 'done') return step ?? ''
  return outcome === 'denied' ? translate('{0}：用户拒绝了', step) : translate('{0}：失败（{1}）', step, error)
}

function argumentOf(part: ToolPart, name: string): string {
  // The arguments are JSON text. A missing name, or a value that isn't a string, gives an empty
  // string, which `agentName` filters out.
  const value = fieldsOf(jsonIn(part.args))[name]
  return typeof value === 'string' ? value : ''
}
