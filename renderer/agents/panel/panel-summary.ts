/*
 * Boils the panel's items down to one line of text, a subject and two flags, without keeping any
 * state. The text comes from the first source that yields anything: work in progress, then an idle
 * team or open tasks, then timers, then what has just ended. The subject is chosen by rules of its
 * own in `subjectOf`, so a change in the order of the texts doesn't carry over to it.
 */
import { isAtWork } from '../../../shared/agents'
import { describeFireTime, namedTime } from '../../../shared/cron/describe'
import { translate } from '../../../shared/texts/translate'
import { joinFacts } from '../../content/texts/join-facts'
import { workerWaits } from '../../state'
import { isWorkflowActive } from '../workflows/run-texts'
import { isTeammate, type PanelItems } from './panel-items'

/** All that the closed panel says. */
export interface PanelSummary {
  text: string
  about: 'workflows' | 'team' | 'agents' | 'timers'
  /** Something is at work. */
  busy: boolean
  /** Something waits for the user. */
  asking: boolean
}

/**
 * The chain of `||` relies on each text being empty when it has nothing to tell, so a helper that
 * returned a placeholder would hide those after it.
 */
export function panelSummary(items: PanelItems): PanelSummary {
  const { rows, runs } = items
  // A paused run counts as active in the text but doesn't make the panel busy; for runs, only the
  // status `running` does.
  return {
    text: atWorkText(items) || joinFacts(teamText(items), tasksText(items)) || timersText(items) || endedText(items),
    about: subjectOf(items),
    busy: rows.some(({ worker }) => isAtWork(worker)) || runs.some(({ status }) => status === 'running'),
    asking: askCount(items) > 0,
  }
}

function atWorkText(items: PanelItems): string {
  const active = items.rows.map(({ worker }) => worker).filter(isAtWork)
  const runs = items.runs.filter(isWorkflowActive)
  if (active.length + runs.length === 0) return ''
  // Queued and background agents are counted out of this same list, so the figures overlap: two
  // agents, one of them queued in the background, give 2 at work, 1 queued and 1 in the
  // background. Commands and monitors have counts of their own, and teammates are covered by
  // `teamText`.
  const agents = active.filter(worker => !worker.task && !isTeammate(worker))
  // An empty list gives false instead of a zero, and `joinFacts` leaves that part out.
  const counted = (key: string, { length }: { length: number }) => length > 0 && translate(key, length)
  const asks = askCount(items)
  return joinFacts(
    counted(
      '{0} 个工作流在运行',
      runs.filter(({ status }) => status === 'running'),
    ),
    counted(
      '{0} 个工作流已暂停',
      runs.filter(({ status }) => status === 'paused'),
    ),
    teamText(items),
    counted('{0} 个子智能体在工作', agents),
    counted(
      '{0} 个排队',
      agents.filter(({ status }) => status === 'queued'),
    ),
    counted(
      '{0} 个在后台',
      agents.filter(({ background }) => background),
    ),
    counted(
      '{0} 个命令在运行',
      active.filter(({ task }) => task === 'command'),
    ),
    counted(
      '{0} 个监视',
      active.filter(({ task }) => task === 'monitor'),
    ),
    asks > 0 && translate('{0} 个等你确认', asks),
    tasksText(items),
    counted('{0} 个定时', items.crons),
  )
}

function askCount({ rows, runs }: PanelItems): number {
  // One run can hold several questions, and each counts; a worker counts once at most.
  const ofRuns = runs.filter(isWorkflowActive).flatMap(({ asks }) => asks)
  return rows.filter(({ worker }) => workerWaits(worker)).length + ofRuns.length
}

function teamText({ team }: PanelItems): string {
  if (team.length === 0) return ''
  const working = team.filter(isAtWork).length
  return joinFacts(translate('团队 {0} 人', team.length), translate(working > 0 ? '{0} 个在工作' : '都空闲', working))
}

function tasksText({ tasks }: PanelItems): string {
  const done = tasks.filter(({ status }) => status === 'completed')
  return tasks.length > 0 ? translate('任务 {0}/{1}', done.length, tasks.length) : ''
}

function timersText({ crons, loop }: PanelItems): string {
  // A timer with `waits` set counts in the total but offers no next time. If none offers one,
  // `Math.min()` would be Infinity, hence the check on `coming`.
  const any = crons.length > 0
  const coming = crons.flatMap(cron => (cron.waits ? [] : [namedTime(cron)]))
  return joinFacts(
    any && translate('{0} 个定时', crons.length),
    loop && translate('循环中'),
    coming.length > 0 && translate('下次 {0}', describeFireTime(Math.min(...coming))),
  )
}

/**
 * Reached only when nothing is at work and there is no team, task or timer, so the rows left are
 * those that have ended. With several kinds among them, a command or monitor decides the wording
 * before a teammate, and a teammate before an agent.
 */
function endedText({ rows }: PanelItems): string {
  if (rows.some(({ worker }) => worker.task)) return translate('后台任务都结束了')
  if (rows.some(({ worker }) => isTeammate(worker))) return translate('队友都离开了团队')
  return translate(rows.length === 0 ? '工作流结束了' : '子智能体都做完了')
}

function subjectOf({ rows, runs, team, tasks, crons, loop }: PanelItems): PanelSummary['about'] {
  const working = rows.some(({ worker }) => isAtWork(worker))
  const timed = crons.length > 0 || loop !== null
  // True also for runs that have ended, so that the panel still speaks of workflows while they
  // linger in the list.
  const onlyRuns = rows.length === 0 && tasks.length === 0 && !timed
  // A worker at work outranks even an active run here, although the text names runs first.
  if (!working && (runs.some(isWorkflowActive) || onlyRuns)) return 'workflows'
  if (team.length > 0) return 'team'
  return working || !timed ? 'agents' : 'timers'
}
