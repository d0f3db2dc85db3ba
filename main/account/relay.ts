import { isRecord } from '../../shared/basics/values'
import { log } from '../shell'
import type { Account } from './account'

/** The maker's account service. Without an address there is none, and all else works. */
export const accountServiceUrl = (process.env.TAVRIN_ACCOUNT_URL ?? '').replace(/\/+$/, '')

let account: Account | null = null

/** From now on the relay knows who asks. */
export function connectAccount(current: Account): void {
  account = current
}

/** The model service that the user pays through the account. */
export function isAccountRelay(baseURL: string): boolean {
  return accountServiceUrl !== '' && `${baseURL.replace(/\/+$/, '')}/`.startsWith(`${accountServiceUrl}/v1/`)
}

/** Signed out there are none, and the relay answers 401. */
export function relayAuthHeaders(): Record<string, string> {
  const token = account?.token
  return token ? { Authorization: `Bearer ${token}`, 'X-Tavrin-Media': '2' } : {}
}

/**
 * To be called when a request goes out, at the latest when its answer begins. What it returns takes over the new balance
 * that comes with the relay's answers, under the name "tavrin", unless someone else has signed in meanwhile.
 */
export function newsOfBalance(baseURL: string): (news: unknown) => void {
  const token = isAccountRelay(baseURL) && account?.token
  return news => {
    if (!token || account?.token !== token || !isRecord(news)) return
    const { balance } = news
    // Every piece of an answer may repeat it.
    if (typeof balance === 'number' && balance !== account.balance) account.patchBilling({ balance })
  }
}

/**
 * To be called when the relay answers 401 to a chat with these headers. One that went out before the user signed in
 * says nothing about the new sign-in.
 */
export function dropStaleSignIn(sent: Record<string, string>): void {
  if (!account?.signedIn || sent.Authorization !== relayAuthHeaders().Authorization) return
  log('account: the server no longer knows this sign-in: signed out')
  account.forget()
}
