import { platform as system } from 'node:os'
import type { AccountBilling, AccountView, RelayModel } from '../../shared/account'
import { accountRequests } from '../../shared/channels/account'
import { getLanguage } from '../../shared/texts/translate'
import { answerRequests, log, type Program } from '../shell'
import type { Account } from './account'
import { accountErrorText } from './account-errors'
import type { AccountService } from './service'

/** A user as the service tells of one. */
interface User {
  email: string
  admin: boolean
  createdAt: number
  billing: AccountBilling
  isNew: boolean
}

const systems: Partial<Record<NodeJS.Platform, string>> = { win32: 'Windows', darwin: 'macOS' }

export function answerAccount({ platform, version }: Program, account: Account, service: AccountService): void {
  const view = (): AccountView => account.view(service.url !== '')
  answerRequests(platform.channels, accountRequests, {
    accountState: view,
    async accountCheck() {
      await refreshAccount(account, service)
      return view()
    },
    async accountSend(_, email) {
      const body = { email: email.trim(), lang: getLanguage() }
      const { resendIn = 60 } = await service.postUnsigned<{ resendIn: number }>('/v1/auth/code', body)
      log('account: a code was sent')
      return { resendIn }
    },
    async accountVerify(_, email, code) {
      const device = `${systems[system()] ?? 'Linux'} · Tavrin ${version}`
      const body = { email: email.trim(), code: code.trim(), device }
      const { token, user } = await service.postUnsigned<{ token: string; user: Partial<User> }>(
        '/v1/auth/verify',
        body,
      )
      if (!token) throw new Error(accountErrorText(200, {}, false))
      const { email: known = body.email, admin = false, createdAt = Date.now(), billing, isNew = false } = user ?? {}
      account.begin({ email: known, admin, createdAt, token, billing })
      log('account: signed in', admin ? '(admin)' : '', isNew ? '(new)' : '')
      return { ...view(), isNew }
    },
    async accountLogout() {
      await service.post('/v1/auth/logout', {}).catch(() => {}) // forgotten here in any case
      account.forget()
      log('account: signed out')
      return view()
    },
    async accountModels() {
      const { open = false, data = [] } = await service.get<{ open: boolean; data: RelayModel[] }>('/v1/models?media=1')
      if (view().billing?.open !== open) account.patchBilling({ open })
      return { baseURL: `${service.url}/v1`, open, models: data }
    },
    async accountRedeem(_, code) {
      const answer = await service.post<{ amount: number; balance: number }>('/v1/billing/redeem', { code })
      const { amount = 0, balance = 0 } = answer
      log('account: a recharge card was redeemed')
      account.patchBilling({ balance })
      return { amount, balance }
    },
  })
}

/** Asks the service how the account stands. Without an answer all stays as it is; a sign-in it rejects is forgotten. */
export async function refreshAccount(account: Account, service: AccountService): Promise<void> {
  if (!account.token || !service.url) return
  const { user } = await service.get<{ user: Partial<User> }>('/v1/me').catch(() => ({ user: undefined }))
  if (!user) return
  const { email, admin = false, billing } = user
  if (email) account.rename({ email, admin })
  if (billing) account.patchBilling(billing)
}
