/*
 * Builds the title of a call from its name, its raw arguments and its card data. The arguments are
 * parsed and wrapped with the card data in a small reader, which the entry for that name in a
 * table of functions uses to pick its words. Names without an entry fall back to computer actions,
 * then to MCP tools, then to the bare name. Card data come before arguments where an entry asks
 * for both.
 */
import type { AgentToolMeta } from '../../../shared/agents'
import { siteOf } from '../../../shared/basics/addresses'
import { lookUp } from '../../../shared/basics/look-up'
import { asText, ellipsize } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { isNativeComputerAction } from '../../../shared/tools/computer'
import type { ToolMeta } from '../../../shared/tools/tool'
import type { FileToolMeta, McpToolMeta } from '../../../shared/tools/tool-cards'
import type { OwnStep, ToolName } from '../../../shared/tools/tool-facts'
import type { FetchMeta, SearchMeta } from '../../../shared/workspace'
import { parseToolArgs } from './tool-args'

/** What a call is doing, in one short line: for the calls of agents that work out of sight. */
export function toolStepTitle(name: string, args: string, meta?: ToolMeta): string {
  // A name like "constructor" must find nothing here, although every plain object inherits a
  // member of that name; it then ends up as its own title.
  const title = lookUp(titles, name)
  if (title) return title(readCall(parseToolArgs(args), meta))
  if (meta?.kind === 'computer' || isNativeComputerAction(name)) return usingComputer()
  if (!name.startsWith('mcp__')) return name
  // Without card data the title comes from the name. Only the first separator left is replaced, so
  // mcp__git__log__all becomes "git · log__all".
  if (meta?.kind !== 'mcp') return name.slice('mcp__'.length).replace('__', ' · ')
  const { server, title: own, tool } = meta as McpToolMeta
  return `${server} · ${own || tool}`
}

type Call = ReturnType<typeof readCall>

/**
 * Gives the titles one way to read a call. Missing arguments come out as empty text, so an entry
 * can chain its fallbacks with ||.
 */
function readCall(args: Record<string, unknown>, meta: ToolMeta | undefined) {
  /** The first of these arguments that is there. */
  const text = (...names: string[]) => names.map(name => asText(args[name])).find(Boolean) ?? ''
  return {
    args,
    text,
    // The last part of a path that isn't empty, with either kind of slash: "C:\work\notes\" gives
    // "notes", and "/" gives an empty text.
    file: (name: string) => text(name).split(/[\\/]/).findLast(Boolean) ?? '',
    // The card data, but only when they are of the kind asked for. The type argument is taken on
    // trust from the caller, so it has to fit the kind that is passed.
    card: <Meta extends ToolMeta>(kind: Meta['kind']) => (meta?.kind === kind ? (meta as Meta) : undefined),
  }
}

const changing = ({ file }: Call) => translate('修改 {0}', file('path'))
const stopping = (call: Call) => translate('停下「{0}」', target(call, 'task_id', 'id'))
const scheduling = () => translate('设置定时')
const cutting = () => translate('剪辑视频')
const usingComputer = () => translate('操作电脑')
const readingSkill = ({ text }: Call) => translate('读技能「{0}」', short(text('name', 'skill')))

/**
 * The Record type makes the compiler ask for an entry for each tool name, so a new tool can't go
 * without a title.
 */
