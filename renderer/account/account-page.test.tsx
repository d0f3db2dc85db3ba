/*
 * Drives the account pages through rendered controls, with a fake bridge in place of the main
 * process and fake timers in place of real waiting. A test puts an account into the store or hands
 * over bridge answers, renders, then presses and types. It may swap an entry of `main.answers`
 * midway to change what the next call gets. Checks look at the visible text and at the calls the
 * bridge recorded, because a superfluous request is as much a failure here as a wrong label.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AccountBilling, LedgerEntry } from '../../shared/account/account'
import { fakeBridge } from '../../tests/fake-bridge'
import type { Answers } from '../../tests/page-bridge'
import { getStoreState, setStoreState } from '../state'
import { AccountSettingsPage } from './AccountSettingsPage'
import { AdminSettingsTab } from './admin/AdminSettingsTab'
import { AdminUserDetail } from './admin/AdminUserDetail'
import { ledgerEntryDetail, ledgerEntryTitle } from './wallet/ledger-texts'

beforeEach(() => {
  vi.useFakeTimers()
  setStoreState(() => ({ toasts: [] }))
})
// Unmounting comes first, so that effects clear their intervals while the fake timers that made
// them are still installed.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/**
 * Even with 0 milliseconds this lets pending promises settle and React draw the result, which is
 * why tests call it right after rendering.
 */
const pass = (milliseconds = 0) => act(() => vi.advanceTimersByTimeAsync(milliseconds))
const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>('button', { name })
const press = (name: string | RegExp) => act(async () => fireEvent.click(button(name)))
const type = (name: string, value: string) =>
  act(async () => fireEvent.change(screen.getByRole('textbox', { name }), { target: { value } }))
/**
 * Gives back a function, so the rejected promise comes into being only when the bridge is called
 * and never lies around unhandled.
 */
const refuse = (message: string) => () => Promise.reject(new Error(message))

/**
 * Replaces the whole account, so fields from an earlier call fall back to these defaults: a second
 * call with only `balance` drops an earlier `payMax`.
 */
function signInWith(billing: Partial<AccountBilling>): void {
  const account = { available: true, signedIn: true, billing: { open: true, balance: 0, pay: ['alipay'], ...billing } }
  act(() => setStoreState(() => ({ account })))
}

/**
 * The history is empty unless the test passes its own `accountLedger`, which wins because it is
 * spread last.
 */
async function open(answers: Answers) {
  const main = fakeBridge({ accountLedger: () => ({ entries: [], more: false }), ...answers })
  render(<AccountSettingsPage />)
  await pass()
  return main
}

test('a seventh digit costs no try, and only the same address has to wait for another code', async () => {
  setStoreState(() => ({ account: { available: true, signedIn: false } }))
  const main = await open({ accountSend: () => ({ resendIn: 60 }), accountVerify: refuse('验证码不对') })
  await type('邮箱', 'a@b.test')
  await press('发送验证码')
  // Full-width digits and a space still make 123456, which is sent without a button press. The
  // seventh digit typed next must not send it a second time.
  await type('验证码', '１２３ 456')
  await type('验证码', '1234567')
  expect(main.callsOf('accountVerify')).toEqual([['a@b.test', '123456']])

  await press('换个邮箱')
  await type('邮箱', 'c@d.test')
  await press('发送验证码')
  // Half a second of the 60 is left, and the label rounds it up to 1. The other address got its
  // code at once, though the first one was still waiting.
  await pass(59_500)
  expect(button('1 秒后可以重新发送').disabled).toBe(true)
  await pass(500)
  await press('重新发送验证码')
  expect(main.callsOf('accountSend').flat()).toEqual(['a@b.test', 'c@d.test', 'c@d.test'])
})

test('an order can be refused, outlasts failed questions, expires, and is not asked about after closing', async () => {
  signInWith({ payMax: 500 })
  const main = await open({ payCreate: refuse('下单太频繁了'), payStatus: refuse('连不上') })
  // One amount is below the minimum, one has three decimals, and one is a cent above `payMax`. The
  // limit of 500 itself passes below.
  for (const amount of ['0.5', '1.234', '500.01']) {
    await type('其他金额', amount)
    expect([button('支付宝扫码充值').disabled, screen.getByText('¥1 到 ¥500')]).toEqual([true, expect.anything()])
  }
  await type('其他金额', '500')
  await press('支付宝扫码充值 ¥500.00')
  screen.getByText('下单太频繁了')

  // Amounts of an order are in millionths of a yuan, so 500e6 is ¥500, while `payCreate` is asked
  // in whole yuan.
  main.answers.payCreate = () => ({ id: 1, qr: 'code', amount: 500e6, expiresAt: Date.now() + 10_000 })
  await press('重试')
  // The order runs out after 10 seconds, yet at 39 it still stands at 0:00, as failed status
  // questions don't settle whether it was paid. Four seconds later a new code is offered.
  await pass(39_000)
  screen.getByText('0:00 内有效')
  await pass(4000)
  main.answers.payStatus = () => ({ status: 'closed' })
  await press('重新生成')
  await pass(2000)
  await press('重新生成')
  // The four are the refused order, the retry, the one after expiry and the one after the service
  // reported it closed.
  expect(main.callsOf('payCreate').flat()).toEqual([500, 500, 500, 500])

  await press('关闭')
  await press('¥10')
  main.answers.payCreate = () => ({ id: 2, qr: 'code', amount: 10e6, expiresAt: Date.now() - 3_600_000 })
  main.answers.payStatus = () => ({ status: 'waiting' })
  await press('支付宝扫码充值 ¥10.00')
  expect(main.callsOf('payCreate').at(-1)).toEqual([10])
  await pass(60_000)
  screen.getByText('打开手机支付宝，扫一扫') // this computer's clock is an hour fast

  await press('关闭')
  // Forgets the questions asked while the code was open, so that the check below counts only those
  // after closing.
  main.asked.mockClear()
  await pass(10_000)
  expect(main.callsOf('payStatus')).toEqual([])
})

