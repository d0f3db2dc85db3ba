import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { FakePlatform } from '../../desktop/fake'
import { accountRequests, adminRequests, catalogRequests } from '../../shared/channels/account'
import type { Requests } from '../../shared/channels/row'
import { type PracticeAccounts, startAccountService } from '../../tests/services/account'
import type { Program } from '../shell'
import { Account } from './account'
import { answerAccount } from './account-requests'
import { answerAdmin } from './admin-requests'
import { answerCatalog } from './catalog-requests'
import { AccountService } from './service'

const rows = { ...accountRequests, ...adminRequests, ...catalogRequests }
let dir: string
let practice: PracticeAccounts

beforeEach(async () => {
  dir = mkdtempSync(join(tmpdir(), 'account-'))
  practice = await startAccountService()
})
afterEach(() => {
  practice.stop()
  rmSync(dir, { recursive: true })
})

/** The page's side of a main process that has nothing but the account. */
async function connect(url = practice.url) {
  const platform = new FakePlatform()
  const program = { platform, version: '1.0', mainWindow: () => null } as unknown as Program
  const account = new Account(join(dir, 'account.json'), platform.secrets, () => {})
  const service = new AccountService(url, (...request) => platform.net.fetch(...request), account)
  answerAccount(program, account, service)
  answerAdmin(program, account, service)
  answerCatalog(program, service)
  const page = await platform.page()
  const methods = Object.entries(rows).map(([name, row]) => [name, (...args: []) => page.invoke(row.channel, ...args)])
  const ask = Object.fromEntries(methods) as Requests<typeof rows>
  const signIn = (email: string) => ask.accountSend(email).then(() => ask.accountVerify(email, '123456'))
  return { ask, signIn, platform }
}

const answerWith = (status: number, body: object | string) => (reply: ServerResponse) =>
  void reply.writeHead(status).end(typeof body === 'string' ? body : JSON.stringify(body))

test('a code brings a sign-in, a card a balance, and a sign-in that the service forgot is forgotten here', async () => {
  const { ask } = await connect()
  expect(await ask.accountState()).toEqual({ available: true, signedIn: false })
  expect(await ask.accountSend(' ding@mail.test ')).toEqual({ resendIn: 60 })
  await expect(ask.accountVerify('ding@mail.test', '111111')).rejects.toThrow('验证码不对，还能再试 4 次')
  expect(await ask.accountVerify('ding@mail.test', '123456')).toMatchObject({ signedIn: true, isNew: true })
  expect(await ask.accountModels()).toMatchObject({ baseURL: `${practice.url}/v1`, open: true })
  await expect(ask.accountRedeem('x')).rejects.toThrow('充值码不对')
  expect(await ask.accountRedeem('GIFT')).toEqual({ amount: 20e6, balance: 20e6 })
  expect(await ask.accountState()).toMatchObject({ email: 'ding@mail.test', billing: { balance: 20e6 } })
  await expect(ask.accountStats()).rejects.toThrow('只有管理员能看')

  practice.forgetAll()
  await expect(ask.accountLedger()).rejects.toThrow('登录已失效，请重新登录')
  expect(await ask.accountState()).toEqual({ available: true, signedIn: false })
  expect(existsSync(join(dir, 'account.json'))).toBe(false)
})

test('payments and the history keep the billing up to date, also when they are asked at once', async () => {
  const { ask, signIn } = await connect()
  await signIn('ding@mail.test')
  const order = await ask.payCreate(2.5)
  expect(await ask.payStatus(order.id)).toEqual({ status: 'waiting' })
  practice.pay(order.qr)
  await ask.payStatus(order.id)
  expect((await ask.accountState()).billing).toMatchObject({ balance: 2.5e6, buyUrl: 'https://cards.test/' })

  for (let i = 0; i < 30; i++) practice.credit('ding@mail.test', 1)
  practice.books.settings.buyUrl = ''
  const [newest] = await Promise.all([ask.accountLedger(), ask.accountCheck(), ask.accountModels()])
  expect([newest.entries.length, newest.more]).toEqual([30, true])
  expect(await ask.accountLedger(newest.entries.at(-1)?.id)).toMatchObject({ entries: [{ kind: 'pay' }], more: false })
  expect((await ask.accountState()).billing).toEqual({ open: true, balance: 32.5e6, pay: ['alipay'] })
})

