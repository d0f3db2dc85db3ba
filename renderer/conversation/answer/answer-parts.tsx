import { memo, type ReactNode } from 'react'
import { lookUp } from '../../../shared/basics/look-up'
import type { MessagePart, MessageVariant, SteerPart } from '../../../shared/chat/conversation'
import type { GenJob, GenPart } from '../../../shared/chat/generation'
import { translate } from '../../../shared/texts/translate'
import { AgentNotes } from '../../agents'
import { Markdown } from '../../content/markdown/Markdown'
import type { AnswerView } from '../../content/steps/tool-card'
import { MediaGenCard, VideoAskCard } from '../../generation'
import { ChatIcon, RetryIcon } from '../../kit/icons'
import { retryGenJob } from '../../state'
import { drawTool } from '../tool-cards'
import { ThinkingBlock } from './ThinkingBlock'

/** Draws a part of an answer that is no step of a timeline; `i` is its place in the variant. */
export function drawPart(part: MessagePart, i: number, answer: AnswerView): ReactNode {
  const view = lookUp(partViews, part.type) as PartView<MessagePart> | undefined
  return view?.(part, i, answer)
}

type PartView<Part> = (part: Part, i: number, answer: AnswerView) => ReactNode

const partViews: { [Type in MessagePart['type']]?: PartView<Extract<MessagePart, { type: Type }>> } = {
  text: (part, i, answer) => (
    <Markdown text={part.text} streaming={isGrowing(i, answer)} idPrefix={`${answer.idPrefix}:${i}`} />
  ),
  reasoning: (part, i, answer) => (
    <ThinkingBlock
      part={part}
      live={isGrowing(i, answer) && part.endedAt === undefined}
      idPrefix={`${answer.idPrefix}:${i}`}
      max={answer.variant.effort === 'max'}
    />
  ),
  tool: (part, _i, answer) => drawTool(part, answer),
  gen: (part, _i, { message, variant, streaming }) =>
    !isToldByError(part, variant) && (
      <MediaGenCard part={part} msgId={message.id} onRetry={!streaming || part.bg ? retryGenJob : undefined} />
    ),
  ask: (part, _i, { isLast }) => <VideoAskCard key={part.id} part={part} live={isLast} />,
  steer: part => <SteerNote part={part} />,
  note: part => <AgentNotes part={part} />,
  resume: ({ failed }) => (
    <p className="resume-mark">
      <RetryIcon />
      {translate(failed ? '出错之后，接着前面的进度做' : 'Tavrin 重新打开，接着上次的进度做')}
    </p>
  ),
}

function isGrowing(i: number, { streaming, variant }: AnswerView): boolean {
  return streaming && i === variant.parts.length - 1
}

/** The answer was nothing but this generation, and all of it failed: its error card says why, and offers another try. */
function isToldByError({ callId, jobs }: GenPart, { status }: MessageVariant): boolean {
  return !callId && status === 'error' && jobs.every(job => !job.stopped && !hasMore(job))
}

/** Tiles say all that the error card of such an answer could, and know what came later. */
export function isToldByTiles({ parts }: MessageVariant): boolean {
  return parts.some(part => part.type === 'gen' && !part.callId && part.jobs.some(hasMore))
}

/** It can still be fetched, or that has been tried. */
const hasMore = ({ status, unfetched, since }: GenJob) => status !== 'error' || unfetched || since !== undefined

/** Words that reached the model while it worked. */
const SteerNote = memo(function SteerNote({ part }: { part: SteerPart }) {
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
