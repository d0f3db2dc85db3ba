import { expect, test } from 'vitest'
import type { ElementLocation } from '../in-page/records'
import { needsSubmitConfirmation } from './submit-rules'

const form = { submits: true, posts: false, gets: false, search: false, password: false, fields: 2, button: 'Next' }
const asking = (words: string) => ({ dialog: { words, buttons: ['Yes', 'No'], onlyAsks: true } })
const link = { role: 'link', tag: 'a' }
const field = { role: 'textbox', tag: 'input' }
const tick = { role: 'checkbox', tag: 'input', form: { ...form, submits: false, fields: 1, button: 'Yes' } }

test.each<[string, Partial<ElementLocation>, 'click' | 'enter', 'pay' | 'ask' | null]>([
  ['Top-up now', {}, 'click', 'pay'],
  ['PayPal history', { role: 'link' }, 'click', null],
  ['发布', {}, 'click', 'ask'],
  ['支 付', { type: 'button' }, 'click', 'pay'], // as many sites set it
  ['Zahlungs\u00adpflichtig bestellen', { type: 'button' }, 'click', 'pay'],
  ['Haus kaufen', { role: 'link', tag: 'a' }, 'click', null],
  ['Envoyer', { type: 'button' }, 'click', 'ask'],
  ['Gutschein', { ...field, form: { ...form, button: 'Jetzt kaufen' } }, 'enter', 'pay'],
  ['How the harbour came to accept its largest ship ever', { role: 'link' }, 'click', null],
  ['Comments', { role: 'tab' }, 'click', null],
  ['Show 12 comments', {}, 'click', null],
  ['Repost', {}, 'click', 'ask'],
  ['Go', { form }, 'click', 'ask'],
  ['Go', { form: { ...form, submits: false } }, 'click', null],
  ['Next', { form }, 'click', null],
  ['Rent HD $3.99', {}, 'click', 'pay'],
  ['Rent HD $3.99', { ...link, leadsAway: false }, 'click', 'pay'],
  ['Lamp 48 €', link, 'click', null],
  ['Facebook', link, 'click', null],
  ['12 comments', link, 'click', null],
  ['Delete account', link, 'click', 'ask'],
  ['Yes', { ...link, ...asking('Leave the team?') }, 'click', 'ask'],
  ['Post', { ...link, leadsAway: false }, 'click', 'ask'],
  ['×', { form: { ...form, posts: true, fields: 0 } }, 'click', 'ask'],
  ['City', { ...field, form }, 'click', null],
  ['City', { ...field, form }, 'enter', null], // it presses "Next"
  ['City', { ...field, staysByEnter: true }, 'enter', null],
  ['City', field, 'enter', 'ask'],
  ['City', { ...field, staysByEnter: true, form: { ...form, button: 'Pay' } }, 'enter', 'pay'],
  ['Code', { ...field, form: { ...form, fields: 1, password: true } }, 'enter', 'ask'],
  ['立即开通', { role: 'link', tag: 'a' }, 'click', 'pay'],
  ['Withdraw', {}, 'click', 'pay'],
  ['Close account', {}, 'click', 'ask'],
  ['Cancel my booking', { form: { ...form, gets: true } }, 'click', 'ask'],
  ['取消订单', {}, 'click', 'ask'],
  ['Cancel search', {}, 'click', null],
  ['Empty trash', { role: 'menuitem', tag: 'li' }, 'click', 'ask'],
  ['Amount to withdraw', field, 'click', null],
  ['Where to buy: our readers tell of their favourite shops', { role: 'link' }, 'click', null],
  ['清除筛选', {}, 'click', null],
  ['Yes', asking('Leave the team?'), 'click', 'ask'],
  ['Yes', asking('Leave the team for €9?'), 'click', 'pay'],
  ['Delete', asking('Delete the lamp for €9?'), 'click', 'ask'],
  ['Go on for €9', asking('Leave the team?'), 'click', 'pay'],
  ['Always', { ...tick, ...asking('Leave the team?') }, 'click', null],
  ['Not again', { ...tick, ...asking('Leave the team?') }, 'enter', 'ask'], // it presses "Yes"
  ['No, thanks', asking('Save your card for next time?'), 'click', null],
  ['Don’t save', {}, 'click', 'ask'],
  ['×', { title: 'Delete' }, 'click', 'ask'],
  ['.fa.fa-trash', {}, 'click', 'ask'],
  ['How can I pay?', {}, 'click', null],
  ['付款方式有哪些？', {}, 'click', null],
  ['Apply', { form: { ...form, gets: true } }, 'click', null],
  ['Command', { ...field, byEnter: 'Delete project' }, 'enter', 'ask'],
  ['City', { ...field, byEnter: 'Paris' }, 'enter', null],
])('"%s" %j, by %s: %s', (name, facts, how, asked) => {
  const element = {
    name,
    role: 'button',
    tag: 'button',
    type: '',
    title: '',
    form: null,
    dialog: null,
    leadsAway: true,
    ...facts,
  } as ElementLocation
  const submission = needsSubmitConfirmation(element, how === 'enter', 'auto')
  expect(submission && (submission.kind === 'pay' ? 'pay' : 'ask')).toBe(asked)
})
