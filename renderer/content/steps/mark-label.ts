import { translate } from '../../../shared/texts/translate'

/** What the mark before a step of a plan, or a task, says by its look. What has not begun has an empty one. */
export function markLabel(status: string): { role: 'img'; 'aria-label': string } | undefined {
  const label = status === 'completed' ? '完成' : status === 'in_progress' ? '进行中' : undefined
  return label && { role: 'img', 'aria-label': translate(label) }
}
