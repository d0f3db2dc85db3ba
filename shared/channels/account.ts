import type { AccountView, RelayModels } from '../account'
import { ask, tell } from './row'

export const accountRequests = {
  accountState: ask<[], AccountView>('account:state'),
  /** The same, after asking the service. */
  accountCheck: ask<[], AccountView>('account:check'),
  /** Sends a code to an e-mail address. Another one can be had after so many seconds. */
  accountSend: ask<[email: string], { resendIn: number }>('account:send'),
  accountVerify: ask<[email: string, code: string], AccountView & { isNew: boolean }>('account:verify'),
  accountLogout: ask<[], AccountView>('account:logout'),
  accountModels: ask<[], RelayModels>('account:models'),
  accountRedeem: ask<[code: string], { amount: number; balance: number }>('account:redeem'),
}

/** Not answered yet. */
export const accountOfficeRequests = {
  accountLedger: ask('account:ledger'),
  payCreate: ask('account:payCreate'),
  payStatus: ask('account:payStatus'),

  // For those who run the service.
  accountStats: ask('account:stats'),
  accountUsers: ask('account:users'),
  adminBilling: ask('account:adminBilling'),
  adminSettings: ask('account:adminSettings'),
  adminMakeCards: ask('account:makeCards'),
  adminCards: ask<[filter: { label?: string; state?: string; offset?: number }]>('account:cards'),
  adminVoidCards: ask('account:voidCards'),
  saveCards: ask('account:saveCards'),
  adminGift: ask('account:gift'),
  adminUserLedger: ask('account:userLedger'),
  adminCatalog: ask('account:catalog'),
  adminSaveCatalog: ask('account:saveCatalog'),
  adminResetCatalog: ask('account:resetCatalog'),
  adminCheckCatalog: ask('account:checkCatalog'),
  upstreamModels: ask('account:upstreamModels'),
  upstreamTest: ask('account:upstreamTest'),
  upstreamEffort: ask('account:upstreamEffort'),
}

export const accountNews = {
  onAccountChanged: tell<AccountView>('account:changed'),
}
