/*
 * Runs dialogs through `askedBy`, which gives back the words the user must be told, or an empty
 * string where nothing is asked, and sentences through `costOf`.
 */
import { expect, test } from 'vitest'
import { askedBy, costOf } from './risky-questions'

/**
 * With "Cancel" these make 31 buttons, far over the four up to which a dialog with a No asks with
 * all its words.
 */
const days = Array.from({ length: 30 }, (_, i) => String(i + 1))

// "Delete it?" has five buttons, yet is returned, because that line both asks and deletes.
test.each([
  ['Leave the team?', ['Yes', 'No']],
  ['Copy all of it to Bob?', ['Backup', 'Back']],
  ['Leave the team?', ['Go on', 'Later', 'More', '×']],
  ['Your points go to Bob.', ['OK', 'Back']],
  ['要转给小王吗？', ['好的', '取消']],
  ['要停掉所有广告吗？', ['暂停', '暂不']],
  ['All files will be deleted.', ['Next', 'Back', 'Cancel']],
  ['Delete it?', ['Yes', 'Yes to all', 'No', 'No to all', 'Cancel']],
  ['Your card will be charged €9.', ['Fine', '×']],
])('"%s" is asked by %j: the first answers it, the last does not', (words, buttons) => {
  const dialog = { words, buttons, onlyAsks: true }
  expect(askedBy(buttons[0] ?? '', dialog)).toBe(words)
  expect(askedBy(buttons.at(-1) ?? '', dialog)).toBe('')
})

test.each([
  ['Which plan suits you?', ['Next', 'Back', 'Cancel'], true],
  ['Which plan suits you?', ['Previous', 'Next', 'Cancel'], true],
  ['When do you arrive?', [...days, 'Cancel'], true],
  ['Go on shopping or check out?', ['Go on', 'See basket', '×'], true],
  ['It is in your basket.', ['See basket', 'Back to the shop'], true],
  ['Which address?', ['OK', 'Cancel'], false],
])('"%s" asks nothing by %j', (words, buttons, onlyAsks) => {
  expect(askedBy(buttons[0] ?? '', { words, buttons, onlyAsks })).toBe('')
})

// The lamp has a price too, but costs "delete": `costOf` looks for deleting words before a bare
// amount.
test.each([
  ['Withdraw all funds to your bank account?', 'pay'],
  ['Save the card and order 3 pizzas for €27?', 'pay'],
  ['恢复会员每月 30 元，继续吗？', 'pay'],
  ['Take the lamp for 30 € off the list? It will be removed.', 'delete'],
  ['此操作无法撤销。', 'delete'],
  ['Leave the team?', undefined],
])('a yes to "%s" costs: %s', (text, cost) => expect(costOf(text)).toBe(cost))
