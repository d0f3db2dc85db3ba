/*
 * Shows the sums of a range as four tiles: all tokens, input, output and requests. The line below
 * each number depends on the data: a cached, reasoning or estimated part is named when there is
 * one, else a plain description stands there.
 */
import { formatCompact } from '../../shared/basics/format'
import type { UsageTotals } from '../../shared/chat/usage'
import { translate } from '../../shared/texts/translate'
import { StatCell, StatCells } from '../content/StatCell'
import { totalTokens } from '../state'
import { shareText } from './texts'

/** The sums of a range, and below each what part of it tells more. */
export function UsageTiles({ all, models }: { all: UsageTotals; models: number }) {
  // With a non-zero est the first tile names the estimated part instead of the request count,
  // which the last tile shows in either case. The cached share is taken of the input alone: 450 of
  // 900 reads 50%.
  const { input, output, cached, reasoning, requests, est } = all
  return (
    <StatCells>
      <StatCell
        big
        label={translate('合计 tokens')}
        value={totalTokens(all)}
        sub={est ? translate('含估算 {0}', formatCompact(est)) : translate('{0} 次请求', requests)}
        tip={est ? translate('服务商没有返回用量的请求按文字估算') : undefined}
      />
      <StatCell
        format={formatCompact}
        label={translate('输入')}
        value={input}
        sub={
          cached
            ? translate('缓存命中 {0}（{1}%）', formatCompact(cached), shareText(cached, input))
            : translate('发给模型的内容')
        }
        tip={cached ? translate('从服务商的缓存读取的输入，通常只按原价的一到五成计费') : undefined}
      />
      <StatCell
        format={formatCompact}
        label={translate('输出')}
        value={output}
        sub={reasoning ? translate('其中推理 {0}', formatCompact(reasoning)) : translate('模型写出的内容')}
      />
      <StatCell
        format={formatCompact}
        label={translate('请求')}
        value={requests}
        sub={models > 0 ? translate('{0} 个模型', models) : '—'}
      />
    </StatCells>
  )
}
