import { ask, tell } from './row'

export const accountRequests = {
  accountState: ask('account:state', null),
  accountCheck: ask('account:check'),
  accountSend: ask('account:send'),
  accountVerify: ask('account:verify'),
  accountLogout: ask('account:logout'),
  accountModels: ask('account:models'),
  accountLedger: ask('account:ledger'),
  accountRedeem: ask('account:redeem'),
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
  onAccountChanged: tell('account:changed'),
}
