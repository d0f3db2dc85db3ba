import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { AccountView } from '../../shared/account'
import { accountRequests } from '../../shared/channels/account'
import { type PracticeAccounts, startAccountService } from '../../tests/services/account'
import type { Program } from '../shell'
import { Account } from './account'
import { answerAccount } from './account-requests'
import { AccountService } from './service'

const dir = mkdtempSync(join(tmpdir(), 'account-'))
let practice: PracticeAccounts

beforeAll(async () => {
  practice = await startAccountService()
})
afterAll(() => {
  practice.stop()
  rmSync(dir, { recursive: true })
})

/** The page's side of a main process that has nothing but the account. */
function connect(url: string) {
  const handlers = new Map<string, (from: unknown, ...args: unknown[]) => unknown>()
  const channels = { handle: (name: string, handler: () => unknown) => handlers.set(name, handler) }
  const secrets = { available: false, prepare: async () => false, seal: () => new Uint8Array(), open: () => '' }
  const account = new Account(join(dir, 'account.json'), secrets, () => {})
  const program = { platform: { channels }, version: '1.0' } as unknown as Program
  answerAccount(
    program,
    account,
    new AccountService(url, (address, options) => fetch(address, options as never), account),
  )
  return async (name: keyof typeof accountRequests, ...args: string[]) =>
    handlers.get(accountRequests[name].channel)?.(null, ...args) as Promise<AccountView>
}

test('a code brings a sign-in, a card a balance, and a sign-in that the service forgot is forgotten here', async () => {
  const ask = connect(practice.url)
  expect(await ask('accountState')).toEqual({ available: true, signedIn: false })
  expect(await ask('accountSend', ' ding@mail.test ')).toEqual({ resendIn: 60 })
  await expect(ask('accountVerify', 'ding@mail.test', '111111')).rejects.toThrow('验证码不对，还能再试 4 次')
  expect(await ask('accountVerify', 'ding@mail.test', '123456')).toMatchObject({ signedIn: true, isNew: true })
  expect(await ask('accountModels')).toMatchObject({ baseURL: `${practice.url}/v1`, open: true })
  await expect(ask('accountRedeem', 'x')).rejects.toThrow('充值码不对')
  expect(await ask('accountRedeem', 'GIFT')).toEqual({ amount: 20e6, balance: 20e6 })
  expect(await ask('accountState')).toMatchObject({ email: 'ding@mail.test', billing: { balance: 20e6 } })

  practice.forgetAll()
  await expect(ask('accountModels')).rejects.toThrow('登录已失效，请重新登录')
  expect(await ask('accountState')).toEqual({ available: true, signedIn: false })
})

test('without a service, or without a way to it, the user is told so', async () => {
  expect(await connect('')('accountState')).toEqual({ available: false, signedIn: false })
  await expect(connect('')('accountSend', 'a@b.test')).rejects.toThrow('账号服务还没开通')
  await expect(connect('http://127.0.0.1:9')('accountSend', 'a@b.test')).rejects.toThrow('连不上账号服务')
})
