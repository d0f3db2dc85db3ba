/*
 * Turns notes from background work into sentences for the user. A table of sentences exists for
 * each sort of work, keyed by the note's kind; agentNoteText picks the table and fills it in for
 * one note. noticeText covers a whole list: it uses that full sentence for some single notes and
 * otherwise names the labels behind a common opening.
 */
import type { AgentNoteView } from '../../../shared/agents'
import { translate } from '../../../shared/texts/translate'

/**
 * The required other is the fallback for a kind without a sentence of its own, so a table may stay
 * incomplete.
 */
type Sentences = Partial<Record<AgentNoteView['kind'], string>> & { other: string }

const ofMonitors: Sentences = { event: '监视「{0}」：{1}', stopped: '监视「{0}」停了', other: '监视「{0}」结束了' }
const ofCommands: Sentences = {
  stopped: '后台命令「{0}」被停下了',
  done: '后台命令「{0}」运行完了',
  other: '后台命令「{0}」出错结束（退出码 {1}）',
}
const ofWorkflows: Sentences = {
  done: '工作流「{0}」做完了，结果已交给模型',
  stopped: '工作流「{0}」被停下了',
  other: '工作流「{0}」没有做完',
}
const ofAgents: Sentences = {
  idle: '队友「{0}」空闲了，最后的话已交给领队',
  plan: '队友「{0}」交了计划，已批准',
  shutdown: '队友「{0}」关闭了（或说明了为什么还不关）',
  message: '子智能体「{0}」发来消息',
  done: '后台的子智能体「{0}」做完了，结果已交给模型',
  stopped: '后台的子智能体「{0}」被停下了',
  other: '后台的子智能体「{0}」没有做完',
}
const ofTeammates: Sentences = { ...ofAgents, message: '队友「{0}」发来消息', stopped: '队友「{0}」被停下了' }

export function agentNoteText({ task, kind, teammate, label, text = '', code, partial }: AgentNoteView): string {
  // Both values are passed to each sentence, and one without {1} has no place for the second. A
  // failed command with code 1 shows 1, code 0 is kept as 0, and a missing code becomes a dash.
  const say = (sentences: Sentences, more: string | number = '') =>
    translate(sentences[kind] ?? sentences.other, label, more)
  if (task === 'monitor') return say(ofMonitors, text)
  if (task === 'command') return say(ofCommands, code ?? '—')
  if (task === 'workflow')
    return partial ? translate('工作流「{0}」结束了，但有智能体没有做完；结果已交给模型', label) : say(ofWorkflows)
  return partial ? translate(ofAgents.other, label) : say(teammate ? ofTeammates : ofAgents)
}

/** All the news for which the program began a turn by itself, in one sentence. */
export function noticeText(notes: AgentNoteView[]): string {
  // Labels are named once each, in order of first appearance: notes from a, b and a give a and b.
  const labels = [...new Set(notes.map(({ label }) => label))].join(translate('、'))
  const only = notes.length === 1 ? notes[0] : undefined
  const all = (task: AgentNoteView['task']) => notes.every(note => note.task === task)
  // A lone monitor note gets its full sentence only for an event; one that stopped or ended gets
  // the summary with its label.
  if (all('monitor')) return only?.kind === 'event' ? agentNoteText(only) : translate('监视有新动静：{0}', labels)
  if (all('command')) return only ? agentNoteText(only) : translate('后台命令结束了：{0}', labels)
  if (!all(undefined)) return translate('后台任务有消息了：{0}', labels)
  if (notes.every(isFromTeam)) return only ? agentNoteText(only) : translate('队友有消息了：{0}', labels)
  // From here on the notes come from agents without a task, and at least one is not from the team.
  // A single note of another kind than message is enough to speak of results.
  const results = notes.some(({ kind }) => kind !== 'message')
  return translate(results ? '后台的子智能体有结果了：{0}' : '子智能体发来消息：{0}', labels)
}

/**
 * The kinds idle, plan and shutdown count as team news even where teammate is not set, in line
 * with their sentences, which all speak of a teammate.
 */
function isFromTeam({ teammate, kind }: AgentNoteView): boolean {
  return teammate || kind === 'idle' || kind === 'plan' || kind === 'shutdown'
}
