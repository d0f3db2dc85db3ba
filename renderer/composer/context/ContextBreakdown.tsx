/*
 * Renders the panel that splits the model's window by what occupies it. Token counts come from the
 * usage and the limit from the resolved power, so each share is a part of the window and not of
 * the used total. One list of parts drives both the coloured bar and the rows below it, and the
 * free remainder closes both.
 */
import { formatCompact } from '../../../shared/basics/format'
import type { ContextUsage } from '../../../shared/chat/turn-events'
import type { ResolvedPower } from '../../../shared/settings/power'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { useStore } from '../../state'
import { formatPercent, fullness } from './format-percent'
import './ContextBreakdown.css'

interface ContextPart {
  key: keyof ContextUsage['parts']
  label: string
}

/**
 * Order matters: the position picks the colour, so the first part takes --part-1 in the bar and in
 * its row alike. Labels stay untranslated here because Row translates them.
 */
const contextParts: ContextPart[] = [
  { key: 'system', label: '系统提示' },
  { key: 'tools', label: '工具' },
  { key: 'messages', label: '对话@@上下文的组成' },
  { key: 'media', label: '图片与媒体' },
]

/** What fills the model's window, what is left of it, and what happens when it gets full. */
export function ContextBreakdown({ ctx, power }: { ctx: ContextUsage; power: ResolvedPower }) {
  const { used, parts, estimated } = ctx
  const { window, compactAt } = power
  const settings = useStore(state => state.settings)
  // Usage can exceed the window: 150,000 of 100,000 leaves 0 here, not -50,000, and the bar then
  // drops its free segment, while the share below still reads 150%.
  const free = Math.max(0, window.tokens - used)
  const share = used / window.tokens
  // Missing settings count as compacting, which lets the other branch of the footer read
  // settings.contextCount without a null check.
  const compact = settings?.context.mode !== 'window'
  return (
    <div className="ctx">
      <header>
        <h3>{translate('上下文窗口')}</h3>
        {estimated && <span className="tag">{translate('按字数估算')}</span>}
        {used === 0 && <span className="tag">{translate('还没有用到')}</span>}
        <span className="ctx-sum num">
          {formatCompact(used)} / {formatCompact(window.tokens)}
          {window.from === 'guess' && translate('（估计）')}
          <b className={classNames(fullness(share))}>{formatPercent(share)}</b>
        </span>
      </header>
      <div className="ctx-bar" role="img" aria-label={translate('上下文已用 {0}', formatPercent(share))}>
        {contextParts.map(
          ({ key }, i) =>
            parts[key] > 0 && <i key={key} style={{ '--c': `var(--part-${i + 1})`, flexGrow: parts[key] }} />,
        )}
        {free > 0 && <i style={{ flexGrow: free }} />}
      </div>
      <ul>
        {contextParts.map(({ key, label }, i) => (
          <Row
            key={key}
            color={`var(--part-${i + 1})`}
            label={label}
            tokens={parts[key]}
            share={parts[key] / window.tokens}
          />
        ))}
        <Row label="剩余" tokens={free} share={free / window.tokens} />
      </ul>
      <footer>
        {compact
          ? translate('超过 {0} 时，较早的对话会自动整理成摘要', formatCompact(compactAt))
          : translate('每次附带最近 {0} 条消息', settings.contextCount)}
      </footer>
    </div>
  )
}

/**
 * Only the free space comes without a colour, so it is not marked 'none' even at 0 tokens.
 */
function Row({ color, label, tokens, share }: { color?: string; label: string; tokens: number; share: number }) {
  return (
    <li className={classNames(color && tokens === 0 && 'none')}>
      <i style={{ '--c': color }} />
      {translate(label)}
      <span className="num">{formatCompact(tokens)}</span>
      <span className="ctx-share num">{formatPercent(share)}</span>
    </li>
  )
}
