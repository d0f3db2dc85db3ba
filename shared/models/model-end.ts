import type { ModelEntry } from './providers'

const dayMs = 86_400_000

/** Not there any more: its service has refused it as missing, or its day has passed. It may be asked all the same. */
export function isGone(model: Pick<ModelEntry, 'gone' | 'caps'>, now = Date.now()): boolean {
  return model.gone !== undefined || daysLeft(model, now) <= 0
}

/** Until its service switches it off. */
export function daysLeft({ caps }: Pick<ModelEntry, 'caps'>, now = Date.now()): number {
  const end = Date.parse(caps?.ends ?? '')
  return Number.isNaN(end) ? Infinity : Math.ceil((end - now) / dayMs)
}
