/*
 * Tells that a task was left unfinished and lets the user resume it in the current chat or drop
 * the offer by its variant id. Resuming is disabled while that chat has an entry in streaming.
 */
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { forgetResumable, resumeTask, useStore } from '../../state'

interface ResumeBarProps {
  msgId: string
  variantId: string
  /** Steps done before the program closed. */
  step: number
}

/** Offers to go on with what the program's end cut short. */
export function ResumeBar({ msgId, variantId, step }: ResumeBarProps) {
  const convId = useStore(state => state.currentId)
  const busy = useStore(({ streaming }) => convId !== null && convId in streaming)
  // This return has to stay below both useStore calls, as React needs the same hooks in each
  // render.
  if (convId === null) return null
  return (
    <div className="resume-bar">
      <span>
        {step > 0
          ? translate('Tavrin 关闭时这个任务还没做完（做到第 {0} 步）', step + 1)
          : translate('Tavrin 关闭时这个任务还没做完')}
      </span>
      <Button variant="primary" size="sm" disabled={busy} onClick={() => resumeTask({ convId, msgId, variantId })}>
        {translate('接着做')}
      </Button>
      <Button variant="ghost" size="sm" onClick={() => forgetResumable(variantId)}>
        {translate('不用了')}
      </Button>
    </div>
  )
}
