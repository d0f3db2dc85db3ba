/*
 * Checks that loosely written limits are tidied and useless ones vanish without an error.
 */
import { expect, test } from 'vitest'
import { normalizeSearchArgs } from './search-filters'

// With at most 10 allowed, 15.4 is rounded to 15 and then capped; "word" has no dot and is no
// site. In the second case nothing usable remains, so no keys do either.
test.each<[Record<string, unknown>, object]>([
  [
    { count: 15.4, recency: 'Week', sites: 'site:https://Docs.Example.org/a, word', region: 'uk ' },
    { count: 10, recency: 'week', sites: ['docs.example.org'], region: 'GB' },
  ],
  [{ count: 0, time_range: 'hour', site: 7, region: 'USA' }, {}],
  [
    { count: '3', time_range: 'day', site: 'a.org b.org a.org' },
    { count: 3, recency: 'day', sites: ['a.org', 'b.org'] },
  ],
  [{ sites: [1, 2, 3, 4, 5, 6, 7].map(n => `s${n}.org`) }, { sites: [1, 2, 3, 4, 5, 6].map(n => `s${n}.org`) }],
])('limits of a search: %o', (args, filters) => {
  expect(normalizeSearchArgs(args, 10)).toEqual(filters)
})
