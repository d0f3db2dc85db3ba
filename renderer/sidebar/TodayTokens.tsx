import { dayKey, formatCompact } from '../../shared/format'
import { translate } from '../../shared/texts/translate'
import { useClock } from '../content/clock'
import { sumUsage, totalTokens, useUsageStats } from '../state'

/** What was used today; it moves with every answer. */
export function TodayTokens() {
  const book = useUsageStats()
  const today = dayKey(useClock(true, 60_000)) // a window that stays open sees many mornings
  if (!book) return null
  const tokens = totalTokens(sumUsage(book, [today]).all)
  return (
    <small className="num ell">
      {tokens > 0 ? translate('今日 {0} tokens', formatCompact(tokens)) : translate('今天还没用过')}
    </small>
  )
}
