/*
 * Checks how loosely written plans are read into steps, and what the model is told of them
 * afterwards. `steps` shortens a parsed plan to "text: status" and lets an error text through as
 * it is, so one table covers both outcomes.
 */
import { expect, test } from 'vitest'
import { parsePlanArgs, planUpdatedText, unfinishedPlanReminder } from './plan-tool'

const steps = (args: Record<string, unknown>) => {
  const plan = parsePlanArgs(args)
  return typeof plan === 'string' ? plan : plan.steps.map(({ step, status }) => `${step}: ${status}`)
}

// 'active' alone would mean in_progress, but it comes after 'doing', and one step at a time may be
// under way. 'blocked' is no known word and falls back to pending.
test.each([
  [{ steps: ['read', ' write '] }, ['read: pending', 'write: pending']],
  [{ plan: [{ title: 'read', status: ' Done' }] }, ['read: completed']],
  [
    {
      plan: [
        { step: 'a', status: 'doing' },
        { step: 'b', status: 'active' },
        { step: 'c', status: 'blocked' },
      ],
    },
    ['a: in_progress', 'b: pending', 'c: pending'],
  ],
  [{ plan: [{ step: 'x'.repeat(300) }, null, { step: ' ' }] }, [`${'x'.repeat(160)}: pending`]],
  [{ plan: [] }, 'Error: update_plan needs "plan": a list of {step, status}.'],
  [{ plan: [{ step: '' }, {}] }, 'Error: every step needs a "step" text.'],
])('a plan given as %j', (args, expected) => {
  expect(steps(args)).toEqual(expected)
})

test('at most twenty steps are kept', () => {
  expect(steps({ plan: Array.from({ length: 25 }, (_, i) => `step ${i}`) })).toHaveLength(20)
})

test('the model is told where it stands', () => {
  const plan = [
    { step: 'read', status: 'completed' as const },
    { step: 'write', status: 'pending' as const },
  ]
  expect(planUpdatedText(plan)).toBe('Plan updated (1/2 done). Next: write')
  // The slice leaves the completed step alone, so there is no next one to name.
  expect(planUpdatedText(plan.slice(0, 1))).toBe('Plan updated: all 1 steps done.')
  expect(unfinishedPlanReminder(plan)).toMatch(/unfinished steps:\n- write\n\nIf you can/)
})
