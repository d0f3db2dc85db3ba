import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import type { Secrets } from '../../desktop'
import { log } from '../shell'
import { Account } from './account'

const dir = mkdtempSync(join(tmpdir(), 'account-'))
const path = join(dir, 'account.json')
afterAll(() => rmSync(dir, { recursive: true }))

const reversed = (text: string) => [...text].reverse().join('')
const secrets: Secrets = {
  available: true,
  unread: false,
  prepare: async () => true,
  seal: text => Buffer.from(reversed(text)),
  open: bytes => reversed(Buffer.from(bytes).toString()),
}

test('requests to the account’s relay carry its sign-in, and its answers keep the balance', async () => {
  vi.stubEnv('TAVRIN_ACCOUNT_URL', 'https://account.test/')
  const { connectAccount, dropStaleSignIn, isAccountRelay, newsOfBalance, relayAuthHeaders } = await import('./relay')
  const addresses = ['https://account.test/v1/', 'https://account.test', 'https://account.test/v12', '']
  expect(addresses.map(isAccountRelay)).toEqual([true, false, false, false])
  expect(relayAuthHeaders()).toEqual({})

  writeFileSync(path, JSON.stringify({ email: 'a@b.test', token: 'plain', enc: false, billing: { buyUrl: 'x' } }))
  const changed = vi.fn()
  const account = new Account(path, secrets, changed)
  connectAccount(account)
  expect(relayAuthHeaders()).toEqual({ Authorization: 'Bearer plain', 'X-Tavrin-Media': '2' })

  const [hearNews, hearOthers] = ['https://account.test/v1', 'https://other.test/v1'].map(newsOfBalance)
  hearNews?.({ balance: 5 })
  hearOthers?.({ balance: 6 })
  expect(account.view(true)).toMatchObject({ signedIn: true, billing: { balance: 5, buyUrl: 'x', pay: [] } })
  expect(account.view(true)).not.toHaveProperty('token')
  expect(readFileSync(path, 'utf8')).not.toContain('plain')
  expect(new Account(path, secrets, changed).token).toBe('plain')

  dropStaleSignIn({}) // a chat was begun just before the user signed in
  expect(account.view(true).signedIn).toBe(true)
  dropStaleSignIn(relayAuthHeaders())
  expect([relayAuthHeaders(), account.view(true).signedIn, existsSync(path)]).toEqual([{}, false, false])
  expect(changed).toHaveBeenCalledTimes(2)

  account.begin({ email: 'next@b.test', admin: false, createdAt: 0, token: 'tv-of-the-next' })
  hearNews?.({ balance: 7 })
  expect(account.balance).toBeUndefined()
  account.forget()
})

test('a sign-in outlasts a key store that stayed locked for once, and a disk that takes nothing', () => {
  new Account(path, secrets, () => {}).begin({ email: 'a@b.test', admin: false, createdAt: 0, token: 'tv-0123456789' })
  const locked = { ...secrets, available: false }
  const signedOut = new Account(path, locked, () => {})
  signedOut.forget()
  expect([signedOut.signedIn, new Account(path, secrets, () => {}).token]).toEqual([false, 'tv-0123456789'])

  const told = vi.fn()
  const account = new Account(join(path, 'no folder', 'account.json'), secrets, told)
  account.begin({ email: 'a@b.test', admin: false, createdAt: 0, token: 'tv-0123456789' })
  account.patchBilling({ balance: 5 })
  expect([account.balance, told.mock.calls.length]).toEqual([5, 2])
})

test('a sign-in that the relay repeats in an error stays out of the log', () => {
  vi.stubEnv('ZIVEL_DEBUG', '1')
  const printed = vi.spyOn(console, 'log').mockReturnValue()
  new Account(path, secrets, () => {}).begin({ email: 'a@b.test', admin: false, createdAt: 0, token: 'tv-0123456789' })
  log('video failed:', '{"error":"bad header: Bearer tv-0123456789"}')
  const entry = printed.mock.lastCall?.[0]
  printed.mockRestore()
  expect(entry).toContain('Bearer …')
})
