/*
 * Checks the grouping as a whole with a fixed "now", so the result does not depend on the day the
 * test runs.
 */
import { expect, test } from 'vitest'
import type { ConversationIndexEntry } from '../../shared/chat/conversation'
import type { Project } from '../../shared/project'
import { groupConversations } from './group-conversations'

/**
 * Months count from 0, so this is noon on 15 June, local time. 0.2 days earlier is 07:12, still
 * today.
 */
const now = +new Date(2025, 5, 15, 12)
const day = 86_400_000

test('projects hold their conversations; the others stand by date, pinned ones first', () => {
  // `more` is spread last and can override the defaults.
  const entry = (id: string, days: number, more: Partial<ConversationIndexEntry> = {}) =>
    ({ id, title: id, createdAt: 0, updatedAt: now - days * day, ...more }) as ConversationIndexEntry
  const { inProjects, rows } = groupConversations(
    [
      entry('new', 0),
      entry('pinned inside', 0.1, { projectId: 'thesis', pinned: true }),
      entry('also new', 0.2),
      entry('project is gone', 1, { projectId: 'deleted' }),
      entry('pinned', 3, { pinned: true }),
      entry('week', 7),
      entry('inside', 8, { projectId: 'thesis' }),
      entry('may', 40),
      entry('also may', 45),
      entry('last year', 300),
      entry('also last year', 500),
    ],
    [{ id: 'thesis' } as Project],
    now,
  )
  // A pinned chat stays inside its project and does not go under the pinned heading.
  expect(inProjects.get('thesis')?.map(({ id }) => id)).toEqual(['pinned inside', 'inside'])
  // The chat of the unknown project falls back to its date. 40 and 45 days back are 6 and 1 May,
  // so both share a month; 300 and 500 days both land in 2024.
  expect(rows.map(row => (typeof row === 'string' ? `# ${row}` : row.id))).toEqual([
    '# 置顶',
    'pinned',
    '# 今天',
    'new',
    'also new',
    '# 昨天',
    'project is gone',
    '# 过去 7 天',
    'week',
    '# 五月',
    'may',
    'also may',
    '# 2024 年',
    'last year',
    'also last year',
  ])
})
