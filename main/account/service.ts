import type { Net } from '../../desktop'
import { translate } from '../../shared/texts/translate'
import { log } from '../shell'
import type { Account } from './account'
import { type AccountFailure, accountErrorText } from './account-errors'

const timeoutMs = 20_000

/** The maker's account service. Whatever goes wrong is an error whose message can be shown to the user. */
export class AccountService {
  constructor(
    /** Empty: there is none. */
    readonly url: string,
    private readonly fetch: Net['fetch'],
    private readonly account: Account,
  ) {}

  get<Answer>(path: string): Promise<Partial<Answer>> {
    return this.ask(path, { method: 'GET' }, this.account.token)
  }

  post<Answer>(path: string, body: object): Promise<Partial<Answer>> {
    return this.ask(path, { method: 'POST', body: JSON.stringify(body) }, this.account.token)
  }

  /** For what comes before a sign-in. */
  postUnsigned<Answer>(path: string, body: object): Promise<Partial<Answer>> {
    return this.ask(path, { method: 'POST', body: JSON.stringify(body) }, null)
  }

  private async ask<Answer>(
    path: string,
    request: { method: string; body?: string },
    token: string | null,
  ): Promise<Partial<Answer>> {
    if (!this.url) throw new Error(translate('账号服务还没开通'))
    const headers = { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) }
    const response = await this.fetch(this.url + path, { ...request, headers, timeoutMs }).catch(error => {
      log('account: no answer from the server:', error)
      throw new Error(translate('连不上账号服务：检查一下网络，或者设置里的代理'))
    })
    const answer: unknown = await response.json().catch(() => null)
    const known = typeof answer === 'object' && answer !== null ? answer : {}
    if (response.ok) return known
    if (response.status === 401 && token) this.account.forget()
    throw new Error(accountErrorText(response.status, known as AccountFailure, path.endsWith('/redeem')))
  }
}
