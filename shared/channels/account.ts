import type { AccountView, LedgerPage, PaymentOrder, PaymentStatus, RelayModels } from '../account/account'
import type {
  AccountStats,
  AdminBilling,
  CardFilter,
  CardList,
  NewCardsBatch,
  ServiceSettings,
  UserLedger,
  UserList,
} from '../account/admin'
import type {
  CatalogDraft,
  EffortTestAnswer,
  RelayCatalog,
  UpstreamModelsAnswer,
  UpstreamTarget,
  UpstreamTestAnswer,
} from '../account/relay-catalog'
import type { ApiFormat } from '../models/providers'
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
  /** The newest entries, or those before the one with this id. */
  accountLedger: ask<[before?: number], LedgerPage>('account:ledger'),
  accountRedeem: ask<[code: string], { amount: number; balance?: number }>('account:redeem'),
  payCreate: ask<[yuan: number], PaymentOrder>('account:payCreate'),
  payStatus: ask<[orderId: number], PaymentStatus>('account:payStatus'),
}

/** For those who run the service. It refuses everyone else. */
export const adminRequests = {
  accountStats: ask<[], AccountStats>('account:stats'),
  accountUsers: ask<[query: string, offset: number], UserList>('account:users'),
  adminUserLedger: ask<[userId: number, before?: number], UserLedger>('account:userLedger'),
  adminGift: ask<[userId: number, yuan: number, note?: string], { balance: number }>('account:gift'),
  adminBilling: ask<[], AdminBilling>('account:adminBilling'),
  adminSettings: ask<[patch: Partial<ServiceSettings>], ServiceSettings>('account:adminSettings'),
  adminMakeCards: ask<[yuan: number, count: number, label: string], NewCardsBatch>('account:makeCards'),
  adminCards: ask<[filter?: CardFilter], CardList>('account:cards'),
  adminVoidCards: ask<[ids: number[]], { voided: number }>('account:voidCards'),
  /** Answers where the user put the file, or null. */
  saveCards: ask<[name: string, text: string], string | null>('account:saveCards'),
}

type ModelAtUpstream = [upstream: UpstreamTarget, model: string, api?: ApiFormat]

/** What the relay sells, for the same people. */
export const catalogRequests = {
  adminCatalog: ask<[], RelayCatalog>('account:catalog'),
  adminSaveCatalog: ask<[catalog: CatalogDraft], RelayCatalog>('account:saveCatalog'),
  adminResetCatalog: ask<[], RelayCatalog>('account:resetCatalog'),
  /** Has every upstream asked which of its models are still there. */
  adminCheckCatalog: ask<[], RelayCatalog>('account:checkCatalog'),
  upstreamModels: ask<[upstream: UpstreamTarget], UpstreamModelsAnswer>('account:upstreamModels'),
  upstreamTest: ask<ModelAtUpstream, UpstreamTestAnswer>('account:upstreamTest'),
  /** The same question at the lowest and at the highest effort. */
  upstreamEffort: ask<ModelAtUpstream, EffortTestAnswer>('account:upstreamEffort'),
}

export const accountNews = {
  onAccountChanged: tell<AccountView>('account:changed'),
}
