import { useState } from 'react'
import type { MessageTimer } from '../../shared/chat/conversation'
import { translate } from '../../shared/texts/translate'
import { joinFacts } from '../content/texts/join-facts'
import { formatHourMinute } from '../content/texts/time-labels'
import { IconButton } from '../kit/IconButton'
import { RightIcon } from '../kit/icons'
import { Collapse } from '../kit/motion/Collapse'
import { timerMark } from './ScheduleTag'
import './DueCard.css'

interface DueCardProps {
  timer: MessageTimer
  /** What the model was given. */
  told: string
  at: number
}

/** A prompt that has come back: for the user what it is about, and on a click what the model was told. */
export function DueCard({ timer, told, at }: DueCardProps) {
  const [open, setOpen] = useState(false)
  const [Icon, words] = timerMark(timer)
  const { title } = timer
  return (
    <div className="due-card">
      <span className="due-mark">
        <Icon />
      </span>
      <div className="due-words">
        <small className="num">{joinFacts(words, formatHourMinute(at))}</small>
        <p>{title ?? told}</p>
        <Collapse open={open}>{title && <p className="due-told">{told}</p>}</Collapse>
      </div>
      {title && (
        <IconButton size="sm" tip={translate('模型收到的话')} aria-expanded={open} onClick={() => setOpen(!open)}>
          <RightIcon weight="bold" className="due-caret" />
        </IconButton>
      )}
    </div>
  )
}
