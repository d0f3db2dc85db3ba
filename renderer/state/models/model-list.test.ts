/*
 * Checks the merge of a service's stored models with a fresh list: which fields are renewed, which
 * entries stay, and whether added models start switched on.
 */
import { expect, test } from 'vitest'
import type { ListedModel } from '../../../shared/channels/chat'
import { newModelEntry } from '../../../shared/models/provider-presets'
import { mergeModelList } from './model-list'

const listed = (count: number): ListedModel[] => Array.from({ length: count }, (_, i) => ({ id: `gpt-4o-${i}` }))

test('what the service says is new, and what it does not name or the user has set stays', () => {
  // `context` and `durations` lie beside `caps` here, not in it, and must come through. Within
  // `caps`, the end date goes once the list names the model without one, while the known context
  // stays.
  const own = { ...newModelEntry('gpt-4o-0', false), context: 9000, durations: '5' }
  const models = [
    { ...own, caps: { context: 1000, ends: '2027-01-14' } },
    { ...newModelEntry('seen'), vision: false, visionSet: true as const },
    { ...newModelEntry('missing'), caps: { context: 2000 } },
  ]
  const told = { vision: true, answer: 4000 }
  const [first, seen, missing, added] = mergeModelList(models, [
    { id: 'gpt-4o-0' },
    { id: 'seen', caps: told },
    { id: 'new', caps: told },
  ])
  expect(first).toEqual({ ...own, caps: { context: 1000 } })
  expect([seen?.vision, seen?.caps]).toEqual([false, told])
  // The very same object, not just an equal one: entries that the list doesn't name are passed
  // through untouched.
  expect(missing).toBe(models[2])
  expect(added).toEqual({ id: 'new', enabled: false, vision: true, caps: told })
})

// Ten is still few enough to switch all on. At eleven only a chosen model would be on, and none is
// given; with one model there before, even three stay off.
test.each([
  [10, 0, true],
  [11, 0, false],
  [3, 1, false],
])('of %d listed models with %d there before, the new ones are on: %s', (count, before, on) => {
  // Stored models come first in the result, so cutting off `before` entries leaves the new ones.
  // The set then shows that they all agree.
  const models = mergeModelList([newModelEntry('old')].slice(0, before), listed(count))
  expect(new Set(models.slice(before).map(({ enabled }) => enabled))).toEqual(new Set([on]))
})
