import { Modal } from '../kit/layers/Modal'
import { useLingerValue } from '../kit/motion/use-linger'
import { openSchedules, useStore } from '../state'
import { ScheduledTasksPanel } from './ScheduledTasksPanel'
import { ScheduleEditor } from './ScheduleEditor'
import './SchedulesModal.css'

/** The list of scheduled tasks, or the editor of one. */
export function SchedulesModal() {
  const view = useStore(state => state.schedulesOpen)
  const edit = useLingerValue(view, 220)?.edit
  const tasks = useStore(state => state.schedTasks)
  const task = tasks?.find(({ id }) => id === edit)
  // A message can name a task that has been deleted since: the list then shows what there is.
  const editing = edit === 'new' || task !== undefined
  return (
    <Modal className="schedules" open={view !== null} onClose={() => openSchedules(null)}>
      {editing ? <ScheduleEditor key={edit} task={task} /> : <ScheduledTasksPanel tasks={tasks} />}
    </Modal>
  )
}
