/*
 * Draws one answer from its active variant: the parts grouped into blocks, then notices and the
 * card or mark that fits its status, and the foot below. useAnswerView gathers message, variant
 * and flags into one object, which is passed down to whatever draws a part or a tool. That object
 * also carries renderTool, by which a card can draw further calls inside itself. Switching the
 * variant replaces the body and slides the new one in.
 */
import { Fragment, memo, type ReactNode, useCallback, useLayoutEffect, useRef } from 'react'
import { lookUp } from '../../../shared/basics/look-up'
import {
  type AnswerMessage,
  activeVariant,
  type MessageVariant,
  type ToolPart,
} from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { groupToolSteps, heldBack, type MessageBlock, type StepItem } from '../../content/steps/group-tool-steps'
import type { AnswerView } from '../../content/steps/tool-card'
import { isFresh } from '../../content/texts/clock'
import { WebReadStep } from '../../content/web/WebReadStep'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { Guard } from '../../kit/Guard'
import { InfoIcon } from '../../kit/icons'
import { animateUnlessReduced, easeOutQuick } from '../../kit/motion/motion'
import { onFirstUse } from '../../kit/on-first-use'
import { answerText, sendMessage, useStore } from '../../state'
import { CitationCheck } from '../citations/CitationCheck'
import { drawTool } from '../tool-cards'
import { AnswerFoot } from './AnswerFoot'
import { drawPart, isToldByTiles } from './answer-parts'
import { ErrorCard } from './ErrorCard'
import { loadProgressOf } from './load-progress'
import { ResumeBar } from './ResumeBar'
import '../messages.css'

/**
 * The card's module is imported dynamically, apart from this one, as it is needed only while a
 * local model loads.
 */
const LocalModelLoadCard = onFirstUse(() => import('./LocalModelLoadCard'), 'LocalModelLoadCard')

interface AssistantMessageProps {
  msg: AnswerMessage
  /** The conversation's last message. */
  isLast: boolean
  /** Something is being written in the conversation. */
  busy: boolean
  /** Shown inside an opened fold. */
  folded?: boolean
}

/** One answer of the model: everything it said and did, in order. */
export const AssistantMessage = memo(function AssistantMessage({ msg, isLast, busy, folded }: AssistantMessageProps) {
  const variant = activeVariant(msg)
  const body = useRef<HTMLDivElement>(null)
  // This hook and the next stand above the early return, because React needs the same hooks in the
  // same order even when there is no variant.
  useVariantSlide(body, msg.active ?? 0)
  const answer = useAnswerView(msg, variant, isLast, busy)
  if (!variant || !answer) return null

  const loading = loadProgressOf(variant)
  // True for renders within 2.5 seconds of the end. A missing finishedAt counts as 0, which lies
  // far in the past, so such an answer is never taken for a new one.
  const justDone = !answer.streaming && Date.now() - (variant.finishedAt ?? 0) < 2500
  return (
    <article
      className={classNames(
        'msg msg-assistant',
        isLast && 'last',
        isFresh(msg.createdAt) && 'fresh',
        answer.streaming && 'live',
        (answer.streaming || justDone) && 'recent',
        folded && 'folded',
      )}
      data-msg={msg.id}
    >
      <div key={variant.id} ref={body} className="msg-body">
        {groupToolSteps(variant.parts).map(block => (
          <Fragment key={block.kind === 'steps' ? block.key : block.i}>{drawBlock(block, answer)}</Fragment>
        ))}
        {variant.research && variant.status === 'done' && <CitationCheck msgId={msg.id} text={answerText(variant)} />}
        {loading && <LocalModelLoadCard progress={loading} />}
        <Notices variant={variant} waiting={answer.streaming && variant.parts.length === 0} />
        {variant.capped && variant.status === 'done' && <CappedMark steps={variant.capped} canGoOn={isLast && !busy} />}
        {variant.status === 'error' && !isToldByTiles(variant) && <ErrorCard v={variant} msgId={msg.id} />}
        {variant.status === 'stopped' && <StoppedMark variant={variant} msgId={msg.id} isLast={isLast} />}
      </div>
      <AnswerFoot answer={answer} justDone={justDone} />
    </article>
  )
})

function drawBlock(block: MessageBlock, answer: AnswerView): ReactNode {
  if (block.kind === 'part') return drawPart(block.part, block.i, answer)
  // Steps that are held back are counted but not drawn: with 5 items and 2 held, three cards
  // appear and the line below speaks of 2 more.
  const held = heldBack(block.items)
  return (
    <div className="steps">
      {block.items.map(item => !held.includes(item) && drawStep(item, answer))}
      {held.length > 0 && <p className="steps-held">{translate('后面还有 {0} 步，等你回答后继续', held.length)}</p>}
    </div>
  )
}