const titles: Record<ToolName | OwnStep, (call: Call) => string> = {
  web_search: ({ card, text }) =>
    translate('搜索「{0}」', ellipsize(card<SearchMeta>('search')?.query || text('query'), 48)),
  fetch_url: ({ card, text }) => translate('阅读 {0}', siteOf(card<FetchMeta>('fetch')?.url || text('url')) || '…'),
  read_file: ({ file }) => translate('读取 {0}', file('path')),
  list_directory: ({ file }) => translate('浏览 {0}', file('path') || translate('文件夹')),
  search_files: ({ text }) => translate('在文件里搜索「{0}」', ellipsize(text('query'), 48)),
  calculate: () => translate('计算'),
  write_file: changing,
  edit_file: changing,
  make_file: ({ card, text }) => translate('制作 {0}', card<FileToolMeta>('file')?.name || text('path')),
  move_file: ({ file }) => translate('移动 {0}', file('from')),
  delete_file: ({ file }) => translate('删除 {0}', file('path')),
  create_directory: ({ file }) => translate('新建文件夹 {0}', file('path')),
  run_command: ({ text }) => translate('运行 {0}', ellipsize(text('command'), 40)),
  pdf_page: ({ text }) => translate('看 PDF 第 {0} 页', text('page')),
  pdf_figures: () => translate('从 PDF 里找图'),
  verify: () => translate('检查改动'),
  media_check: () => translate('同时生成许多'),
  budget_check: () => translate('超过用量上限继续'),
  worktree: () => translate('建 git worktree'),
  load_tools: () => translate('准备工具'),
  more_tools: () => translate('准备工具'),
  agent: ({ args, text }) => {
    const name = short(text('description', 'name'))
    // The text without a placeholder is chosen when no name can be read, as with arguments that
    // are still incomplete; otherwise the title would show empty quotes.
    if (args.teammate) return translate(name ? '加入队友「{0}」' : '加入队友', name)
    return translate(name ? '派出子智能体「{0}」' : '派出子智能体', name)
  },
  send_message: call => {
    const to = target(call, 'to')
    // The lead goes by two names, in upper or lower case, so "MAIN" counts too.
    return translate(/^(lead|main)$/i.test(to) ? '给领队发消息' : to ? '给「{0}」发消息' : '发消息', to)
  },
  stop_agent: stopping,
  stop_task: stopping,
  task_output: call => translate('查看后台任务「{0}」', target(call, 'task_id', 'id')),
  monitor: ({ text }) => translate('开始监视：{0}', ellipsize(text('description', 'command'), 30)),
  update_plan: () => translate('更新计划'),
  task_create: ({ text }) => translate(text('subject') ? '新建任务「{0}」' : '新建任务', short(text('subject'))),
  // Any other status, such as "deleted", or none at all counts as a plain update.
  task_update: ({ args: { status }, text }) =>
    translate(
      status === 'completed' ? '完成任务 #{0}' : status === 'in_progress' ? '开始任务 #{0}' : '更新任务 #{0}',
      text('taskId'),
    ),
  task_list: () => translate('查看任务清单'),
  task_get: ({ text }) => translate('查看任务 #{0}', text('taskId')),
  exit_plan_mode: () => translate('交出计划'),
  generate_image: () => translate('生成图片'),
  generate_video: () => translate('生成视频'),
  make_slides: () => translate('做幻灯片'),
  draw_figure: () => translate('画示意图'),
  edit_video: cutting,
  make_subtitles: cutting,
  render_animation: cutting,
  browser: () => translate('用浏览器'),
  computer: usingComputer,
  computer_apps: usingComputer,
  use_skill: readingSkill,
  read_skill_file: readingSkill,
  save_skill: () => translate('正在保存技能'),
  memory_view: () => translate('正在查看记忆'),
  memory_edit: () => translate('正在更新记忆'),
  search_chats: () => translate('正在搜索以前的对话'),
  look_back: () => translate('翻看前面的对话'),
  workflow: () => translate('运行工作流'),
  structured_output: () => translate('交出结果'),
  cron_create: scheduling,
  cron_list: scheduling,
  cron_delete: scheduling,
  schedule_wakeup: scheduling,
  scheduled_task_create: scheduling,
  scheduled_task_list: scheduling,
  scheduled_task_update: scheduling,
}

/** Whom a call is meant for. The card data know the name where the model gave an id. */
function target({ card, text }: Call, ...names: string[]): string {
  // The names are tried in the order given, so task_id comes before id.
  return short(card<AgentToolMeta>('agent')?.name || text(...names))
}

function short(name: string): string {
  return ellipsize(name, 24)
}
