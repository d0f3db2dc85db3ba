/*
 * Shows how many accounts there are and what the service earns, as figures, two bar charts and a
 * table by model. Both requests start together and the screen is drawn from the pair, so if one
 * fails there are no figures from the other either. Amounts arrive in millionths of a yuan and
 * stay so through the sums and differences made here; they become text only when they are shown.
 */
import { formatMoney } from '../../../shared/account/account'
import type { AdminBilling, BillingTotals } from '../../../shared/account/admin'
import { formatInteger } from '../../../shared/basics/format'
import { translate } from '../../../shared/texts/translate'
import { StatCell, StatCells } from '../../content/StatCell'
import { useLoaded } from '../../content/use-loaded'
import { ipcClient } from '../../state'
import { NotLoaded } from '../parts/Notes'
import { Table } from '../parts/Table'
import { DayBars } from './DayBars'

/**
 * Keeps the exact option in one place for the table and the stat cells. The notes and the chart of
 * recharges call formatMoney without it.
 */
const exactly = (amount: number) => formatMoney(amount, { exact: true })

/** How many people there are, and where their money goes. */
export function AdminOverviewTab() {
  // The order matters: the result is taken apart by position below, account statistics first and
  // billing second.
  const figures = useLoaded(() => Promise.all([ipcClient.accountStats(), ipcClient.adminBilling()]))
  if (!figures.value) return <NotLoaded {...figures} />
  const [stats, { totals, days, byModel }] = figures.value
  return (
    <>
      <StatCells>
        <StatCell big label={translate('注册用户')} value={stats.total} />
        <StatCell label={translate('今天新增')} value={stats.today} />
        <StatCell label={translate('近 7 天新增')} value={stats.week} />
        <StatCell label={translate('近 7 天登录过')} value={stats.active7} />
      </StatCells>
      <DayBars
        title={translate('近 14 天每天新注册')}
        days={stats.days.map(({ date, n }) => ({ date, value: n }))}
        format={count => translate('{0} 人', formatInteger(count))}
      />
      <Money {...totals} />
      <DayBars
        title={translate('近 14 天每天充值')}
        days={days.map(({ date, redeemed }) => ({ date, value: redeemed }))}
        format={formatMoney}
      />
      {byModel.length > 0 && <ModelRevenue rows={byModel} />}
    </>
  )
}

function Money(totals: BillingTotals) {
  const { redeemed, paid, charged, refunded, cost, outstanding, gifted, unusedCards, unusedAmount } = totals
  // The formatted texts take the names cards and calls, so these two counts are read from totals
  // and not destructured with the others.
  const cards = formatInteger(totals.cards)
  const calls = formatInteger(totals.calls)
  // Gives a StatCell one amount in three forms: the number, its exact text and a formatter. It is
  // spread into the cell, so these names must be those of the cell's props. The gross margin is
  // charged minus cost: 3,000,000 less 1,200,000 gives 1,800,000, or ¥1.8, and it turns negative
  // when the cost is higher. The refunded amount is only mentioned beneath the charge and does not
  // enter that difference.
  const money = (value: number) => ({
    value,
    exact: exactly(value),
    // The formatter may be handed a fraction, so it rounds to whole millionths first: 1234567.8 is
    // formatted as 1234568.
    format: (shown: number) => formatMoney(Math.round(shown)),
  })
  return (
    <>
      <StatCells>
        <StatCell
          big
          label={translate('充值收入')}
          {...money(redeemed + paid)}
          sub={
            totals.payments > 0
              ? translate('{0} 张充值卡，{1} 笔支付宝', cards, formatInteger(totals.payments))
              : translate('{0} 张充值卡', cards)
          }
        />
        <StatCell
          label={translate('模型消耗')}
          {...money(charged)}
          sub={
            refunded > 0
              ? translate('{0} 次调用，已退回 {1}', calls, formatMoney(refunded))
              : translate('{0} 次调用', calls)
          }
        />
        <StatCell label={translate('上游成本')} {...money(cost)} />
        <StatCell label={translate('毛利')} {...money(charged - cost)} />
      </StatCells>
      <p className="admin-note admin-facts">
        <span>{translate('用户余额里还有 {0}', formatMoney(outstanding))}</span>
        <span>{translate('赠送出去 {0}', formatMoney(gifted))}</span>
        <span>
          {translate('没卖出（未兑换）的充值卡 {0} 张，共 {1}', formatInteger(unusedCards), formatMoney(unusedAmount))}
        </span>
      </p>
    </>
  )
}

/**
 * Rendered only when there are rows, so the table has no empty state of its own. The model name is
 * the React key and has to be unique among the rows, which keep the order in which they came. The
 * margin is worked out for each row by the same subtraction as in the totals.
 */
function ModelRevenue({ rows }: { rows: AdminBilling['byModel'] }) {
  // These five heads must stay in the order of the cells below, and the figures prop counts the
  // columns from 0: 1 to 4 are the numeric ones, 0 is the model name.
  const heads = ['模型（近 30 天）', '调用', '收入', '成本', '毛利'].map(head => translate(head))
  return (
    <div className="s-card">
      <Table heads={heads} figures={[1, 2, 3, 4]}>
        {rows.map(({ model, n, charged, cost }) => (
          <tr key={model}>
            <td className="grows">
              <code>{model}</code>
            </td>
            <td className="figure">{formatInteger(n)}</td>
            <td className="figure">{exactly(charged)}</td>
            <td className="figure">{exactly(cost)}</td>
            <td className="figure">{exactly(charged - cost)}</td>
          </tr>
        ))}
      </Table>
    </div>
  )
}
