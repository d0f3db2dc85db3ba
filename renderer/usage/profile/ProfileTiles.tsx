/*
 * Sums up the use of the program in tiles: days of use, streaks, the busiest day, conversations
 * and messages. A day counts as used when either the token record or the conversation stats have
 * it, so the keys of both are joined before usageStreaks looks for runs. The numbers count up,
 * while the busiest day comes as finished text.
 */
import type { ReactNode } from 'react'
import { dayKeyLabel, formatCompact } from '../../../shared/basics/format'
import type { ConversationStats } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { CountUp } from '../../kit/motion/CountUp'
import { usageStreaks } from './streaks'

interface ProfileTilesProps {
  tokens: Record<string, number>
  stats: ConversationStats | null
}

export function ProfileTiles({ tokens, stats }: ProfileTilesProps) {
  // The set counts a day found in both records once: tokens on the 9th and 10th and messages on
  // the 10th and 11th make 3 days and one run of 3.
  const days = new Set([...Object.keys(tokens), ...Object.keys(stats?.days ?? {})])
  const { current, longest } = usageStreaks(days)
  // On a tie the day that stands first in the record wins, since the sort is stable. Without days
  // this is undefined, and the tile shows a dash.
  const [busiest] = Object.entries(tokens).toSorted(([, a], [, b]) => b - a)
  return (
    <section className="profile-tiles">
      <ProfileTile label={translate('使用天数')} value={days.size} unit="天" />
      <ProfileTile label={translate('当前连续')} value={current} unit="天" />
      <ProfileTile label={translate('最长连续')} value={longest} unit="天" />
      <ProfileTile
        label={translate('单日最高')}
        text={busiest ? formatCompact(busiest[1]) : '—'}
        sub={busiest && dayKeyLabel(busiest[0])}
      />
      <ProfileTile label={translate('对话@@count')} value={stats?.conversations ?? 0} unit="个" />
      <ProfileTile label={translate('发送的消息')} value={stats?.userMessages ?? 0} unit="条" />
    </section>
  )
}

interface ProfileTileProps {
  label: string
  value?: number
  /** A text in place of a value that counts up. */
  text?: string
  /** A text to translate. */
  unit?: string
  sub?: ReactNode
}

/**
 * A given text replaces the number altogether, so such a tile can leave out its value. The value
 * also goes to translate along with the unit.
 */
function ProfileTile({ label, value = 0, text, unit, sub }: ProfileTileProps) {
  return (
    <div>
      <span>{label}</span>
      <b>
        {text ?? <CountUp value={value} duration={900} />}
        {unit && <small>{translate(unit, value)}</small>}
      </b>
      {sub && <small>{sub}</small>}
    </div>
  )
}
