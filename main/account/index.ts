/*
 * Builds the account part of the program: one Account, the service that speaks for it, and the
 * handlers for the requests about them. The Account and the service are shared by the handlers, so
 * a sign-in changed by one is seen by the others. Pages hear of a change only if their view of the
 * account differs from the last one told.
 */
import { join } from 'node:path'
import { accountNews } from '../../shared/channels/account'
import { type Program, tellPages } from '../shell'
import { Account } from './account'
import { answerAccount, refreshAccount } from './account-requests'
import { answerAdmin } from './admin-requests'
import { answerCatalog } from './catalog-requests'
import { accountServiceUrl, connectAccount } from './relay'
import { AccountService } from './service'

export { dropStaleSignIn, isAccountRelay, newsOfBalance, relayAuthHeaders } from './relay'

/** So long after the start a stored sign-in is checked. */
const checkDelayMs = Number(process.env.TAVRIN_ACCOUNT_CHECK_MS) || 4000

export function setup(program: Program): void {
  const { dataDir, platform } = program
  // The last view told, as JSON. It starts empty, which no JSON text equals, so the first change
  // is told.
  let told = ''
  // The callback reads account itself, so it may run only after the constructor has returned.
  const account: Account = new Account(join(dataDir, 'account.json'), platform.secrets, () => {
    const view = account.view(accountServiceUrl !== '')
    const news = JSON.stringify(view)
    if (news !== told) tellPages(platform.channels, accountNews.onAccountChanged, view)
    told = news
  })
  // Until this has run, relayAuthHeaders answers with no headers, as if signed out.
  connectAccount(account)
  const service = new AccountService(accountServiceUrl, platform.net.fetch, account)
  answerAccount(program, account, service)
  answerAdmin(program, account, service)
  answerCatalog(program, service)
  // Unref keeps this timer from holding the process open when everything else has ended.
  setTimeout(() => void refreshAccount(account, service), checkDelayMs).unref()
}
