/*
 * Lists what each model used in the chosen range, the largest sum first, or a note when there was
 * nothing. The sums come by key, and the names are looked up in the book or else read from the key
 * itself.
 */
import { formatCompact, formatInteger } from '../../shared/basics/format'
import type { UsageStats, UsageTotals } from '../../shared/chat/usage'
import { translate } from '../../shared/texts/translate'
import { joinFacts } from '../content/texts/join-facts'
import { mediaUsageText } from '../content/texts/usage-texts'
import { totalTokens, type UsageRangeTotals } from '../state'
import { UsageTable } from './UsageTable'

interface ModelUsageProps {
  models: UsageStats['models']
  perModel: UsageRangeTotals['perModel']
}

export function ModelUsage({ models, perModel }: ModelUsageProps) {
  const rows = Object.entries(perModel)
    .toSorted(([, a], [, b]) => totalTokens(b) - totalTokens(a))
    .map(([key, totals]) => {
      const { model, provider } = models[key] ?? splitModelKey(key)
      const detail = joinFacts(provider, mediaUsageText(totals))
      return { key, name: model, detail, totals, total: <Total totals={totals} /> }
    })
  return (
    <section>
      <h4>{translate('按模型')}</h4>
      {rows.length > 0 ? (
        <UsageTable title="模型" rows={rows} />
      ) : (
        <p className="usage-note">{translate('这段时间还没有调用。')}</p>
      )}
    </section>
  )
}

/** The names behind a key of the book that it holds no names for. */
export function splitModelKey(key: string): UsageStats['models'][string] {
  // Splits at the first bar only: "a|b|c" gives "a" and "b|c". Without a bar the whole key is the
  // provider and the model is empty.
  const [provider = '', model = ''] = key.split(/\|(.*)/s)
  return { provider, model }
}

/** A sum with more than a few estimated tokens in it is no exact one. */
function Total({ totals }: { totals: UsageTotals }) {
  const total = totalTokens(totals)
  // The tip names the estimated part as soon as there is one, but the sign before the sum needs
  // more than 5%: of 1000 tokens, 50 estimated ones do not bring it and 51 do.
  const { est } = totals
  const tip = formatInteger(total) + (est ? translate('（含估算 {0}）', formatInteger(est)) : '')
  return (
    <b data-tip={tip}>
      {est > total * 0.05 && '≈'}
      {formatCompact(total)}
    </b>
  )
}