test('the history follows a balance that has come to rest, and older entries never leave a gap in it', async () => {
  // Each note carries its id, so the shown texts reveal both order and gaps. `more` stays true to
  // keep the button for older entries.
  const page = (...ids: number[]) => ({
    entries: ids.map(id => ({ id, at: 0, kind: '', note: `#${id}`, amount: 1 })),
    more: true,
  })
  const shown = () => screen.getAllByText(/^#/).map(({ textContent }) => textContent)
  signInWith({})
  const main = await open({ accountLedger: (before?: number) => (before ? page(before - 1) : page(5)) })
  await press('再看 30 条')
  expect(shown()).toEqual(['#5', '#4'])

  let answerLate = (_: object) => {}
  // Older entries now hang until `answerLate` is called, while the newest page already begins at
  // 7.
  main.answers.accountLedger = (before?: number) => (before ? new Promise(late => (answerLate = late)) : page(7))
  await press('再看 30 条')
  // The balances change 300 ms apart, and the history is loaded once for both, not once for each.
  for (const balance of [1, 2]) {
    signInWith({ balance })
    await pass(300)
  }
  await pass(100)
  // Entry 3 was asked for below 4. Placed under the fresh 7 it would hide that 6, 5 and 4 are
  // absent, so it has to be dropped.
  await act(async () => answerLate(page(3)))
  expect(shown()).toEqual(['#7'])
  expect(main.callsOf('accountLedger')).toEqual([[], [5], [4], []])
})

// The last row takes a kind that every plain object inherits as a property; it must get the title
// for unknown kinds.
test.each<[Partial<LedgerEntry>, string, string]>([
  [{ kind: 'gift', note: 'signup' }, '注册赠送', ''],
  [{ kind: 'gift', note: '内测' }, '赠送 · 内测', ''],
  [{ kind: 'usage', model: 'maker/one', input: 1000, output: 234 }, 'one', '1,234 tokens'],
  [{ kind: 'usage', note: 'video 5 720p' }, '模型', '视频 5 秒 · 720P'],
  [{ kind: 'usage', model: 'one', note: 'image 2' }, 'one', '2 张图片'],
  [{ kind: 'refund', model: 'one', note: 'video 5 720p' }, '退回 · one', '视频没做成，扣的钱已退回'],
  [{ kind: 'toString' }, '调整', ''],
])('an entry says what it was for: %o', (fields, title, detail) => {
  const entry = { id: 1, at: 0, kind: '', amount: 0, ...fields }
  expect([ledgerEntryTitle(entry), ledgerEntryDetail(entry)]).toEqual([title, detail])
})

test('a gift whose answer is lost shows in the history, so that nobody gives it again', async () => {
  const entries: LedgerEntry[] = []
  fakeBridge({
    // A copy is handed out, so a later push can't slip into a list the page already holds: the
    // gift shows only if the page asks again.
    adminUserLedger: () => ({ entries: [...entries], more: false, balance: 0, toppedUp: 0, spent: 0 }),
    adminGift: (_: number, yuan: number, note: string) => {
      // The gift is booked before the call fails, as when only the answer gets lost. 5 yuan become
      // 5,000,000.
      entries.push({ id: 1, at: 0, kind: 'gift', note, amount: yuan * 1e6 })
      return refuse('连不上账号服务')()
    },
  })
  render(<AdminUserDetail userId={1} onBalance={() => {}} />)
  await pass()
  await type('金额', '5')
  await type('备注（可不填），比如：内测奖励', '内测')
  await press('赠送')
  await act(async () => getStoreState().confirm?.resolve(true))
  screen.getByText('连不上账号服务')
  screen.getByText('赠送 · 内测')
})

test('the service’s settings load again after a failure, are saved one by one, and open the relay only after a yes', async () => {
  const settings = { open: false, signupGift: 8_200_000, mediaDirect: true, buyUrl: '' }
  const main = fakeBridge({ adminBilling: refuse('只有管理员能看'), adminSettings: refuse('金额不对') })
  render(<AdminSettingsTab />)
  await pass()
  screen.getByText('只有管理员能看')
  main.answers.adminBilling = () => ({ settings })
  await press('重试')

  const [saveGift] = screen.getAllByRole<HTMLButtonElement>('button', { name: '保存' })
  await type('新用户注册赠送', '8.20') // times a million, it is not quite 8,200,000
  // 8.20 equals the stored gift, so there is nothing to save. Zero, typed next, counts as a real
  // amount.
  expect(saveGift?.disabled).toBe(true)
  await type('新用户注册赠送', '0')
  await act(async () => saveGift?.click())
  expect(getStoreState().toasts).toMatchObject([{ text: '金额不对', kind: 'error' }])

  main.answers.adminSettings = (patch: object) => ({ ...settings, ...patch })
  const opening = screen.getByRole('switch', { name: '向所有用户开放内置模型' })
  // A no leaves the switch off and sends nothing; the yes then turns it on.
  for (const answer of [false, true]) {
    fireEvent.click(opening)
    await act(async () => getStoreState().confirm?.resolve(answer))
    expect(opening.getAttribute('aria-checked')).toBe(String(answer))
  }
  // The refused gift is counted too, and each call carries just the one setting that changed.
  expect(main.callsOf('adminSettings').flat()).toEqual([{ signupGift: 0 }, { open: true }])
})
