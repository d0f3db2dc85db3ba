import type { UsageStats, UsageTotals } from '../../../../shared/chat/usage'
import { translate } from '../../../../shared/texts/translate'

type Row = UsageTotals & { date: string; provider: string; model: string }

const columns: [title: () => string, cell: (row: Row) => string | number][] = [
  [() => translate('日期'), row => row.date],
  [() => translate('服务'), row => row.provider],
  [() => translate('模型'), row => row.model],
  [() => translate('请求次数'), row => row.requests],
  [() => translate('输入 tokens'), row => row.input],
  [() => translate('输出 tokens'), row => row.output],
  [() => translate('缓存命中 tokens'), row => row.cached],
  [() => translate('推理 tokens'), row => row.reasoning],
  [() => translate('其中估算 tokens'), row => row.est],
  [() => translate('生成图片（张）'), row => row.images ?? 0],
  [() => translate('生成视频（段）'), row => row.videos ?? 0],
  [() => translate('视频时长（秒）'), row => Math.round(row.videoSec ?? 0)],
  [() => translate('语音时长（秒）'), row => Math.round(row.audioSec ?? 0)],
  [() => translate('官方搜索（次）'), row => row.searches ?? 0],
]

/** One row for each day and model. The byte order mark tells spreadsheets that the text is UTF-8. */
export function usageCsv(book: UsageStats): string {
  const rows = Object.keys(book.days)
    .sort()
    .flatMap(date =>
      Object.entries(book.days[date] ?? {}).map(([key, totals]) => {
        const [provider = '', ...model] = key.split('|')
        return { date, ...totals, ...(book.models[key] ?? { provider, model: model.join('|') }) }
      }),
    )
  const table = [columns.map(([title]) => title()), ...rows.map(row => columns.map(([, cell]) => cell(row)))]
  return `\ufeff${table.map(cells => cells.map(quoted).join(',')).join('\r\n')}`
}

/** A text that a spreadsheet would take for a formula gets an apostrophe before it. */
function quoted(cell: string | number): string {
  const text = typeof cell === 'string' ? cell.replace(/^(?=[=+\-@\t\r])/, "'") : String(cell)
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
