/*
 * Draws a call for pictures or videos as one step line, with the prompt as its content and a
 * progress bar or failure block below. describeGenerateStep turns the call, its generation and the
 * held flag into a phase and texts; the component then maps that phase to icon, state and status.
 * While the call runs without a generation, the last line of its own output supplies the live text
 * and the percentage. Once a generation is there, live text, bar and failure block are all left
 * out.
 */
import { memo } from 'react'
import type { ToolPart } from '../../shared/chat/conversation'
import type { GenPart } from '../../shared/chat/generation'
import { modelLabel } from '../../shared/models/model-labels'
import { translate } from '../../shared/texts/translate'
import { ToolStep } from '../content/steps/ToolStep'
import { TaskIdChip } from '../content/TaskIdChip'
import { Button } from '../kit/Button'
import { ImageIcon, RetryIcon, VideoIcon } from '../kit/icons'
import { ProgressBar } from '../kit/ProgressBar'
import { describeGenerateStep } from './generate-step'
import './GenerateStep.css'

interface GenerateStepProps {
  part: ToolPart
  /** The generation that it has started. */
  gen: GenPart | undefined
  /** The user is being asked whether so many may be made. */
  held: boolean
  msgId: string
  /** Has the whole answer written again. */
  onRetry?(msgId: string): void
}

type Step = ReturnType<typeof describeGenerateStep>

/** A call for pictures or videos. What it makes stands on a card of its own. */
export const GenerateStep = memo(function GenerateStep({ part, gen, held, msgId, onRetry }: GenerateStepProps) {
  const step = describeGenerateStep(part, gen, held)
  const { phase, isPicture, meta, prompt, failure } = step
  // A held call also gets the state 'running', with `held` passed beside it to tell the two apart.
  const isInCall = phase === 'running' || phase === 'held'
  // Output of "start\nmaking 42%" gives "making 42%". The closing `||` turns false and undefined
  // into a string, which the pattern below and Status need.
  const live = (phase === 'running' && !gen && part.output?.trim().split('\n').at(-1)) || ''
  // The percentage has to end the line: "making 42%" gives "42", "42% made" gives nothing. "0" is
  // a non-empty string, so the bar is drawn even then, at its minimum of 0.04.
  const percent = /(\d+)%$/.exec(live)?.[1]
  return (
    <ToolStep
      part={part}
      className={phase === 'background' ? 'background' : undefined}
      icon={isPicture ? <ImageIcon /> : <VideoIcon />}
      verb={step.title}
      detail={step.detail}
      state={isInCall ? 'running' : failure ? 'error' : 'done'}
      held={phase === 'held'}
      status={phase === 'queued' ? undefined : <Status step={step} live={live} />}
      below={
        <>
          {percent && <ProgressBar className="generate-below" done={Math.max(4, Number(percent)) / 100} />}
          {failure && !gen && (
            <div className="generate-below generate-failure">
              <p>{failure}</p>
              {meta?.taskId && <TaskIdChip id={meta.taskId} />}
              {onRetry && (
                <Button size="sm" onClick={() => onRetry(msgId)}>
                  <RetryIcon />
                  {translate('重新生成')}
                </Button>
              )}
            </div>
          )}
        </>
      }
    >
      {prompt && phase !== 'running' && (
        <div className="generate-below generate-prompt">
          <small>{promptTitle(step)}</small>
          <p>{prompt}</p>
        </div>
      )}
    </ToolStep>
  )
})

function Status({ step: { phase, meta }, live }: { step: Step; live: string }) {
  if (phase === 'failed') return <span className="fail">{translate('失败')}</span>
  if (phase === 'stopped') return <span className="tag">{translate('已停止')}</span>
  // Held, denied, background, asking and done calls come here and show the model's name, or
  // nothing without meta. A queued call gets no Status at all.
  if (phase !== 'running') return meta?.model && modelLabel(meta.model)
  return (
    <>
      {live}
      <span className="spin" />
    </>
  )
}

function promptTitle({ phase, isPicture }: Step): string {
  if (phase === 'asking') return translate('准备好的提示词（确认设置后发给视频模型）')
  return isPicture ? translate('发给图片模型的提示词') : translate('发给视频模型的提示词')
}
