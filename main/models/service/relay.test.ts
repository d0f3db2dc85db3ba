import { expect, test, vi } from 'vitest'
import type { Account } from '../../account/account'
import { connectAccount } from '../../account/relay'
import { postRequest } from './post-request'
import { authHeaders } from './service-address'

vi.hoisted(() => vi.stubEnv('TAVRIN_ACCOUNT_URL', 'https://account.test'))

test("of the relay's refusals, only one to a streamed chat signs the user out", async () => {
  const baseURL = 'https://account.test/v1'
  const forget = vi.fn()
  connectAccount({ signedIn: true, token: 'token', forget } as Partial<Account> as Account)
  const refusing = { fetch: async () => new Response('', { status: 401 }) }
  const ask = (stream: boolean) => {
    const address = { baseURL, url: baseURL, headers: authHeaders({ baseURL, apiKey: '' }) }
    return postRequest(address, { model: 'any', stream }, refusing)
  }
  await expect(ask(false)).rejects.toThrow()
  expect(forget).not.toHaveBeenCalled()
  await expect(ask(true)).rejects.toThrow()
  expect(forget).toHaveBeenCalledOnce()
})
