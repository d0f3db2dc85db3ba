import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { NewUsageRecord } from '../../../../shared/chat/usage'
import { usageCsv } from './usage-csv'
import { UsageStore } from './usage-store'

let dir: string
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'usage-'))
})
afterEach(() => rmSync(dir, { recursive: true, force: true }))

const used = (more: Partial<NewUsageRecord>): NewUsageRecord => ({
  input: 100,
  output: 20,
  provider: 'Service',
  model: 'm',
  kind: 'chat',
  ...more,
})

test('a record counts for its day, hour, feature and task, and is there after a restart', () => {
  const usage = new UsageStore(dir)
  usage.startTask({ id: 'turn', convId: 'c', title: ' What\n is  it ', model: 'm', provider: 'Service', mode: 'save' })
  const t = new Date(2025, 2, 9, 14, 30).getTime()
  usage.record(used({ t, taskId: 'turn', estimated: true, images: 2 }))
  usage.record(used({ t, providerId: 'id', feature: 'search', input: -3.7, output: 10.4 }))
  usage.taskTool('turn', 'web_search')
  usage.flush()

  const book = new UsageStore(dir).get()
  expect(book.since).toBe(t)
  expect(Object.keys(book.days['2025-03-09'] ?? {})).toEqual(['Service|m', 'id|m'])
  expect(book.hours['2025-03-09 14']).toMatchObject({ input: 100, output: 30, requests: 2, est: 120, images: 2 })
  expect(Object.keys(book.features['2025-03-09'] ?? {})).toEqual(['chat', 'search'])
  expect(book.tasks[0]).toMatchObject({ title: 'What is it', steps: 1, input: 100, tools: { web_search: 1 } })
})

test('only the latest hours, records and tasks are kept', () => {
  const usage = new UsageStore(dir)
  const first = new Date(2025, 2, 1, 10).getTime()
  usage.record(used({ t: first }))
  for (let i = 0; i < 400; i++) usage.record(used({ t: first + 73 * 3_600_000, model: `m${i}` }))
  for (let i = 0; i < 301; i++) {
    usage.startTask({ id: `${i}`, convId: 'c', title: '', model: '', provider: '', mode: 'full' })
  }
  const { recent, hours, tasks, days } = usage.get()
  expect([recent.length, recent[0]?.model, tasks.length, tasks[0]?.id]).toEqual([400, 'm0', 300, '1'])
  expect([Object.keys(hours), Object.keys(days)]).toEqual([['2025-03-04 11'], ['2025-03-01', '2025-03-04']])
  usage.flush()
})

test('spreadsheets get a row for each day and model', () => {
  const usage = new UsageStore(dir)
  const t = new Date(2025, 2, 9).getTime()
  usage.record(used({ t, model: 'large, "new"', videoSec: 4.6 }))
  usage.record(used({ t: t - 1, cached: 5, estimated: true }))
  usage.record(used({ t: t - 1, provider: '=HYPERLINK("https://x.y")', model: '@org/m' }))
  usage.flush()
  const [header, ...rows] = usageCsv(usage.get()).split('\r\n')
  expect(header).toMatch(/^\ufeff日期,服务,模型,请求次数,/)
  expect(rows).toEqual([
    '2025-03-08,Service,m,1,100,20,5,0,120,0,0,0,0,0',
    `2025-03-08,"'=HYPERLINK(""https://x.y"")",'@org/m,1,100,20,0,0,0,0,0,0,0,0`,
    '2025-03-09,Service,"large, ""new""",1,100,20,0,0,0,0,0,5,0,0',
  ])
})
