/*
 * Adds up the tokens of each feature over the days of the chosen range and lists the features in a
 * table, the largest first. Each row also tells the feature's share of all tokens listed.
 */
import { accumulateUsage, type UsageStats, type UsageTotals } from '../../shared/chat/usage'
import { translate } from '../../shared/texts/translate'
import { usageFeatureLabels } from '../content/texts/usage-texts'
import { HelpIcon } from '../kit/icons'
import { totalTokens } from '../state'
import { shareText } from './texts'
import { UsageTable } from './UsageTable'

/** What the tokens went into. Nothing at all while there is nothing to tell. */
export function FeatureUsage({ features, days }: { features: UsageStats['features']; days: string[] }) {
  const sums: Record<string, UsageTotals> = {}
  for (const day of days) {
    // A day without any use has no entry and adds nothing.
    for (const [feature, totals] of Object.entries(features[day] ?? {})) {
      // The first time a feature turns up, its sum is still undefined, and accumulateUsage starts
      // from that.
      sums[feature] = accumulateUsage(sums[feature], totals)
    }
  }
  const used = Object.entries(sums)
    .filter(([, totals]) => totalTokens(totals) > 0)
    .toSorted(([, a], [, b]) => totalTokens(b) - totalTokens(a))
  if (used.length === 0) return null
  // The shares refer to this sum: 300 of 1200 tokens are a quarter.
  const all = used.reduce((sum, [, totals]) => sum + totalTokens(totals), 0)
  // Widened to plain strings, so that a feature without a label can be looked up and shows its key
  // instead.
  const labels: Record<string, string> = usageFeatureLabels
  return (
    <section>
      <h4>
        {translate('按功能')}
        <span
          className="usage-help"
          data-tip={translate('一个任务里，模型每读一次工具的结果就是一次请求：这些请求按它在处理什么来归类。')}
        >
          <HelpIcon />
        </span>
      </h4>
      <UsageTable
        title="功能"
        rows={used.map(([feature, totals]) => ({
          key: feature,
          name: translate(labels[feature] ?? feature),
          detail: translate('占 {0}%', shareText(totalTokens(totals), all)),
          totals,
        }))}
      />
    </section>
  )
}
