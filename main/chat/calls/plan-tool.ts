/*
 * Lets the model keep a checklist, whose latest state lives in `turn.plan`. The arguments of a
 * call are read into clean steps or into an error text, and a good plan replaces the earlier one
 * whole, with no merging. The answer then counts what is done and names the next step. The same
 * test for unfinished steps serves that answer and the reminder.
 */
import { translate } from '../../../shared/texts/translate'
import type { PlanStep } from '../../../shared/tools/tool'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import type { ToolFamily } from '../tool-family'

/** The checklist that the model keeps during a long task. The user follows the work on its card. */
export const planTools: ToolFamily = {
  owns: name => name === 'update_plan',
  offer: turn => {
    // A turn with roots gets the tool unless it runs on Ollama. Without roots, a research request
    // is what brings it, on Ollama too.
    const wanted = turn.roots.length > 0 ? !turn.isOllama : turn.request.research
    if (!wanted) return null
    return {
      tools: [updatePlanToolDef],
      async run({ args }) {
        const plan = parsePlanArgs(args)
        if (typeof plan === 'string') {
          // A call that can't be read leaves `turn.plan` alone and sends those steps along with
          // the error, so the last good plan is not lost from the card.
          return { ok: false, text: plan, meta: { kind: 'plan', steps: turn.plan, error: translate('计划的格式不对') } }
        }
        turn.plan = plan.steps
        return { ok: true, text: planUpdatedText(plan.steps), meta: { kind: 'plan', ...plan } }
      },
    }
  },
}

/** The steps of a call, or what is wrong with it. Models write them in many ways. */
export function parsePlanArgs(args: Record<string, unknown>): { steps: PlanStep[]; explanation?: string } | string {
  // The first that is a list wins, even an empty one: { plan: [], steps: ['a'] } is an error.
  const list = [args.plan, args.steps].find(Array.isArray)
  if (!list?.length) return 'Error: update_plan needs "plan": a list of {step, status}.'
  // The cut comes before the reading, so blank entries use up places: if 3 of the first 20 are
  // blank, 17 steps remain, however many follow.
  const steps = list.slice(0, 20).flatMap(readStep)
  if (steps.length === 0) return 'Error: every step needs a "step" text.'
  // Keeps at most one step in progress, the first. Without one the index is -1 and the loop goes
  // over the whole list, changing nothing. The steps are fresh objects from `readStep`, so the
  // arguments of the call stay as they were.
  const current = steps.findIndex(step => step.status === 'in_progress')
  for (const step of steps.slice(current + 1)) if (step.status === 'in_progress') step.status = 'pending'
  const explanation = typeof args.explanation === 'string' ? args.explanation.trim().slice(0, 240) : ''
  return { steps, ...(explanation && { explanation }) }
}

export function planUpdatedText(steps: PlanStep[]): string {
  // The next step is the first unfinished one in the list, even if a later one is already in
  // progress.
  const [next] = unfinishedSteps(steps)
  if (!next) return `Plan updated: all ${steps.length} steps done.`
  const done = steps.length - unfinishedSteps(steps).length
  return `Plan updated (${done}/${steps.length} done). Next: ${next.step}`
}

export function unfinishedSteps(steps: PlanStep[]): PlanStep[] {
  return steps.filter(step => step.status !== 'completed')
}

/** For a model that ends its answer in the middle of its plan. */
export function unfinishedPlanReminder(steps: PlanStep[]): string {
  return [
    '[Tavrin: Your plan still has unfinished steps:',
    ...unfinishedSteps(steps).map(({ step }) => `- ${step}`),
    '',
    'If you can do them, continue now (and keep the plan updated). If they are no longer needed, mark them completed with update_plan. If you are blocked or need the user to answer something, just say so briefly and stop.]',
  ].join('\n')
}

const statusWords: Record<PlanStep['status'], string[]> = {
  pending: ['pending', 'todo', 'not_started'],
  in_progress: ['in_progress', 'inprogress', 'in progress', 'active', 'doing'],
  completed: ['completed', 'complete', 'done', 'finished'],
}

/**
 * Turns the table round, from word to status. `readStep` looks words up in lower case, so new ones
 * must be written that way.
 */
const planStatusSynonyms = new Map(
  Object.entries(statusWords).flatMap(([status, words]) => words.map(word => [word, status as PlanStep['status']])),
)

/**
 * Gives a list of one or none, so that `flatMap` drops entries without text. Anything that is no
 * object is taken as the step itself: 'read' becomes a pending step, while null ends as empty text
 * and is dropped.
 */
function readStep(entry: unknown): PlanStep[] {
  const { step, title, status } = (typeof entry === 'object' && entry ? entry : { step: entry }) as Record<
    string,
    unknown
  >
  const text = String(step ?? title ?? '')
    .trim()
    .slice(0, 160)
  const word = String(status ?? 'pending')
    .toLowerCase()
    .trim()
  return text ? [{ step: text, status: planStatusSynonyms.get(word) ?? 'pending' }] : []
}

const updatePlanToolDef = functionTool(
  'update_plan',
  "Keep a short checklist for a task with several steps (3 or more), or when the user gives you a list of things to do — the user watches it to follow your work. Call it when you start, with every step, then again as each step starts and as soon as it is finished (don't save them up) — always sending the whole list. Keep exactly one step in_progress while working; mark a step completed only when it is really done (not while its tests fail or it is half-finished). Add steps you discover on the way. Skip it for simple requests that take one or two actions.",
  {
    explanation: toolArgument.text('Optional: one short sentence on why the plan changed.'),
    plan: {
      type: 'array',
      description: 'All steps, in order.',
      items: {
        type: 'object',
        properties: {
          step: toolArgument.text('What this step does, a few words, in the user’s language.'),
          status: { type: 'string', enum: ['pending', 'in_progress', 'completed'] },
        },
        required: ['step', 'status'],
      },
    },
  },
  ['plan'],
)
