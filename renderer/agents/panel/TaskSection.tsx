/*
 * Draws the team's tasks as a foldable section with a count of the finished ones. Whether it is
 * open is up to the parent, which can also change it by key. TaskSection works out which blockers
 * still hold, and TaskLine only displays the outcome.
 */
import type { TeamTask } from '../../../shared/agents'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { RightIcon, TasksIcon } from '../../kit/icons'
import { Collapse } from '../../kit/motion/Collapse'
import { ownerLabel } from '../labels'
import { TeamTaskMark } from '../StateMark'

interface TaskSectionProps {
  tasks: TeamTask[]
  open: boolean
  onToggle(): void
}

/** The list that a team shares. */
export function TaskSection({ tasks, open, onToggle }: TaskSectionProps) {
  // Serves the count and the blockers alike. With #1 completed, #2 in progress and #3 pending
  // behind #1 and #2, the set is {2, 3}: the head says 1/3, and #3 waits for #2 alone. A blocker
  // that is not in the list holds nothing up.
  const unfinished = new Set(tasks.filter(({ status }) => status !== 'completed').map(({ id }) => id))
  return (
    <div className="team-tasks">
      <button
        type="button"
        className="panel-row-main"
        aria-expanded={open}
        data-tip={translate('团队共用的任务清单（Ctrl+T）')}
        onClick={onToggle}
      >
        <span className="panel-row-mark">
          <TasksIcon />
        </span>
        <b>{translate('任务清单')}</b>
        <small className="num">{translate('{0}/{1} 完成', tasks.length - unfinished.size, tasks.length)}</small>
        <RightIcon className="agent-panel-caret" weight="bold" />
      </button>
      <Collapse open={open}>
        <ul>
          {tasks.map(task => (
            <TaskLine
              key={task.id}
              task={task}
              blockers={task.status === 'pending' ? task.blockedBy.filter(id => unfinished.has(id)) : []}
            />
          ))}
        </ul>
      </Collapse>
    </div>
  )
}

/**
 * Blockers come filled in for pending tasks only, so a task under way is not muted even if one it
 * depends on is unfinished.
 */
function TaskLine({ task, blockers }: { task: TeamTask; blockers: string[] }) {
  const { id, status, subject, activeForm, description, owner } = task
  return (
    <li className={classNames('team-task', (blockers.length > 0 || status === 'completed') && 'muted')}>
      <TeamTaskMark status={status} />
      <small className="num">#{id}</small>
      <span className="ell" data-tip={description.slice(0, 300) || undefined}>
        {(status === 'in_progress' && activeForm) || subject}
      </span>
      {blockers.length > 0 && <small>{translate('等 {0}', blockers.map(other => `#${other}`).join(' '))}</small>}
      {owner && <span className="tag">{ownerLabel(owner)}</span>}
    </li>
  )
}
