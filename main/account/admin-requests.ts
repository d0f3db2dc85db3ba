import { writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { facts } from '../../desktop'
import {
  type AccountStats,
  type AdminBilling,
  type AdminUser,
  adminPageSize,
  type BillingTotals,
  type CardBatch,
  type CardList,
  type NewCardsBatch,
  type RechargeCard,
  type ServiceSettings,
  type UserLedger,
  type UserList,
} from '../../shared/account/admin'
import { shape } from '../../shared/basics/shape'
import { numberBetween } from '../../shared/basics/values'
import { adminRequests } from '../../shared/channels/account'
import { translate } from '../../shared/texts/translate'
import { answerRequests, log, type Program, saveWhole } from '../shell'
import type { Account } from './account'
import { figure, ledgerFields, yesOrNo } from './answers'
import type { AccountService } from './service'

const { text, number, flag, list, record, or } = shape
const figures = (...names: string[]) => Object.fromEntries(names.map(name => [name, figure]))
const label = or(text, '')

const settings = record<ServiceSettings>({
  open: yesOrNo,
  signupGift: figure,
  mediaDirect: or(flag, true),
  buyUrl: or(text, ''),
})
const totals = record<BillingTotals>({
  ...figures('redeemed', 'cards', 'paid', 'payments', 'charged', 'calls', 'refunded', 'cost'),
  ...figures('outstanding', 'gifted', 'unusedCards', 'unusedAmount'),
})
const user = record<AdminUser>(
  { id: number, email: text, admin: yesOrNo, disabled: yesOrNo, createdAt: figure, balance: figure },
  { lastLoginAt: number },
)
const card = record<RechargeCard>(
  { id: number, tail: or(text, ''), amount: figure, createdAt: figure },
  { redeemedAt: number, redeemer: text, voidedAt: number },
)

const answers = {
  stats: record<AccountStats>({
    ...figures('total', 'today', 'week', 'active7'),
    days: list(record({ date: text, n: figure })),
  }),
  users: record<UserList>({ total: figure, users: list(user) }),
  ledger: record<UserLedger>({ ...ledgerFields, ...figures('balance', 'toppedUp', 'spent') }),
  gift: record<{ balance: number }>({ balance: figure }),
  billing: record<AdminBilling>({
    totals,
    days: list(record({ date: text, redeemed: figure })),
    byModel: or(list(record<AdminBilling['byModel'][number]>({ model: text, ...figures('n', 'charged', 'cost') })), []),
    settings,
  }),
  settings: record<{ settings: ServiceSettings }>({ settings }),
  newCards: record<NewCardsBatch>({ label, cards: list(record({ code: text, amount: figure })) }),
  cards: record<CardList>({
    cards: list(card),
    labels: or(list(record<CardBatch>({ label, ...figures('n', 'unused') })), []),
  }),
  voided: record<{ voided: number }>({ voided: figure }),
}

const pageAt = (offset: unknown) => ({ limit: adminPageSize, offset: numberBetween(offset, 0, 0, Infinity) })

export function answerAdmin({ platform, mainWindow }: Program, account: Account, service: AccountService): void {
  answerRequests(platform.channels, adminRequests, {
    accountStats: () => service.get('/v1/admin/stats', answers.stats),
    accountUsers: (_, query, offset) =>
      service.get('/v1/admin/users', answers.users, { query: { ...pageAt(offset), q: query.trim() || undefined } }),
    adminUserLedger: (_, userId, before) =>
      service.get('/v1/admin/ledger', answers.ledger, { query: { userId, before } }),
    async adminGift(_, userId, amount, note) {
      const answer = await service.post('/v1/admin/gift', { userId, amount, note }, answers.gift)
      log('account: a gift was given')
      return answer
    },
    adminBilling: () => service.get('/v1/admin/billing', answers.billing),
    async adminSettings(_, patch) {
      const { settings: saved } = await service.post('/v1/admin/settings', patch, answers.settings)
      if (patch.buyUrl !== undefined) account.patchBilling({ buyUrl: saved.buyUrl })
      return saved
    },
    adminMakeCards: (_, amount, count, name) =>
      service.post('/v1/admin/cards', { amount, count, label: name }, answers.newCards),
    adminCards: (_, { offset, ...filter } = {}) =>
      service.get('/v1/admin/cards', answers.cards, { query: { ...pageAt(offset), ...filter } }),
    adminVoidCards: (_, ids) => service.post('/v1/admin/cards/void', { ids }, answers.voided),
    async saveCards(_, name, codes) {
      const path = await platform.dialogs.save(mainWindow(), {
        title: translate('保存文件'),
        path: join(facts.downloads, basename(name)),
        filters: [{ name: 'Text', extensions: ['txt'] }],
      })
      // Shops take their lists with the line ends of Windows. The codes are money: nobody else here may read them.
      const list = codes.replace(/\r?\n/g, '\r\n')
      if (path) await saveWhole(path, unfinished => writeFile(unfinished, list, { mode: 0o600 }))
      return path
    },
  })
}
