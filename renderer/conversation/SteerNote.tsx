/*
 * Draws a message that was put in during the work, under a small line that names part.from, or
 * credits the user when that is empty.
 */
import { memo } from 'react'
import type { SteerPart } from '../../shared/conversation'
import { translate } from '../../shared/texts/translate'
import { ChatIcon } from '../kit/icons'

/** Words that reached the model while it worked. */
export const SteerNote = memo(function SteerNote({ part }: { part: SteerPart }) {
  return (
    <div className="steer-note">
      <small>
        <ChatIcon />
        {part.from ? translate('来自 {0} 的消息', part.from) : translate('任务进行中你补充了')}
      </small>
      <p>{part.text}</p>
    </div>
  )
})
