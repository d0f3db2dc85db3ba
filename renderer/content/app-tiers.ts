import type { AppTier } from '../../shared/settings/settings'
import { translate } from '../../shared/texts/translate'

/** How far the model may go in a program. */
const labels: Record<AppTier, string> = { full: '可操作', click: '只能点', view: '只能看' }

export const appTiers = Object.keys(labels) as AppTier[]

export function computerTierLabel(tier: AppTier): string {
  return translate(labels[tier] ?? labels.view)
}
