/*
 * Pins down two rules of lastNamed: an exact name wins over a merely equal plain form, and a
 * dropped quote prevents a match.
 */
import { expect, test } from 'vitest'
import { lastNamed } from './plain-name'

test('a file that was sent is found by the plain name that a model gives it, but its very name counts more', () => {
  const files = ['说明书（英文）.pdf', '说明书(英文).pdf', '“新”价目表.xlsx'].map(name => ({ name }))
  const found = ['说明书（英文）.pdf', '说明书(英文).pdf', '"新"价目表.xlsx', '新价目表.xlsx'].map(name =>
    lastNamed(files, name),
  )
  expect(found).toEqual([files[0], files[1], files[2], undefined])
})
