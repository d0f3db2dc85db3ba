import { join } from 'node:path'
import { accountNews } from '../../shared/channels/account'
import { type Program, tellPages } from '../shell'
import { Account } from './account'
import { accountIsAvailable, connectAccount } from './relay'

export { applyReplyBalance, dropStaleSignIn, isAccountRelay, relayAuthHeaders } from './relay'

export function setup({ dataDir, platform }: Program): void {
  const account: Account = new Account(join(dataDir, 'account.json'), platform.secrets, () =>
    tellPages(platform.channels, accountNews.onAccountChanged, account.view(accountIsAvailable())),
  )
  connectAccount(account)
}
