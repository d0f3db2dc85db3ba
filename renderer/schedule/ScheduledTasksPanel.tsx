/*
 * Lists the scheduled tasks, with a switch, a run button, an edit button and a fold-out record for
 * each. The rows draw what the `tasks` prop says, and actions go out through `changeTask`. The
 * panel itself holds only which row is open and a clock whose time it shares with all rows, so
 * their relative times agree with each other. Creating and editing happen elsewhere, reached
 * through `openSchedules`.
 */
import { useState } from 'react'
import { describeFireTime, describeTask } from '../../shared/cron/describe'
import { plannedTime } from '../../shared/cron/task-schedule'
import type { ScheduledTask } from '../../shared/schedule'
import { translate } from '../../shared/texts/translate'
import { PanelNote } from '../content/panel/PanelNote'
import { baseName } from '../content/steps/paths'
import { useClock } from '../content/texts/clock'
import { joinFacts } from '../content/texts/join-facts'
import { useAction } from '../content/use-action'
import { Button } from '../kit/Button'
import { classNames } from '../kit/class-names'
import { Switch } from '../kit/forms/Switch'
import { IconButton } from '../kit/IconButton'
import { AddIcon, AlarmIcon, DownIcon, EditIcon, PlayIcon, ScheduleIcon } from '../kit/icons'
import { ModalHead } from '../kit/layers/ModalHead'
import { Collapse } from '../kit/motion/Collapse'
import { getStoreState, ipcClient, openSchedules, showFailure, showToast, useStore } from '../state'
import { changeTask } from './change-task'
import { TaskDetails } from './TaskDetails'
import './ScheduledTasksPanel.css'

/**
 * `null` means the tasks have not arrived and shows a spinner; an empty array shows the note with
 * examples.
 */
export function ScheduledTasksPanel({ tasks }: { tasks: ScheduledTask[] | null }) {
  // Renews the time every 30 seconds, so that the wording of the next run does not go stale while
  // the panel is open.
  const now = useClock(true, 30_000)
  // Decides what the intro says about closing the window: the app stays in the tray or quits.
  // Until `info` is there, it counts as having no tray.
  const hasTray = useStore(({ info }) => info?.hasTray === true)
  // A single id, so at most one row is open: opening another closes the first, and toggling the
  // open one sets `null`. An id also still matches after the tasks have been replaced by new
  // objects.
  const [openId, setOpenId] = useState<string | null>(null)
  return (
    <>
      <ModalHead
        icon={<ScheduleIcon />}
        title={translate('定时任务')}
        closeTip={translate('关闭  Esc')}
        onClose={() => openSchedules(null)}
      >
        <Button autoFocus variant="primary" size="sm" onClick={() => openSchedules({ edit: 'new' })}>
          <AddIcon />
          {translate('新建@@task')}
        </Button>
      </ModalHead>
      <div className="modal-body">
        <p className="schedules-intro">
          {translate(
            hasTray
              ? '到时间，Tavrin 会自己开一个新对话去做，开始时通知你。Tavrin 开着才会运行（关掉窗口它会留在托盘里）；关着或电脑睡着时错过的，下次打开补跑一次。也可以在对话里直接说「每天早上 9 点帮我……」。'
              : '到时间，Tavrin 会自己开一个新对话去做，开始时通知你。Tavrin 开着才会运行（关掉窗口就退出，可以最小化）；关着或电脑睡着时错过的，下次打开补跑一次。也可以在对话里直接说「每天早上 9 点帮我……」。',
          )}
        </p>
        {tasks?.length ? (
          <ul className="task-list">
            {tasks.map(task => (
              <TaskRow
                key={task.id}
                task={task}
                now={now}
                open={task.id === openId}
                onToggle={() => setOpenId(task.id === openId ? null : task.id)}
              />
            ))}
          </ul>
        ) : (
          <div className="task-list none">
            {tasks ? (
              <PanelNote icon={AlarmIcon} title={translate('还没有定时任务')}>
                {translate('比如：每天早上 9 点总结昨天的 Git 提交、工作日下午 6 点整理今天的待办、每周一检查依赖更新')}
              </PanelNote>
            ) : (
              <span className="spin" />
            )}
          </div>
        )}
      </div>
    </>
  )
}

interface TaskRowProps {
  task: ScheduledTask
  now: number
  open: boolean
  /**
   * Called by both the name and the chevron, which do the same.
   */
  onToggle(): void
}

function TaskRow({ task, now, open, onToggle }: TaskRowProps) {
  const { id, name, enabled, running } = task
  // `starting` covers the time until `runNow` ends, `running` the run itself. Either one disables
  // the button, so a second click can't start the task twice from here.
  const { busy: starting, run } = useAction(showFailure)
  const runNow = async () => {
    // A change that failed ends here, without a toast of success.
    if (!(await changeTask(ipcClient.scheduleRunNow(id)))) return
    // Read from the store after the wait, because `task` in this closure is still the object from
    // before the start.
    const hasBegun = getStoreState().schedTasks?.some(one => one.id === id && one.running) // else it has told why not
    if (hasBegun) showToast(translate('「{0}」开始运行了', name), 'success')
  }
  // The switch sends only `id` and `enabled`, so the other settings of the task are not part of
  // the change. It shows `task.enabled` and keeps no state of its own.
  return (
    <li className={classNames('task-row', !enabled && 'paused', open && 'open')}>
      <div className="task-line">
        <Switch
          size="sm"
          aria-label={name}
          checked={enabled}
          onChange={on => void changeTask(ipcClient.scheduleSave({ id, enabled: on }))}
        />
        <button type="button" className="task-name" aria-expanded={open} onClick={onToggle}>
          <span>
            <b className="ell title">{name}</b>
            {running && <span className="tag wait">{translate('运行中')}</span>}
          </span>
          <small className="ell num">{scheduleLine(task, now)}</small>
        </button>
        <IconButton tip={translate('现在运行')} disabled={running || starting} onClick={() => run(runNow)}>
          {starting ? <span className="spin" /> : <PlayIcon />}
        </IconButton>
        <IconButton tip={translate('编辑')} onClick={() => openSchedules({ edit: id })}>
          <EditIcon />
        </IconButton>
        <IconButton tip={translate('运行记录')} className="task-chevron" aria-expanded={open} onClick={onToggle}>
          <DownIcon />
        </IconButton>
      </div>
      <Collapse open={open}>
        <TaskDetails task={task} />
      </Collapse>
    </li>
  )
}

/**
 * Puts together when the task runs, its next run or that it is paused, and the last part of its
 * folder's path. For `/work/docs` the line ends in `docs`.
 */
function scheduleLine(task: ScheduledTask, now: number): string {
  const { schedule, enabled, nextAt, folder } = task
  // `nextAt` goes through `plannedTime` with the schedule first, so the line tells the planned
  // time and not the raw value. Without a `nextAt` this part is empty.
  const next = nextAt && translate('下次 {0}', describeFireTime(plannedTime(schedule, nextAt), now))
  // A paused task shows no next run, even if `nextAt` is still set.
  const state = enabled ? next : translate('已暂停')
  return joinFacts(describeTask(task, now), state, folder && baseName(folder))
}
