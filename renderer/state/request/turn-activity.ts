/**
 * Later requests carry only the text of an answer. These notes tell the model what it really did besides, so that it
 * neither repeats nor invents it.
 */
import type { AgentToolMeta } from '../../../shared/agents'
import { localTime } from '../../../shared/basics/format'
import { ellipsize, fieldsOf, jsonIn, lastCharacters, oneOf, valueText } from '../../../shared/basics/values'
import { type MessagePart, type MessageVariant, type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import type { GenPart } from '../../../shared/chat/generation'
import type { ScheduleToolMeta } from '../../../shared/schedule'
import { translate } from '../../../shared/texts/translate'
import type { BrowserToolMeta, FileToolMeta, PlanMeta, SlidesToolMeta } from '../../../shared/tools/tool-cards'
import { ownSteps } from '../../../shared/tools/tool-facts'
import type { WorkflowToolMeta } from '../../../shared/workflows'
import { type CommandMeta, extentText, type FileChangeMeta, type VerifyMeta } from '../../../shared/workspace'
import { flattenParts, isUndone } from '../conversations/message-parts'
import { fromStep } from './from-step'
import { directGenLine, outlivesItsCall } from './generation-activity'
import { toolActivityLine } from './tool-activity'

/** What the user has added to a running answer is told again so far. `look_back` has the rest. */
export const longestAddition = 600

/** Appended to the answer itself: work in folders, the plan, what the user added on the way, and the tools if asked. */
export function turnActivityNote(variant: MessageVariant, { tools = true } = {}): string {
  const toolLines: string[] = []
  const added: string[] = []
  let plan = ''
  for (const part of variant.parts.flatMap(withMadeFiles)) {
    if (part.type === 'steer') added.push(translate('「{0}」', ellipsize(part.text, longestAddition)))
    if (part.type !== 'tool') continue
    const line = toolActivityLine(part, genOf(variant, part))
    const meta = toolMeta<PlanMeta>(part, 'plan')
    if (line) toolLines.push(line)
    else if (meta) plan = fromStep(() => planLine(meta)) || plan
  }
  const { parts } = variant
  const isStopped = variant.status === 'stopped'
  const isCutOff = (call: ToolPart) =>
    isStopped &&
    call.status !== 'done' &&
    call.endedAt !== undefined &&
    call.endedAt === variant.finishedAt &&
    !outlivesItsCall(genOf(variant, call))
  const calls = parts.filter(part => part.type === 'tool')
  // Of the program's own steps the model knows nothing.
  const cutOff = calls
    .filter(call => isCutOff(call) && !oneOf(ownSteps, call.name))
    .map(call => argumentsOf(call) + doneSoFar(call) + takenBack(call))
  const carriedOut = calls.filter(call => !isCutOff(call) || call.sub) // an agent has done some of its steps
  return [
    listNote(
      translate('[这一轮在本地文件夹里的操作：'),
      [looksLine(carriedOut), ...folderLines(carriedOut)],
      commandsOf(parts),
    ),
    listNote(translate('[用户停下了这一轮，下面这些没有做完：'), cutOff),
    tools ? listNote(translate('[这一轮调用过的工具：'), toolLines) : '',
    plan && translate('[这一轮的任务计划：{0}]', insideNote(plan)),
    added.length && translate('[用户在这一轮任务进行中补充了：{0}]', added.join(translate('、'))),
  ]
    .filter(Boolean)
    .map(note => `\n\n${note}`)
    .join('')
}

/** What a call that the user took back, or brought back, has come to. */
export function standingLine(call: ToolPart): string {
  const line = lineOf(call) || toolActivityLine(call) || argumentsOf(call) + takenBack(call)
  return insideNote(line + quoteOf(call), commandsOf([call]))
}

const argumentsOf = ({ name, args }: ToolPart) => `${name} ${ellipsize(args, 160)}`

function takenBack(call: ToolPart): string {
  if (!isUndone(call)) return ''
  const command = toolMeta<CommandMeta>(call, 'cmd')
  if (command)
    return translate('（之后用户恢复了这行命令自己覆盖、删除或移动的文件，其他的都没有撤销）') + versionsBefore(command)
  const { after, replaced, undoneAt = 0 } = toolMeta<FileChangeMeta>(call, 'fs') ?? {}
  const kept = replaced ?? after
  if (!kept) return translate('（之后用户撤销了这个修改）')
  // Several Undos of one file have each kept a copy: the model must be able to tell them apart.
  const content = replaced
    ? translate('在 {0} 那次撤销之前的样子（撤销过几次时，最早那次的才是全部撤销之前的）', localTime(undoneAt))
    : translate('刚做完这个修改时的样子')
  return translate(
    '（之后用户撤销了这个修改。只有用户想要回它时才这样做：先读取这个文件，再用 write_file，file 填 undone-{0}，放回的是整个文件{1}，不只是这个修改）',
    kept,
    content,
  )
}

/** What the user saved while a command ran counts as its change, and went with it. */
function versionsBefore({ changes = [] }: CommandMeta): string {
  const kept = changes.flatMap(({ path, to, after }) => (after && !to ? `undone-${after} → ${path}` : []))
  const told = kept.slice(0, mostLooks).join(translate('，'))
  return (
    told &&
    translate(
      '（恢复前的内容还留着，也许有用户自己的改动。只有用户想要回它时才这样做：先读取文件，再用 write_file，file 填 {0}）',
      told,
    )
  )
}

function doneSoFar(call: ToolPart): string {
  const { output } = toolMeta<CommandMeta>(call, 'cmd') ?? {}
  return output || call.sub?.parts.length ? translate('（只做了一部分）') : ''
}

const madeKinds = new Set(['file', 'slides', 'draw', 'video'])

/** After an agent the files that it made: the user may want them changed, and the model can name them. */
function withMadeFiles(part: MessagePart): MessagePart[] {
  const inside = part.type === 'tool' && part.sub ? flattenParts(part.sub.parts) : []
  return [part, ...inside.filter(one => one.type === 'tool' && madeKinds.has(one.meta?.kind ?? ''))]
}

const stepMarks = { completed: '✓', in_progress: '进行中', pending: '未做' }

function planLine({ steps, error }: PlanMeta): string {
  return error ? '' : steps.map(({ step, status }) => `${translate(stepMarks[status])} ${step}`).join(translate('；'))
}

/** What calls, and those of their sub-agents, did in the user's folders. */
function folderLines(calls: ToolPart[], quotes = true): string[] {
  return calls.flatMap((call, i) => {
    const line = isMadeGood(call, calls.slice(i + 1)) ? '' : lineOf(call) + (quotes ? quoteOf(call) : '')
    const inner = folderLines(call.sub?.parts.filter(part => part.type === 'tool') ?? [], false).filter(Boolean)
    const run = toolMeta<WorkflowToolMeta>(call, 'workflow')
    if (run) {
      const told = inner.slice(0, mostOfRun).map(one => translate('{0}（工作流「{1}」）', one, run.name))
      return [line, ...told, inner.length > mostOfRun ? `… (${inner.length - mostOfRun})` : '']
    }
    const name = toolMeta<AgentToolMeta>(call, 'agent')?.name || translate('子智能体')
    return [line, ...inner.map(one => translate('{0}（子智能体「{1}」）', one, name))]
  })
}

/** A workflow may change a thousand files. */
const mostOfRun = 20

function commandsOf(parts: MessagePart[]): string[] {
  const calls = flattenParts(parts).filter(part => part.type === 'tool')
  return calls.flatMap(call => toolMeta<CommandMeta>(call, 'cmd')?.command || [])
}

const longestQuote = 400

/**
 * What an edit changed, so that it can be put back, and the end of what a command wrote that was taken back: it may tell how
 * to bring back the rest, such as a branch. Whole lines as they were, or nothing.
 */
function quoteOf(call: ToolPart): string {
  const { diff = [], error } = toolMeta<FileChangeMeta>(call, 'fs') ?? {}
  const { output = '', bg } = toolMeta<CommandMeta>(call, 'cmd') ?? {}
  const changes = call.status === 'done' && !error && diff.some(({ t }) => t === '-')
  const changed = changes ? diff.flatMap(({ t, s }) => (t === '-' || t === '+' ? t + s : [])).join('\n') : ''
  const quote = isUndone(call) ? (bg ? '' : lastLines(output.trimEnd())) : changed // `task_output` has the other
  return quote && quote.length <= longestQuote && inPairs(quote) === quote ? `:\n${quote}` : ''
}

function lastLines(text: string): string {
  const end = lastCharacters(text, longestQuote)
  return end === text ? text : end.split('\n').slice(1).join('\n')
}

/** What answers that are replaced have changed in the user's files, and nobody took back. */
export function changesLeft(replaced: readonly MessageVariant[]): string[] {
  const calls = flattenParts(replaced.flatMap(({ parts }) => parts)).filter(part => part.type === 'tool')
  const isLeft = (call: ToolPart) => {
    const meta = toolMeta<FileChangeMeta>(call, 'fs')
    return call.status === 'done' && meta && fileVerbs[meta.op] && !meta.undone && !meta.error
  }
  return folderLines(calls.filter(isLeft).map(({ sub: _, ...call }) => call)).slice(-mostLooks)
}

/** Names of the files that answers have made for the user. */
export function filesMade(answers: readonly MessageVariant[]): string[] {
  const names = flattenParts(answers.flatMap(({ parts }) => parts)).flatMap(part => {
    if (part.type !== 'tool' || part.status !== 'done') return []
    return toolMeta<FileToolMeta>(part, 'file')?.name ?? toolMeta<SlidesToolMeta>(part, 'slides')?.title ?? []
  })
  return [...new Set(names)].slice(-mostLooks)
}

/** The scheduled tasks that answers have planned. */
export function tasksPlanned(answers: readonly MessageVariant[]): string[] {
  const calls = answers.flatMap(({ parts }) => parts).filter(part => part.type === 'tool')
  return calls
    .filter(call => toolMeta<ScheduleToolMeta>(call, 'schedule')?.op === 'task')
    .map(call => toolActivityLine(call))
}

/** What answers have done on websites, in apps and with tool servers. An order or a mail can't be taken back. */
export function doneOutside(answers: readonly MessageVariant[]): string[] {
  const calls = flattenParts(answers.flatMap(({ parts }) => parts)).filter(part => part.type === 'tool')
  const lines = calls.map(call => (call.status === 'done' ? lineOutside(call) : ''))
  return lines.filter(Boolean).slice(-mostLooks)
}

function lineOutside(call: ToolPart): string {
  const page = toolMeta<BrowserToolMeta>(call, 'browser')
  if (!page) return /^(computer|mcp)$/.test(call.meta?.kind ?? '') ? toolActivityLine(call) : ''
  const { does, message } = fieldsOf(jsonIn(call.args))
  const mayAct = does ? does !== 'nothing' : /^(click|press)$/.test(page.action)
  if (!mayAct && !page.allowed) return ''
  return [toolActivityLine(call), ellipsize(valueText(message), 160)].filter(Boolean).join(': ')
}

/** What answers have sent to work in the background. */
export function workBegun(answers: readonly MessageVariant[]): string[] {
  return answers.flatMap(({ parts }) =>
    parts.flatMap(part => {
      if (part.type !== 'tool') return []
      const run = toolMeta<WorkflowToolMeta>(part, 'workflow')
      if (run?.runId) return translate('工作流「{0}」（{1}）：结果会自动交给你', run.name, run.runId)
      return toolMeta<AgentToolMeta>(part, 'agent')?.background ? toolActivityLine(part) : []
    }),
  )
}

const lineOf = (call: ToolPart) => fromStep(() => folderLine(call)) ?? ''

/** It failed, but then the same file was changed, or the same command run. */
function isMadeGood(call: ToolPart, later: ToolPart[]): boolean {
  if (!call.meta?.error) return false
  const subject = subjectOf(call)
  return later.some(
    next => next.status === 'done' && !next.meta?.error && subjectOf(next) === subject && lineOf(next) !== '',
  )
}

/** The file or command that a call is about, as the model named it. */
function subjectOf({ args }: ToolPart): string {
  const { path, from, command } = fieldsOf(jsonIn(args))
  return valueText(path ?? from ?? command)
}

const mostLooks = 20

/** What was read and searched, all in one line: the answer speaks of it, and would seem to have made it up. */
function looksLine(calls: ToolPart[]): string {
  const looks = new Set(calls.flatMap(call => fromStep(() => lookOf(call)) || []))
  const last = [...looks].slice(-mostLooks).join(translate('，'))
  return last && translate('查看过：{0}', looks.size > mostLooks ? `…${last}` : last)
}

function lookOf(call: ToolPart): string {
  const meta = toolMeta<FileChangeMeta>(call, 'fs')
  if (!meta || meta.error || meta.sent || call.status !== 'done') return ''
  const { path, query } = fieldsOf(jsonIn(call.args))
  if (meta.op === 'search') return translate('搜索「{0}」（{1} 处）', valueText(query), meta.count ?? 0)
  return meta.op === 'read' || meta.op === 'list' ? valueText(path) || meta.path : ''
}

/** What a call did in the user's folders. */
function folderLine(part: ToolPart): string {
  const check = toolMeta<VerifyMeta>(part, 'verify')
  if (check) return check.error ? '' : translate('Tavrin 自动检查：{0}', check.label)
  const file = toolMeta<FileChangeMeta>(part, 'fs')
  const command = toolMeta<CommandMeta>(part, 'cmd')
  const line = file ? fileLine(file, part) : command ? commandLine(command, part) : ''
  return line && line + takenBack(part)
}

const fileVerbs: Partial<Record<FileChangeMeta['op'], string>> = {
  write: '覆盖',
  edit: '修改',
  delete: '删除@@done',
  move: '移动',
  mkdir: '新建文件夹',
}

function fileLine(meta: FileChangeMeta, { status }: ToolPart): string {
  const { op, path, to = '', created, error } = meta
  const verb = translate(op === 'write' && created ? '新建' : (fileVerbs[op] ?? ''))
  if (!verb) return ''
  if (status === 'denied') return translate('{0} {1}（用户拒绝）', verb, path)
  if (error || status === 'error') return failed(`${verb} ${path}`, error)
  if (op === 'write' || op === 'edit') return translate('{0} {1}（{2}）', verb, path, extentText(meta))
  if (op === 'move') return translate('移动 {0} → {1}', path, to)
  return `${verb} ${path}`
}

function failed(step: string, error = ''): string {
  return translate('{0}：失败（{1}）', step, ellipsize(error, 120) || translate('出错了'))
}

function commandLine({ command, exitCode, bg, error }: CommandMeta, { name, status }: ToolPart): string {
  const verb = name === 'monitor' ? translate('监视') : translate('运行')
  if (status === 'denied') return translate('{0} `{1}`（用户拒绝）', verb, command)
  if (error) return failed(`${verb} \`${command}\``, error)
  const code = typeof exitCode === 'number' ? translate('退出码 {0}', exitCode) : undefined
  if (!bg) return translate('运行 `{0}`（{1}）', command, code ?? translate('超时'))
  const ended = bg.stopped ? translate('已停止') : (code ?? translate('已结束'))
  const state = bg.running ? translate('还在运行，结束时会告诉你') : ended
  return translate('{0} `{1}`（后台任务 {2}，{3}）', verb, command, bg.id, state)
}

/** Every tool and generation of an answer, a line each. Long work on the computer is cut to its last steps. */
export function turnToolLines(variant: MessageVariant): string[] {
  const lines = variant.parts.flatMap(withMadeFiles).flatMap(part => {
    if (part.type === 'tool') {
      const onComputer = part.meta?.kind === 'computer'
      return [{ text: toolActivityLine(part, genOf(variant, part)), onComputer }]
    }
    return part.type === 'gen' && !part.callId
      ? [{ text: fromStep(() => directGenLine(part)) ?? '', onComputer: false }]
      : []
  })
  const told = lines.filter(({ text }) => text)
  const computerSteps = told.filter(({ onComputer }) => onComputer)
  if (computerSteps.length <= 12) return told.map(({ text }) => text)
  const last = new Set(computerSteps.slice(-12))
  return [
    translate('在电脑上操作了 {0} 步（下面是最后几步）', computerSteps.length),
    ...told.filter(line => !line.onComputer || last.has(line)).map(({ text }) => text),
  ]
}

/**
 * A heading with its lines, closed by a bracket; empty without lines. What a page or a server says in one can't end it.
 * `commands` are quoted as they ran: the model wrote them, and copies them from here.
 */
export function listNote(heading: string, lines: string[], commands: readonly string[] = []): string {
  const told = lines.filter(Boolean).map(line => insideNote(line, commands))
  return told.length ? `${heading}\n${told.map(line => `- ${line}`).join('\n')}]` : ''
}

/** Without an empty line, and further lines set in: nothing in it can pass for the next line of the note, or its end. */
function insideNote(text: string, commands: readonly string[] = []): string {
  const quoted = commands.map(command => `\`${command}\``).find(command => text.includes(command))
  if (quoted) {
    const others = text.split(quoted).map(part => insideNote(part, commands))
    return others.join(quoted)
  }
  return inPairs(text.replace(/\s*[\r\n\u2028\u2029]/g, '\n  '))
}

/** A bracket that lacks its partner, as in the name of a stranger's file, would close a note, and what follows speak as ours. */
function inPairs(text: string): string {
  const signs = [...text]
  const open: number[] = []
  for (const [i, sign] of signs.entries()) {
    if (sign === '[') open.push(i)
    else if (sign === ']' && open.pop() === undefined) signs[i] = ')'
  }
  for (const i of open) signs[i] = '('
  return signs.join('')
}

export function genOf(variant: MessageVariant, { id }: ToolPart): GenPart | undefined {
  return variant.parts.find((part): part is GenPart => part.type === 'gen' && part.callId === id)
}
