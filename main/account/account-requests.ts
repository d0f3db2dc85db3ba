import { platform as system } from 'node:os'
import type {
  AccountBilling,
  AccountView,
  LedgerPage,
  PaymentOrder,
  PaymentStatus,
  RelayModelInfo,
} from '../../shared/account/account'
import { shape } from '../../shared/basics/shape'
import { accountRequests } from '../../shared/channels/account'
import { getLanguage } from '../../shared/texts/translate'
import { answerRequests, log, type Program } from '../shell'
import type { Account } from './account'
import { billingChanges, billingShape, ledgerFields, relayModelInfo, yesOrNo } from './answers'
import type { AccountService } from './service'

/** A user as the service tells of one. */
interface User<Billing> {
  email?: string
  admin: boolean
  createdAt?: number
  billing?: Billing
  isNew: boolean
}

const { text, number, flag, list, record, or } = shape
const userFlags = { admin: yesOrNo, isNew: yesOrNo }
const answers = {
  code: record<{ resendIn: number }>({ resendIn: or(number, 60) }),
  signIn: record<{ token: string; user: User<AccountBilling> }>({
    token: text,
    user: record(userFlags, { email: text, createdAt: number, billing: billingShape }),
  }),
  me: record<{ user: User<Partial<AccountBilling>> }>({
    user: record(userFlags, { email: text, billing: record({}, billingChanges) }),
  }),
  models: record<{ open?: boolean; data: RelayModelInfo[] }>({ data: or(list(relayModelInfo), []) }, { open: flag }),
  ledger: record<LedgerPage>(ledgerFields, billingChanges),
  redeemed: record<{ amount: number; balance?: number }>({ amount: number }, { balance: number }),
  order: record<PaymentOrder>({ id: number, qr: text, amount: number, expiresAt: number }),
  payment: record<PaymentStatus>({ status: or(text, '') }, { balance: number }),
}

const systems: Partial<Record<NodeJS.Platform, string>> = { win32: 'Windows', darwin: 'macOS' }

export function answerAccount({ platform, version }: Program, account: Account, service: AccountService): void {
  const view = (): AccountView => account.view(service.url !== '')
  /** Keeps what an answer tells of the billing, unless someone else has signed in before it came. */
  async function learnBilling<Answer>(
    asked: Promise<Answer>,
    billingIn: (answer: Answer) => Partial<AccountBilling> | false,
  ): Promise<Answer> {
    const { token } = account
    const answer = await asked
    const billing = account.token === token && billingIn(answer)
    if (billing) account.patchBilling(billing)
    return answer
  }
  answerRequests(platform.channels, accountRequests, {
    accountState: view,
    async accountCheck() {
      await refreshAccount(account, service)
      return view()
    },
    async accountSend(_, email) {
      const body = { email: email.trim(), lang: getLanguage() }
      const { resendIn } = await service.post('/v1/auth/code', body, answers.code, { unsigned: true })
      log('account: a code was sent')
      return { resendIn }
    },
    async accountVerify(_, email, code) {
      const device = `${systems[system()] ?? 'Linux'} · Tavrin ${version}`
      const body = { email: email.trim(), code: code.trim(), device }
      const { token, user } = await service.post('/v1/auth/verify', body, answers.signIn, { unsigned: true })
      const { email: known = body.email, admin, createdAt = Date.now(), billing, isNew } = user
      account.begin({ email: known, admin, createdAt, token, billing })
      log('account: signed in', admin ? '(admin)' : '', isNew ? '(new)' : '')
      return { ...view(), isNew }
    },
    accountLogout() {
      service.post('/v1/auth/logout', {}, record()).catch(() => {}) // nobody waits for it: it has its token with it
      account.forget()
      log('account: signed out')
      return view()
    },
    async accountModels() {
      const asked = service.get('/v1/models', answers.models, { query: { media: 1 } })
      const { open, data } = await learnBilling(asked, told => told.open !== undefined && { open: told.open })
      return { baseURL: `${service.url}/v1`, open: open === true, models: data }
    },
    accountLedger(_, before) {
      const asked = service.get('/v1/billing', answers.ledger, { query: { limit: 30, before } })
      return learnBilling(asked, ({ open, balance, buyUrl = '' }) => ({ open, balance, buyUrl }))
    },
    async accountRedeem(_, code) {
      const asked = service.post('/v1/billing/redeem', { code }, answers.redeemed, { context: 'redeem' })
      const redeemed = await learnBilling(asked, ({ balance }) => ({ balance }))
      log('account: a recharge card was redeemed')
      return redeemed
    },
    async payCreate(_, amount) {
      const order = await service.post('/v1/pay/order', { amount }, answers.order, { context: 'pay' })
      log('account: an order to pay')
      return order
    },
    payStatus(_, id) {
      const asked = service.get('/v1/pay/order', answers.payment, { query: { id }, context: 'pay' })
      return learnBilling(asked, ({ status, balance }) => status === 'paid' && { balance })
    },
  })
}

/** Asks the service how the account stands. Without an answer all stays as it is; a sign-in it rejects is forgotten. */
export async function refreshAccount(account: Account, service: AccountService): Promise<void> {
  if (!account.signedIn || !service.url) return
  const { token } = account
  const answer = await service.get('/v1/me', answers.me).catch(() => null)
  if (!answer || account.token !== token) return // someone else may have signed in meanwhile
  const { email, admin, billing } = answer.user
  if (email) account.rename({ email, admin })
  if (billing) account.patchBilling(billing)
}
