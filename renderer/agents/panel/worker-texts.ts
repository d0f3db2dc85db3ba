/*
 * Puts one worker into words: its name, its kind and what it is doing or how it ended. Each
 * function first tells commands and monitors, which have a `task`, from agents, since the two
 * carry different fields. The functions hold no state, so a row's text changes only with the
 * worker handed in.
 */
import type { AgentView, ShellTaskView } from '../../../shared/agents'
import { modelLabel } from '../../../shared/models/model-labels'
import { translate } from '../../../shared/texts/translate'
import { toolStepTitle } from '../../content/steps/step-title'
import { joinFacts } from '../../content/texts/join-facts'
import { workerWaits } from '../../state'
import { agentKindLabel } from '../labels'
import type { Worker } from './panel-items'

/**
 * A teammate goes by its name; one with an empty name falls back to the label, as do all other
 * workers.
 */
export function workerName(worker: Worker): string {
  return (!worker.task && worker.teammate && worker.name) || worker.label
}

export function workerKindText(worker: Worker): string {
  if (worker.task === 'command') return translate('命令')
  // What has a task and isn't a command is treated as a monitor. `Boolean` turns a count of 0 into
  // false, so no "0 times" is shown.
  if (worker.task)
    return joinFacts(translate('监视'), Boolean(worker.events) && translate('{0} 次', worker.events ?? 0))
  const { teammate, type, model, planning, background } = worker
  if (!teammate) return joinFacts(agentKindLabel(type), modelLabel(model), background && translate('后台'))
  return joinFacts(
    translate('队友'),
    type !== 'general-purpose' && agentKindLabel(type),
    modelLabel(model),
    planning && translate('计划模式'),
  )
}

/** What it is doing now, or how it ended. */
export function agentStatusText(worker: Worker): string {
  if (worker.task) return shellText(worker)
  const { status, now, planning, teammate } = worker
  const call = now && toolStepTitle(now.name, now.args)
  // Waiting for the user comes before any status, since such an agent may still be marked as
  // running.
  if (workerWaits(worker)) return call ? translate('等你确认：{0}', call) : translate('等你确认')
  if (status === 'stopped') return translate(teammate ? '离开了团队' : '已停止')
  // Both statuses that `restTexts` lacks must be dealt with around this line, or the lookup
  // wouldn't compile.
  if (status !== 'running') return translate(restTexts[status])
  const doing = call ?? translate('正在想下一步')
  return planning ? translate('做计划：{0}', doing) : doing
}

/**
 * Typed over all remaining statuses, so a new one doesn't compile until it has a text.
 */
const restTexts: Record<Exclude<AgentView['status'], 'running' | 'stopped'>, string> = {
  queued: '排队中',
  waiting: '等它派出的子智能体',
  idle: '空闲，发消息可以叫醒它',
  done: '做完了',
  failed: '没有做完',
}

function shellText({ task, status, last, events = 0, code }: ShellTaskView): string {
  if (status === 'running') return last || translate(task === 'monitor' ? '在监视' : '在运行')
  if (status === 'stopped') return translate('已停止')
  // A monitor's end tells its number of events and not its exit code. For a command, 0 reads as
  // finished, 2 as exit code 2, and a missing code as a dash.
  if (task === 'monitor') return translate('监视结束 · {0} 次', events)
  return code === 0 ? translate('运行完了') : translate('退出码 {0}', code ?? '—')
}
