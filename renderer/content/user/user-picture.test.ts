/*
 * Checks that initials never split a visible character, such as an accented letter, a flag or a
 * joined emoji.
 */
import { expect, test } from 'vitest'
import { avatarInitials } from './user-picture'

test.each([
  ['', '我'],
  [' ada  lovelace king', 'AL'],
  ['丁一 Ding', '丁'],
  ['E\u0301lodie', 'E\u0301'],
  ['🇩🇪 max', '🇩🇪M'],
  ['👩🏽‍🚀', '👩🏽‍🚀'],
])('in place of a picture, "%s" has "%s"', (name, letters) => {
  expect(avatarInitials(name)).toBe(letters)
})
