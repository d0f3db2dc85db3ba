import type { ReactNode } from 'react'
import type { ToolPart } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { StudioProgress } from '../../../shared/tools/tool-cards'
import { stepFailure } from '../../content/steps/step-failure'
import type { StepWords } from '../../content/steps/step-verb'
import { ToolStep } from '../../content/steps/ToolStep'
import { Collapse } from '../../kit/motion/Collapse'
import { useLingerValue } from '../../kit/motion/use-linger'
import { ProgressBar } from '../../kit/ProgressBar'
import './results.css'

interface ResultStepProps {
  part: ToolPart
  className: string
  icon: ReactNode
  words: StepWords
  /** By which the model, and so the user, calls what was made. */
  id?: string
  detail?: ReactNode
  progress?: StudioProgress
  status?: ReactNode
  /** What was made is only shown when the line is opened. */
  folded?: boolean
  /** What was made. */
  children?: ReactNode
}

/** A call that makes something to look at: how far it is, then the thing itself under the line. */
export function ResultStep({ part, id, detail, words, progress, status, folded, children, ...rest }: ResultStepProps) {
  const running = part.status === 'running'
  const shown = running ? progress : undefined
  const lingering = useLingerValue(shown) // the row folds away with what it said
  return (
    <ToolStep
      part={part}
      {...rest}
      verb={translate(running ? words.doing : words.done)}
      detail={
        <>
          {id && <span className="result-id">{id}</span>}
          {detail}
        </>
      }
      status={status ?? ((shown && progressPercent(shown)) || undefined)}
      below={
        <>
          <Collapse open={shown !== undefined}>{lingering && <ToolProgress {...lingering} />}</Collapse>
          {part.status === 'done' && !folded && children}
        </>
      }
    >
      {part.status === 'done' && folded ? children : stepFailure(part)}
    </ToolStep>
  )
}

/** How far a long piece of work is: a bar that fills where its steps are counted, and glides where they are not. */
function ToolProgress({ stage, done, total }: StudioProgress) {
  const counted = total > 1
  return (
    <div className="tool-progress">
      <span className="ell">{stage}</span>
      <ProgressBar done={counted ? Math.max(0, Math.min(1, done / total)) : undefined} />
      {counted && (
        <small className="num">
          {Math.min(done, total)}/{total}
        </small>
      )}
    </div>
  )
}

/** "43%"; nothing where the steps are not counted. */
function progressPercent({ done, total }: Pick<StudioProgress, 'done' | 'total'>): string {
  return total > 1 ? `${Math.round((Math.min(done, total) / total) * 100)}%` : ''
}