test('whatever comes in place of an answer is explained, and changes nothing', async () => {
  const { ask, signIn } = await connect()
  practice.credit('admin@mail.test', 5)
  const { isNew: _, ...view } = await signIn('admin@mail.test')
  const [send, redeem, pay] = [() => ask.accountSend('a@b.test'), () => ask.accountRedeem('x'), () => ask.payCreate(1)]
  const broken = { multiplier: 2, upstreams: [], models: [{ name: 'without an id' }] }
  const cases: [() => Promise<unknown>, number, object | string, string][] = [
    [send, 429, { error: 'too_soon' }, '发得太快了，60 秒后再试'],
    [send, 429, { error: 'too_many' }, '验证码发得太多了'],
    [redeem, 429, { error: 'too_many' }, '试错太多次了，一小时后再试'],
    [pay, 429, { error: 'too_many' }, '下单太频繁了'],
    [pay, 400, { error: 'bad_amount' }, '充值金额要在 ¥1 到 ¥2000 之间'],
    [pay, 400, { error: 'pay_failed' }, '支付宝下单没成功'],
    [ask.adminCatalog, 400, { error: 'bad_catalog', why: 'model_dup', at: 'one' }, '模型「one」已经有了'],
    [ask.adminCatalog, 400, { error: 'bad_catalog', why: 'new' }, '没保存：有一项不对（new）'],
    [send, 401, { error: 'constructor' }, '账号服务出错了（401）'],
    [ask.accountLedger, 502, '<h1>Bad Gateway</h1>', '账号服务出错了（502）'],
    [redeem, 200, '<h1>Welcome to our hotel</h1>', '账号服务出错了（200）'],
    [redeem, 200, {}, '账号服务出错了（200）'],
    [ask.adminCatalog, 200, broken, '账号服务出错了（200）'],
  ]
  for (const [request, status, body, message] of cases) {
    practice.trouble = answerWith(status, body)
    await expect(request()).rejects.toThrow(message)
  }
  practice.trouble = answerWith(200, { amount: 7 })
  expect(await redeem()).toEqual({ amount: 7 }) // the card is used up, though the new balance isn't told
  expect(await ask.accountCheck()).toEqual(view)
})

test('without a service, a way to it or an answer from it, the user is told so and can still sign out', async () => {
  const none = (await connect('')).ask
  expect(await none.accountState()).toEqual({ available: false, signedIn: false })
  await expect(none.accountSend('a@b.test')).rejects.toThrow('账号服务还没开通')
  await expect((await connect('http://127.0.0.1:9')).signIn('a@b.test')).rejects.toThrow('连不上账号服务')

  const { ask, signIn, platform } = await connect()
  await signIn('ding@mail.test')
  practice.trouble = () => {}
  platform.net.fetch = (url, options) => fetch(url, { signal: AbortSignal.timeout((options?.timeoutMs ?? 1e9) / 1000) })
  await expect(ask.accountLedger()).rejects.toThrow('连不上账号服务')
  expect(await ask.accountLogout()).toEqual({ available: true, signedIn: false })
})

test('a token that can no longer be opened ends in a sign-out; a late answer changes nothing of the next sign-in', async () => {
  writeFileSync(join(dir, 'account.json'), JSON.stringify({ email: 'a@b.test', token: 'AAAA', enc: true }))
  const { ask, signIn } = await connect()
  expect((await ask.accountCheck()).signedIn).toBe(false)

  const cases: [() => Promise<unknown>, number, object][] = [
    [ask.accountCheck, 401, { error: 'unauthorized' }],
    [ask.accountLedger, 200, { entries: [], more: false, open: true, balance: 7 }],
  ]
  for (const [request, status, body] of cases) {
    await signIn('first@mail.test')
    const held = new Promise<ServerResponse>(hold => (practice.trouble = hold))
    const late = request()
    const reply = await held
    practice.trouble = null
    await signIn('second@mail.test')
    answerWith(status, body)(reply)
    await late
    expect(await ask.accountState()).toMatchObject({ email: 'second@mail.test', billing: { balance: 0 } })
  }
})

test('an administrator’s lists are asked for as the service wants it, and codes are saved for a shop', async () => {
  const { ask, signIn, platform } = await connect()
  await signIn('admin@mail.test')
  await ask.accountUsers('  ', -5)
  await ask.accountUsers(' a&b ', Number.NaN)
  await ask.adminCards()
  await ask.adminCards({ label: '', offset: 50 })
  expect(practice.requests.slice(-4)).toEqual([
    'GET /v1/admin/users?limit=50&offset=0',
    'GET /v1/admin/users?limit=50&offset=0&q=a%26b',
    'GET /v1/admin/cards?limit=50&offset=0',
    'GET /v1/admin/cards?limit=50&offset=50&label=',
  ])
  await ask.adminSettings({ buyUrl: '' })
  expect((await ask.accountState()).billing).not.toHaveProperty('buyUrl')

  const path = join(dir, 'codes.txt')
  platform.dialogs.answers.push(path)
  expect([await ask.saveCards('a.txt', 'one\ntwo\n'), await ask.saveCards('a.txt', '')]).toEqual([path, null])
  expect(readFileSync(path, 'utf8')).toBe('one\r\ntwo\r\n')
})
