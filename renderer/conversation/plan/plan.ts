import type { MessagePart, MessageVariant } from '../../../shared/chat/conversation'
import { toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { PlanStep } from '../../../shared/tools/tool'
import type { PlanMeta } from '../../../shared/tools/tool-cards'
import { parseToolArgs } from '../../content/steps/tool-args'

export type Plan = PlanStep[]

/** How a call of the plan tool stands among the others of its answer. */
export interface PlanEntry {
  /** The plan before this call. */
  prev: Plan | null
  /** No later call has changed it. */
  latest: boolean
}

/** The plan that a call has set, also while its arguments are all there is; null for every other part. */
export function planSteps(part: MessagePart): Plan | null {
  if (part.type !== 'tool' || part.name !== 'update_plan') return null
  const meta = toolMeta<PlanMeta>(part, 'plan')
  if (meta && !meta.error && meta.steps.length > 0) return meta.steps
  const { plan } = parseToolArgs(part.args)
  const steps = Array.isArray(plan) ? plan.flatMap(readStep) : []
  return steps.length > 0 ? steps : null
}

function readStep(entry: unknown): Plan {
  if (entry === null || typeof entry !== 'object' || !('step' in entry)) return []
  const { step } = entry
  if (typeof step !== 'string' || step.trim() === '') return []
  const status = 'status' in entry ? entry.status : null
  return [{ step, status: status === 'completed' || status === 'in_progress' ? status : 'pending' }]
}

export function completedSteps(plan: Plan): number {
  return plan.filter(({ status }) => status === 'completed').length
}

/** The plan as it stands now. */
export function latestPlan({ parts }: Pick<MessageVariant, 'parts'>): Plan | null {
  for (const part of parts.toReversed()) {
    const plan = planSteps(part)
    if (plan) return plan
  }
  return null
}

/** Asked for by every plan card of an answer each time it is drawn. */
const histories = new WeakMap<MessagePart[], Map<string, PlanEntry>>()

/** Every call that has set a plan, by its id. */
export function planHistory(parts: MessagePart[]): Map<string, PlanEntry> {
  const known = histories.get(parts)
  if (known) return known
  const history = new Map<string, PlanEntry>()
  histories.set(parts, history)
  let prev: Plan | null = null
  let last: PlanEntry | undefined
  for (const part of parts) {
    const plan = planSteps(part)
    if (!plan || part.type !== 'tool') continue
    last = { prev, latest: false }
    history.set(part.id, last)
    prev = plan
  }
  if (last) last.latest = true
  return history
}

/** What an earlier call has changed, in one line. */
export function planChangeSummary(prev: Plan | null, plan: Plan): string {
  if (!prev) return translate('制定了计划 · {0} 步', plan.length)
  const before = new Map(prev.map(({ step, status }) => [step, status]))
  const turned = (status: PlanStep['status']) =>
    plan
      .filter(step => step.status === status && before.get(step.step) !== status)
      .map(({ step }) => translate('「{0}」', step))
      .join(translate('、'))
  const done = turned('completed')
  const started = turned('in_progress')
  const added = prev.length > 0 ? plan.filter(({ step }) => !before.has(step)).length : 0
  return (
    [
      done && translate('完成{0}', done),
      started && translate('开始{0}', started),
      added > 0 && translate('调整了 {0} 步', added),
    ]
      .filter(Boolean)
      .join(translate('，')) || translate('更新了计划')
  )
}
