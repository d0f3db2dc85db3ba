/*
 * Lists the texts that wait in the current conversation's steer queue, each with a button that
 * withdraws it by its id. Collapse opens and closes by the live queue, while the rows are drawn
 * from the value that useLingerValue gives.
 */
import { memo } from 'react'
import { translate } from '../../shared/texts/translate'
import { IconButton } from '../kit/IconButton'
import { ChatIcon, UndoIcon } from '../kit/icons'
import { Collapse } from '../kit/motion/Collapse'
import { useLingerValue } from '../kit/motion/use-linger'
import { openQuestions, useStore, withdrawSteer } from '../state'
import './SteerQueue.css'

/** What the user added to the running task and the model has not read yet. */
export const SteerQueue = memo(function SteerQueue() {
  const queue = useStore(({ currentId, steerQueue }) => (currentId === null ? undefined : steerQueue[currentId]))
  // The model has no next step before the question above is answered.
  const isAsked = useStore(({ currentId, cache }) => currentId !== null && openQuestions(cache[currentId]).length > 0)
  // No conversation, no queue and an empty queue must all become null: Collapse compares with
  // null, so undefined or an empty array would hold it open around an empty list.
  const waiting = queue?.length ? queue : null
  const shown = useLingerValue(waiting)
  return (
    <Collapse open={waiting !== null}>
      <div className="steer-queue" role="log">
        <ul>
          {shown?.map(({ id, text }) => (
            <li key={id}>
              <ChatIcon />
              <span className="steer-when">
                {translate(isAsked ? '你回答上面的问题后交给它' : '等模型下一步时交给它')}
              </span>
              <span className="ell title">{text}</span>
              <IconButton tip={translate('撤回（放回输入框）')} size="sm" onClick={() => withdrawSteer(id)}>
                <UndoIcon />
              </IconButton>
            </li>
          ))}
        </ul>
      </div>
    </Collapse>
  )
})
