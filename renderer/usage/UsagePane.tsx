/*
 * Shows the usage book for a range of days that the user picks, with ways to export and to clear
 * it. The range is turned into days once, and the sums over these days feed the tiles, bars and
 * model table, while features and tasks are picked from the book by the same days. The live calls
 * alone do not depend on the range.
 */
import { useMemo, useState } from 'react'
import type { UsageStats } from '../../shared/chat/usage'
import { translate } from '../../shared/texts/translate'
import { mediaUsageText } from '../content/texts/usage-texts'
import { Button } from '../kit/Button'
import { SegmentedControl } from '../kit/forms/SegmentedControl'
import { DeleteIcon, DownloadIcon } from '../kit/icons'
import {
  askConfirm,
  cleanIpcError,
  clearUsageStats,
  ipcClient,
  showFailure,
  showToast,
  sumUsage,
  useUsageStats,
} from '../state'
import { FeatureUsage } from './FeatureUsage'
import { LiveCalls } from './LiveCalls'
import { ModelUsage } from './ModelUsage'
import { RecentTasks } from './RecentTasks'
import { type UsageRange, usageBars, usageRangeDays } from './ranges'
import { UsageBars } from './UsageBars'
import { UsageTiles } from './UsageTiles'
import './UsagePane.css'

/** What all requests used, by time, model, feature and task, and those that run right now. */
export function UsagePane() {
  const book = useUsageStats()
  // Kept up here, above the check for the book, because hooks must run in the same order at each
  // render.
  const [range, setRange] = useState<UsageRange>('7d')
  if (!book) return <p className="usage-note">{translate('正在读取…')}</p>
  // A component of its own, so that its useMemo does not come after the early return above.
  return <UsageBook book={book} range={range} onRange={setRange} />
}

interface UsageBookProps {
  book: UsageStats
  range: UsageRange
  onRange(range: UsageRange): void
}

function UsageBook({ book, range, onRange }: UsageBookProps) {
  // Worked out again only for another range or another book object, so a book changed in place
  // would leave old sums on screen.
  const { days, totals } = useMemo(() => {
    const days = usageRangeDays(range, book)
    return { days, totals: sumUsage(book, days) }
  }, [book, range])
  // Empty when nothing was generated in the range, and then its line is left out.
  const media = mediaUsageText(totals.all, true)
  // The bars have the range as their key, so switching it builds them anew instead of reusing
  // those of the range before.
  return (
    <div className="usage">
      <header className="usage-head">
        <SegmentedControl
          value={range}
          options={[
            { value: 'today', label: translate('今天') },
            { value: '7d', label: translate('7 天') },
            { value: '30d', label: translate('30 天') },
            { value: 'all', label: translate('全部') },
          ]}
          onChange={onRange}
        />
        <Button variant="ghost" size="sm" onClick={exportBook}>
          <DownloadIcon />
          {translate('导出 CSV')}
        </Button>
        <Button variant="ghost" size="sm" onClick={clearBook}>
          <DeleteIcon />
          {translate('清空')}
        </Button>
      </header>
      <UsageTiles all={totals.all} models={Object.keys(totals.perModel).length} />
      {media && (
        <p className="usage-media" data-tip={translate(mediaTip)}>
          {translate('生成内容')}
          <b>{media}</b>
        </p>
      )}
      <UsageBars key={range} bars={usageBars(range, days, book.hours, totals.perDay)} />
      <ModelUsage models={book.models} perModel={totals.perModel} />
      <FeatureUsage features={book.features} days={days} />
      <RecentTasks tasks={book.tasks} days={days} />
      <LiveCalls recent={book.recent} />
      <p className="usage-note">{translate(aboutNumbers)}</p>
    </div>
  )
}

/**
 * This text goes into translate as it stands, so its wording here is also what a translation is
 * looked up by.
 */
const mediaTip =
  '生成的图片按张、视频和语音按时长计数；服务商没有返回 token 时，图片输出按尺寸折算（GPT Image 中等质量约每百万像素 1056，Gemini 约每张 1290）'
const aboutNumbers =
  '数字来自模型服务商在每次请求后返回的 usage（输入、输出、缓存命中、推理）。服务商不返回、或只返回文字部分时，会自己估算并标注「估算」：文字按字数，图片按尺寸（各家公开的折算规则），视频和语音按时长。生成的图片按张、视频和语音按时长另外计数——很多服务商对生图、生视频按张或按秒收费，实际花费以服务商后台为准。生成标题也会消耗少量 tokens，一并计入。记录只保存在本机。'

async function exportBook(): Promise<void> {
  try {
    // A falsy answer means that nothing was exported, and it passes without a message. Only an
    // error is told as a failure.
    if (await ipcClient.exportUsage()) showToast(translate('已导出'), 'success')
  } catch (error) {
    showToast(translate('导出失败：{0}', cleanIpcError(error)), 'error')
  }
}

async function clearBook(): Promise<void> {
  // Nothing is cleared before the user has agreed, since the records cannot be brought back.
  const yes = await askConfirm({
    title: translate('清空用量记录？'),
    message: translate('所有 token 统计都会清零，无法恢复。'),
    okText: translate('清空'),
    danger: true,
  })
  // A failure is shown here, because the button that calls this does not wait for the promise and
  // would leave the rejection unhandled.
  if (yes) await clearUsageStats().catch(showFailure)
}
