import type { ReactNode } from 'react'
import type { ToolPart } from '../../../shared/chat/conversation'
import { MarkedShot, PictureButton, type PictureMark } from '../../content/media/PictureButton'
import { stepFailure } from '../../content/steps/step-failure'
import { ToolStep } from '../../content/steps/ToolStep'
import './screen.css'

interface ScreenStepProps {
  part: ToolPart
  className: string
  icon: ReactNode
  verb: string
  detail?: string
  /** What the screen showed afterwards. */
  shot?: string
  mark?: PictureMark
  /** What stands under the large picture. */
  foot?: ReactNode
  /** The call waits for the user: the word for it, and what the user can do. */
  held?: { tag: string; bar: ReactNode }
}

/** Something the model did on a screen. The picture of it is small in the line, and large when the line is opened. */
export function ScreenStep({ part, shot, mark, foot, held, ...line }: ScreenStepProps) {
  const error = stepFailure(part)
  const ended = part.status !== 'running' && part.status !== 'waiting'
  return (
    <ToolStep
      part={part}
      {...line}
      held={held !== undefined}
      status={held && <span className="tag wait">{held.tag}</span>}
      result={shot && <MarkedShot src={shot} mark={mark} className="screen-thumb" />}
      below={held && <div className="screen-held">{held.bar}</div>}
    >
      {ended && (error || shot) && (
        <>
          {error}
          {shot && <PictureButton src={shot} mark={mark} className="screen-shot" />}
          {foot && <div className="screen-foot">{foot}</div>}
        </>
      )}
    </ToolStep>
  )
}
