/*
 * Checks how mergeModelList joins the stored models with a fresh list: which fields survive, and
 * whether new entries start switched on.
 */
import { expect, test } from 'vitest'
import type { ListedModel } from '../../../shared/channels/chat'
import { newModelEntry } from '../../../shared/models/provider-presets'
import { mergeModelList } from './model-list'

const listed = (count: number): ListedModel[] => Array.from({ length: count }, (_, i) => ({ id: `gpt-4o-${i}` }))

test('what the user set for a model survives every new list, and what the service says is new', () => {
  const own = {
    ...newModelEntry('gpt-4o-0', false),
    vision: false,
    context: 9000,
    durations: '5',
    caps: { context: 1000 },
  }
  const gone = { ...newModelEntry('old'), caps: { context: 2000 } }
  const models = mergeModelList([own, gone], [{ id: 'gpt-4o-0' }, { id: 'sora', caps: { video: true } }])
  // The service lists this model without caps, so the old caps go; the unlisted one keeps its own.
  const { caps: _, ...kept } = own
  expect(models).toEqual([kept, gone, { id: 'sora', enabled: false, vision: false, caps: { video: true } }])
})

// Ten is the last count that switches all on, and one model there before is enough to keep even
// three off.
test.each([
  [10, 0, true],
  [11, 0, false],
  [3, 1, false],
])('of %d listed models with %d there before, the new ones are on: %s', (count, before, on) => {
  const models = mergeModelList([newModelEntry('old')].slice(0, before), listed(count))
  expect(new Set(models.slice(before).map(({ enabled }) => enabled))).toEqual(new Set([on]))
})
