/** How a workflow run stands, in the words that its card, its row in the panel and the progress dialog share. */

import { translate } from '../../../shared/texts/translate'
import type { WorkflowPhaseView, WorkflowRunView, WorkflowStatus } from '../../../shared/workflows'
import { joinFacts } from '../../content/texts/join-facts'
import { tokensText } from '../labels'

export function isWorkflowActive(run: WorkflowRunView | undefined): boolean {
  return run?.status === 'running' || run?.status === 'paused'
}

const statusLabels: Record<WorkflowStatus, string> = {
  running: '运行中',
  paused: '已暂停',
  done: '完成',
  stopped: '已停止',
  failed: '失败',
}

export function workflowStatusLabel({ status, asks, phases }: WorkflowRunView): string {
  if (status === 'running' && asks.length > 0) return translate('等你确认')
  return joinFacts(translate(statusLabels[status]), status === 'done' && lossesText(phases))
}

/** The agents that gave a run nothing. Empty when all of them did their part. */
export function lossesText(counts: { failed?: number; stopped?: number }[]): string {
  const sumOf = (end: 'failed' | 'stopped') => counts.reduce((sum, count) => sum + (count[end] ?? 0), 0)
  const [failed, stopped] = [sumOf('failed'), sumOf('stopped')]
  return joinFacts(failed > 0 && translate('{0} 个失败', failed), stopped > 0 && translate('{0} 个停下', stopped))
}

function currentPhase({ phases }: WorkflowRunView): WorkflowPhaseView | undefined {
  return phases.findLast(({ running }) => running > 0) ?? phases.findLast(({ total }) => total > 0) ?? phases[0]
}

/** Agents that were started outside of any phase have one without a title. */
export function phaseTitle({ title }: WorkflowPhaseView, only: boolean): string {
  return title || translate(only ? '智能体' : '（未分阶段）')
}

/** Changes when the run has really moved on, not with every figure. */
export function workflowProgressKey(run: WorkflowRunView): string {
  return `${run.status}:${run.agents > 0 ? (currentPhase(run)?.title ?? '') : ''}`
}

export function lastLogLine({ logs }: WorkflowRunView): string {
  return logs.at(-1)?.split('\n', 1)[0]?.trim() ?? ''
}

export function workflowStatsLine(run: WorkflowRunView): string {
  const { agents, running, queued, tokens } = run
  if (agents === 0) return translate('准备中')
  const title = currentPhase(run)?.title
  const titles = run.phases.map(phase => phase.title).filter(Boolean)
  return joinFacts(
    title && titles.length > 1
      ? translate('{0}（第 {1}/{2} 阶段）', title, titles.indexOf(title) + 1, titles.length)
      : title,
    running > 0 && translate('{0} 个智能体在做', running),
    queued > 0 && translate('{0} 个排队', queued),
    translate('共 {0} 个智能体', agents),
    tokensText(tokens),
  )
}
