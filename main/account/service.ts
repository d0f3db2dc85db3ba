import type { Net } from '../../desktop'
import type { Shape } from '../../shared/basics/shape'
import { translate } from '../../shared/texts/translate'
import { log } from '../shell'
import type { Account } from './account'
import { describeAccountError, type ErrorContext } from './account-errors'

interface CallOptions {
  /** What is undefined is left out. */
  query?: Record<string, string | number | undefined>
  /** For what comes before a sign-in. */
  unsigned?: true
  context?: ErrorContext
  /** Default 20 s. Longer where the service has to wait for others. */
  timeoutMs?: number
}

/** The maker's account service. Whatever goes wrong is an error whose message can be shown to the user. */
export class AccountService {
  constructor(
    /** Empty: there is none. */
    readonly url: string,
    private readonly fetch: Net['fetch'],
    private readonly account: Account,
  ) {}

  get<Answer>(path: string, expected: Shape<Answer>, options: CallOptions = {}): Promise<Answer> {
    return this.ask(path, { method: 'GET' }, expected, options)
  }

  post<Answer>(path: string, body: object, expected: Shape<Answer>, options: CallOptions = {}): Promise<Answer> {
    return this.ask(path, { method: 'POST', body: JSON.stringify(body) }, expected, options)
  }

  private async ask<Answer>(
    path: string,
    request: { method: string; body?: string },
    expected: Shape<Answer>,
    { query = {}, unsigned, context, timeoutMs = 20_000 }: CallOptions,
  ): Promise<Answer> {
    if (!this.url) throw new Error(translate('账号服务还没开通'))
    const token = unsigned ? null : this.account.token
    const headers = { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) }
    const address = this.url + path + queryText(query)
    const response = await this.fetch(address, { ...request, headers, timeoutMs }).catch(error => {
      log('account: no answer from the server:', error)
      throw new Error(translate('连不上账号服务：检查一下网络，或者设置里的代理'))
    })
    const body: unknown = await response.json().catch(() => null)
    // The page of a hotel's network comes with status 200 too: only the answer that was expected is a success.
    const answer = response.ok ? expected(body) : undefined
    if (answer !== undefined) return answer
    // A late refusal says nothing about a sign-in that has taken the place of the refused one.
    if (response.status === 401 && !unsigned && token === this.account.token) this.account.forget()
    throw new Error(describeAccountError(response.status, body, context))
  }
}

function queryText(query: NonNullable<CallOptions['query']>): string {
  const given = new URLSearchParams()
  for (const [name, value] of Object.entries(query)) if (value !== undefined) given.set(name, String(value))
  return given.size > 0 ? `?${given}` : ''
}
