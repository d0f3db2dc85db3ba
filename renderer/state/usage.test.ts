/*
 * Checks that a copy of the usage book, advanced one record at a time with withRecord, ends up
 * deeply equal to the one UsageStore holds.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { UsageStore } from '../../main/shell/data/usage/usage-store'
import type { NewUsageRecord } from '../../shared/chat/usage'
import { withRecord } from './usage'

test('adding the records as they come gives the same book as the main process has', () => {
  const dir = mkdtempSync(join(tmpdir(), 'usage-'))
  const store = new UsageStore(dir)
  const common = { provider: 'A', providerId: 'a', model: 'm|1' }
  store.startTask({ id: 'task', convId: 'c', title: 'x', model: 'm|1', provider: 'A', mode: 'save' })
  store.record({ ...common, input: 5, output: 1, kind: 'chat' })
  // Cloned after the first chat record and before the listener is attached, so the copy starts
  // with that record and counts it once.
  let copy = structuredClone(store.get())
  store.onRecord(record => {
    copy = withRecord(copy, record)
  })
  // Covers cached and estimated tokens, a task link, an undefined providerId and a zero video
  // count, then 400 one-token records for volume.
  const records: NewUsageRecord[] = [
    { ...common, input: 100, output: 20, cached: 40, kind: 'chat', feature: 'search', taskId: 'task' },
    { ...common, input: 100, output: 20, estimated: true, kind: 'title' },
    { ...common, providerId: undefined, input: 0, output: 0, images: 2, videos: 0, kind: 'image' },
    ...Array.from({ length: 400 }, (): NewUsageRecord => ({ ...common, input: 1, output: 1, kind: 'memory' })),
  ]
  for (const record of records) store.record(record)
  store.flush()
  expect(copy).toEqual(store.get())
  rmSync(dir, { recursive: true })
})