/**
 * A tool item is one call with its own card, whereas the other kind gathers several page reads
 * into a single step.
 */
function drawStep(item: StepItem, answer: AnswerView): ReactNode {
  if (item.kind === 'tool') return drawTool(item.part, answer)
  return (
    <Guard key={item.key}>
      <WebReadStep parts={item.parts} />
    </Guard>
  )
}

function useAnswerView(
  message: AnswerMessage,
  variant: MessageVariant | undefined,
  isLast: boolean,
  busy: boolean,
): AnswerView | null {
  // Lets renderTool keep its identity and still draw with the newest answer; closing over the
  // answer itself would give a new function for every render.
  const latest = useRef<AnswerView>(null)
  // Always the same function, so that a card which holds other calls is not drawn again for every word.
  const renderTool = useCallback((part: ToolPart) => latest.current && drawTool(part, latest.current), [])
  // The prefix joins message id and variant index, as in "m1:0", so that two variants of the same
  // message do not share ids.
  const answer = variant
    ? {
        message,
        variant,
        streaming: variant.status === 'streaming',
        isLast,
        busy,
        idPrefix: `${message.id}:${message.active ?? 0}`,
        renderTool,
      }
    : null
  // Set during render and before the children are drawn, so a card that calls renderTool in this
  // pass gets this answer and not the previous one.
  latest.current = answer
  return answer
}

/** Another variant comes in from the side on which it stands. */
function useVariantSlide(body: { current: HTMLElement | null }, index: number): void {
  const shown = useRef(index)
  // A layout effect runs after the new body has been put in, for its key is the variant id, but
  // before it is painted. So the ref holds the new element, and it is not seen in its final place
  // first.
  useLayoutEffect(() => {
    // Going from variant 0 to 1 starts 18 px to the right, going back starts 18 px to the left. At
    // the first mount both numbers are equal and nothing moves.
    const from = index > shown.current ? 18 : -18
    if (index === shown.current) return
    shown.current = index
    animateUnlessReduced(body.current, [{ opacity: 0, transform: `translateX(${from}px)` }, {}], {
      duration: 420,
      easing: easeOutQuick,
    })
  }, [body, index])
}

function Notices({ variant, waiting }: { variant: MessageVariant; waiting: boolean }) {
  // The hint belongs to the wait and goes with the first part of the answer; the variant's notices
  // stay.
  const hint = waiting ? variant.progress?.hint : undefined
  return (
    <>
      {hint && <Notice className="wait-hint" text={hint} />}
      {variant.notices?.map((text, i) => (
        <Notice key={i} text={text} />
      ))}
    </>
  )
}

function Notice({ text, className }: { text: string; className?: string }) {
  return (
    <p className={classNames('notice', className)}>
      <InfoIcon />
      {text}
    </p>
  )
}

/** It would look as if the task were done. */
function CappedMark({ steps, canGoOn }: { steps: number; canGoOn: boolean }) {
  const text = translate('做了 {0} 步，先停在这里，任务可能还没做完', steps)
  // Going on sends a new message at the end of the conversation, so the button is left out for an
  // earlier answer or while something is being written.
  if (!canGoOn) return <Notice text={text} />
  // The same translated words serve as the label and as the message that is sent.
  const goOn = translate('接着做')
  return (
    <div className="resume-bar">
      <span>{text}</span>
      <Button variant="primary" size="sm" onClick={() => sendMessage(goOn)}>
        {goOn}
      </Button>
    </div>
  )
}

function StoppedMark({ variant, msgId, isLast }: { variant: MessageVariant; msgId: string; isLast: boolean }) {
  const task = useStore(({ resumable }) => lookUp(resumable, variant.id))
  // Resuming needs all three: an interruption, a task still stored under this variant, and the
  // last place in the conversation. Otherwise the answer only gets a mark.
  if (variant.interrupted && task && isLast) return <ResumeBar msgId={msgId} variantId={variant.id} step={task.step} />
  const last = variant.parts.at(-1)
  if (last?.type === 'tool' && last.name === 'budget_check' && last.status === 'denied') return null // its card tells it
  return <p className="stopped-mark">{translate(variant.interrupted ? 'Tavrin 关闭时中断了' : '已停止生成')}</p>
}
