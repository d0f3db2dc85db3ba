/*
 * Builds the profile card from two sources that load on their own: the usage book, with tokens by
 * day and model, and the conversation stats, with messages by day. The book is summed over its
 * days, and the headline, calendar, tiles and model list draw on these sums. Until a source
 * arrives its numbers are zero or empty, so the card can be drawn at once and fills in later.
 */
import { useMemo, useState } from 'react'
import { formatCompact, formatInteger, monthLabel } from '../../../shared/basics/format'
import type { UsageStats, UsageTotals } from '../../../shared/chat/usage'
import { localeTag, translate } from '../../../shared/texts/translate'
import { useLoaded } from '../../content/use-loaded'
import { Button } from '../../kit/Button'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { IconButton } from '../../kit/IconButton'
import { CloseIcon, RightIcon, SettingsIcon } from '../../kit/icons'
import { CountUp } from '../../kit/motion/CountUp'
import {
  ipcClient,
  openSettings,
  setProfileOpen,
  sumUsage,
  totalTokens,
  type UsageRangeTotals,
  useUsageStats,
} from '../../state'
import { splitModelKey } from '../ModelUsage'
import { dayMs } from '../ranges'
import { AvatarPicker } from './AvatarPicker'
import { ProfileName } from './ProfileName'
import { ProfileTiles } from './ProfileTiles'
import { UsageHeatmap } from './UsageHeatmap'

/** The user, and what they have done with the program since the first day. */
export function ProfileCard() {
  const book = useUsageStats()
  const stats = useLoaded(ipcClient.statsSummary).value ?? null
  // The book's own day keys serve as the range, so the sums cover each day it holds. A book
  // without days stands in until the real one is loaded. The memo spares summing again when only
  // other state has changed.
  const totals = useMemo(() => sumUsage(book ?? { days: {} }, Object.keys(book?.days ?? {})), [book])
  const tokens = useMemo(() => tokensPerDay(book, totals), [book, totals])
  return (
    <>
      <header className="profile-head">
        <AvatarPicker size={56} />
        <div>
          <ProfileName />
          <small>{sinceText(Math.min(stats?.firstAt ?? Date.now(), book?.since ?? Date.now()))}</small>
        </div>
        <IconButton tip={translate('设置')} onClick={() => openSettings()}>
          <SettingsIcon />
        </IconButton>
        <IconButton tip={translate('关闭  Esc')} onClick={() => setProfileOpen(false)}>
          <CloseIcon />
        </IconButton>
      </header>
      <div className="profile-body">
        <Hero all={totals.all} />
        <Calendar tokens={tokens} messages={stats?.days} loaded={book !== null} />
        <ProfileTiles tokens={tokens} stats={stats} />
        {book && <TopModels models={book.models} perModel={totals.perModel} />}
        <footer>
          {translate(
            '从 {0} 开始统计 token',
            new Date(book?.since ?? Date.now()).toLocaleDateString(localeTag(), { dateStyle: 'medium' }),
          )}
          <Button variant="ghost" size="sm" onClick={() => openSettings('usage')}>
            {translate('查看详细用量')}
            <RightIcon />
          </Button>
        </footer>
      </div>
    </>
  )
}

/** Every day of the book, also one whose requests brought no tokens. */
function tokensPerDay(book: UsageStats | null, { perDay }: UsageRangeTotals): Record<string, number> {
  // The keys matter as much as the values: ProfileTiles counts them as days of use, and Calendar
  // takes an empty record in a loaded book to mean that no tokens have been counted yet.
  return Object.fromEntries(Object.keys(book?.days ?? {}).map(day => [day, totalTokens(perDay[day])]))
}

/**
 * The day number starts at 1 and counts full spans of 24 hours, not calendar dates: a start 30
 * hours ago gives floor(1.25) + 1 = 2, while one yesterday evening is still day 1 this morning.
 * The caller passes the earlier of the two known starts, or the present moment if neither is
 * loaded.
 */
