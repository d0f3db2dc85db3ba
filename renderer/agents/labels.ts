import { lookUp } from '../../shared/basics/look-up'
import { formatCount, translate } from '../../shared/texts/translate'
import { formatDuration } from '../content/texts/time-labels'

const kindLabels: Record<string, string> = {
  'general-purpose': '子智能体',
  Explore: '探索',
  Plan: '规划',
  fork: '分叉',
}

/** The kinds that come with the program have a name in the user's language. */
export function agentKindLabel(kind = ''): string {
  const label = lookUp(kindLabels, kind || 'general-purpose')
  return label ? translate(label) : kind
}

export function ownerLabel(owner: string): string {
  return owner === 'lead' ? translate('领队') : owner
}

export function tokensText(tokens: number): string {
  return tokens > 0 ? translate('{0} tokens', formatCount(tokens)) : ''
}

/** How long it took, or has taken so far. Empty before it has begun. */
export function timeTaken({ startedAt, endedAt }: { startedAt?: number; endedAt?: number }): string {
  return startedAt === undefined ? '' : formatDuration((endedAt ?? Date.now()) - startedAt)
}

/** For a kind or a workflow that was found in another place than the user's own folder. */
export function sourceBadge(source: string): string | undefined {
  return source === 'project' ? translate('项目') : source === 'claude' ? 'Claude Code' : undefined
}
