/*
 * Draws a small tag with the sum of input and output tokens, the media usage, or both, and nothing
 * when there is neither.
 */
import type { VariantUsage } from '../../shared/conversation'
import { formatCompact } from '../../shared/format'
import { mediaUsageText, usageTooltip } from '../content/usage-texts'
import { classNames } from '../kit/class-names'
import { TokensIcon } from '../kit/icons'

/** What an answer cost; the tooltip has the details. */
export function TokenTag({ usage }: { usage?: VariantUsage }) {
  const media = usage && mediaUsageText(usage)
  const total = usage ? usage.input + usage.output : 0
  // Zero tokens alone do not hide the tag: with a media text it stays and shows that text without
  // the separating dot.
  if (!usage || (total === 0 && !media)) return null
  return (
    <span className={classNames('tok-tag num', usage.estimated && 'est')} data-tip={usageTooltip(usage)}>
      <TokensIcon />
      {total > 0 && (usage.estimated ? '≈' : '') + formatCompact(total)}
      {total > 0 && media && <span className="tok-sep">·</span>}
      {media && <span className="tok-media">{media}</span>}
    </span>
  )
}