function sinceText(start: number): string {
  const date = new Date(start)
  const day = Math.floor((Date.now() - start) / dayMs) + 1
  return translate(
    '{0}年{1}月{2}日开始使用 · 第 {3} 天',
    date.getFullYear(),
    monthLabel(date.getMonth() + 1),
    date.getDate(),
    day,
  )
}

/**
 * The cached and reasoning parts are compared with 0 on purpose: a bare number before && would
 * make React print a 0 when there is nothing to show.
 */
function Hero({ all }: { all: UsageTotals }) {
  const { input, output, cached, reasoning, requests } = all
  return (
    <section className="profile-hero">
      <span>{translate('累计 Token')}</span>
      <b>
        <CountUp value={totalTokens(all)} duration={1400} />
      </b>
      <small>
        <span className="in">{translate('输入 {0}', formatCompact(input))}</span>
        <span className="out">{translate('输出 {0}', formatCompact(output))}</span>
        {cached > 0 && <span>{translate('缓存命中 {0}', formatCompact(cached))}</span>}
        {reasoning > 0 && <span>{translate('推理 {0}', formatCompact(reasoning))}</span>}
        <span>{translate('{0} 次请求', formatInteger(requests))}</span>
      </small>
    </section>
  )
}

interface CalendarProps {
  tokens: Record<string, number>
  /**
   * Absent until the conversation stats are loaded, and then treated as empty.
   */
  messages?: Record<string, number>
  /** The usage book is there. */
  loaded: boolean
}

function Calendar({ tokens, messages = {}, loaded }: CalendarProps) {
  // Null means that the user hasn't picked a measure, so it still follows the data as it loads.
  // After the first pick the data no longer changes it.
  const [chosen, choose] = useState<'tokens' | 'messages' | null>(null)
  // Whoever chatted before tokens were counted sees their messages first.
  const onlyMessages = loaded && Object.keys(tokens).length === 0 && Object.keys(messages).length > 0
  // A loaded book without days beside messages on one day opens on messages. While the book is
  // loading, tokens are shown; without that check, stats that arrive first would show messages and
  // then jump back to tokens.
  const measure = chosen ?? (onlyMessages ? 'messages' : 'tokens')
  return (
    <section className="profile-calendar">
      <header>
        <h4>{measure === 'tokens' ? translate('每天的 token 用量') : translate('每天发送的消息')}</h4>
        <SegmentedControl
          value={measure}
          options={[
            { value: 'tokens', label: translate('Token@@many') },
            { value: 'messages', label: translate('消息') },
          ]}
          onChange={choose}
        />
      </header>
      <UsageHeatmap values={measure === 'tokens' ? tokens : messages} measure={measure} />
    </section>
  )
}

/**
 * Ranks models by their tokens and draws each bar relative to the first: 600 and 150 tokens give 1
 * and 0.25.
 */
function TopModels({ models, perModel }: Pick<UsageStats, 'models'> & Pick<UsageRangeTotals, 'perModel'>) {
  // A key that the book's models don't know gets its names from splitModelKey instead. The sort
  // works on the new array made by map, so the memoized totals stay untouched.
  const top = Object.entries(perModel)
    .map(([key, totals]) => ({ key, tokens: totalTokens(totals), ...(models[key] ?? splitModelKey(key)) }))
    .sort((a, b) => b.tokens - a.tokens)
    .slice(0, 5)
  // Without any model the heading is left out too.
  if (top.length === 0) return null
  return (
    <section className="profile-models">
      <h4>{translate('最常用的模型')}</h4>
      {top.map(({ key, model, provider, tokens }) => (
        <div key={key}>
          <span>
            <b className="ell">{model}</b>
            <small className="ell">{provider}</small>
          </span>
          <i style={{ '--share': tokens / Math.max(1, top[0]?.tokens ?? 0) }} />
          <span className="num">{formatCompact(tokens)}</span>
        </div>
      ))}
    </section>
  )
}
