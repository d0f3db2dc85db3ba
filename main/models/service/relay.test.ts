/*
 * Asks the account's relay through a replaced `fetch`, to see what its refusals lead to. `baseURL`
 * lies under the address set in the environment, and that is how the code under test tells the
 * relay from other services. One test counts how often the connected account is told to forget its
 * login, the other records each request that a refused model call leads to.
 */
import { expect, test, vi } from 'vitest'
import type { Account } from '../../account/account'
import { connectAccount } from '../../account/relay'
import type { ModelCall } from '../model-call'
import { callWith, toolsNamed } from '../model-call.fixture'
import { streamOpenAi } from '../openai-interfaces'
import { postRequest } from './post-request'
import { authHeaders } from './service-address'

// Hoisted above the imports, so the address is already set when the modules under test load.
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
  // The unstreamed request has to go first: the spy adds up its calls, so one call after both
  // requests can only come from the streamed one.
  expect(forget).not.toHaveBeenCalled()
  await expect(ask(true)).rejects.toThrow()
  expect(forget).toHaveBeenCalledOnce()
})

test('the relay has only chat completions: a model that thinks beside tools elsewhere does without thinking', async () => {
  const sent: unknown[] = []
  const fetch: ModelCall['fetch'] = async (url, options) => {
    const { reasoning_effort: effort } = JSON.parse(String(options?.body))
    sent.push([url, effort])
    const refusal = {
      error: { message: "To use function tools, use /v1/responses or set reasoning_effort to 'none'." },
    }
    // Without an effort the answer is 400, with 'none' it is 200. The refusal points to
    // /v1/responses, yet both requests have to go to the chat address.
    const answer = effort === 'none' ? { choices: [{ message: { content: 'Yes' } }] } : refusal
    return Response.json(answer, { status: effort === 'none' ? 200 : 400 })
  }
  const call = callWith('', { baseURL: 'https://account.test/v1', model: 'gpt-6' }, { fetch, tools: toolsNamed('add') })
  await streamOpenAi(call)
  const url = 'https://account.test/v1/chat/completions'
  expect([call.result.content, sent]).toEqual([
    'Yes',
    [
      [url, undefined],
      [url, 'none'],
    ],
  ])
})
