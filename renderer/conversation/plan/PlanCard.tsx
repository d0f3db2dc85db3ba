/*
 * Draws one plan call of an answer in one of four ways: an error line, nothing at all, a single
 * line for a superseded plan, or the full card. The steps come from the call through planSteps,
 * while `prev` and `latest` are handed in and place the call among the others. The earlier plan
 * serves three ends: it gives the summary line its changes, the bar its starting width, and each
 * row its mark of what has just changed. The last two show only while `live` is set.
 */
import { memo, useLayoutEffect, useRef } from 'react'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { PlanStep } from '../../../shared/tools/tool'
import type { PlanMeta } from '../../../shared/tools/tool-cards'
import { markLabel } from '../../content/steps/mark-label'
import { classNames } from '../../kit/class-names'
import { CheckIcon, PlanIcon } from '../../kit/icons'
import { animateUnlessReduced, springLinearEasing } from '../../kit/motion/motion'
import { completedSteps, type Plan, type PlanEntry, planChangeSummary, planSteps } from './plan'
import './PlanCard.css'

interface PlanCardProps extends PlanEntry {
  part: ToolPart
  /** The answer is being written. */
  live: boolean
  /** The plan is one of deep research. */
  research: boolean
}

/** The plan of a long task. Only its newest state is shown whole; each earlier one is a line about what changed. */
export const PlanCard = memo(function PlanCard({ part, prev, latest, live, research }: PlanCardProps) {
  const meta = toolMeta<PlanMeta>(part, 'plan')
  // This has to come before planSteps, which passes over a meta with an error and reads the
  // arguments instead, so a rejected plan could be drawn as a good one.
  if (meta?.error) return <PlanLine muted text={translate('计划的格式不对，模型会重新整理')} />
  const plan = planSteps(part)
  // Null while neither the meta nor the arguments hold a readable step. Past this line the plan
  // has at least one step, so the division below never has a zero divisor.
  if (!plan) return null
  const done = completedSteps(plan)
  if (!latest) return <PlanLine text={planChangeSummary(prev, plan)} count={`${done}/${plan.length}`} />
  const share = done / plan.length
  // With 1 of 4 steps done before and 2 of 4 now, the bar grows from 25% to 50%. A first plan
  // starts at 0. When not live, `from` is given the same share as `to`, which keeps the bar still.
  const before = prev && prev.length > 0 ? completedSteps(prev) / prev.length : 0
  return (
    <section className={classNames('plan', share === 1 && 'all-done', live && 'live')}>
      <header>
        <PlanIcon />
        <b>{translate(research ? '研究计划' : '任务计划')}</b>
        <small className="num">
          {share === 1 ? translate('全部完成') : translate('{0} / {1} 完成', done, plan.length)}
        </small>
      </header>
      <PlanProgressBar from={live ? before : share} to={share} />
      {meta?.explanation && <p className="plan-note">{meta.explanation}</p>}
      <ol>
        {plan.map((step, i) => (
          <PlanRow key={i} step={step} prev={prev} live={live} />
        ))}
      </ol>
    </section>
  )
})

function PlanLine({ text, count, muted }: { text: string; count?: string; muted?: boolean }) {
  return (
    <p className={classNames('aside-line plan-line', muted && 'muted')}>
      <PlanIcon />
      <span className="ell">{text}</span>
      {count && <span className="num">{count}</span>}
    </p>
  )
}

function PlanRow({ step: { step, status }, prev, live }: { step: PlanStep; prev: Plan | null; live: boolean }) {
  // Steps have no id, so they are matched by their exact text; of duplicates the last one counts,
  // as in planChangeSummary. A reworded step finds no match and is taken as changed.
  const before = prev?.findLast(other => other.step === step)?.status
  const changed = live && before !== status
  return (
    <li
      className={classNames(
        'plan-step',
        status,
        live && status === 'in_progress' && 'live',
        changed && status === 'completed' && 'just-done',
        changed && status === 'in_progress' && 'just-started',
      )}
    >
      <span className="plan-mark" {...markLabel(status)}>
        {status === 'completed' && <CheckIcon weight="bold" />}
      </span>
      <span className="plan-text">{step}</span>
    </li>
  )
}

/** Grows from the share that was done before to the one that is done now. */
function PlanProgressBar({ from, to }: { from: number; to: number }) {
  const bar = useRef<HTMLElement>(null)
  // Keeps the values of the first draw. Later props change only the width in the style and do not
  // start this animation again.
  const first = useRef({ from, to })
  // A layout effect runs before the browser paints, so the bar is not seen at its end width before
  // it starts to grow. The style already holds that end width, so it is right with or without an
  // animation.
  useLayoutEffect(() => {
    const { from, to } = first.current
    if (from === to) return
    const widths = [{ width: `${from * 100}%` }, { width: `${to * 100}%` }]
    animateUnlessReduced(bar.current, widths, { duration: 900, easing: springLinearEasing })
  }, [])
  return (
    <div className="plan-bar">
      <i ref={bar} style={{ width: `${to * 100}%` }} />
    </div>
  )
}
