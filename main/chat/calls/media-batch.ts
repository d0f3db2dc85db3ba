import { translate } from '../../../shared/texts/translate'
import { termsOf } from '../../../shared/tools/leave'
import type { ToolCall, ToolResult } from '../../../shared/tools/tool'
import { parseToolArguments } from '../../models'
import type { RunningTurn } from '../state/running-turn'
import { offersTool } from './tool-offers'

/** Most that one call makes. */
export const mostMediaPerCall = { save: { videos: 2, pictures: 4 }, full: { videos: 8, pictures: 16 } }
/** More than this at once, and the user is asked. */
const unasked = { videos: 4, pictures: 8 }

const makers = { generate_video: 'videos', generate_image: 'pictures' } as const

export function makesMedia(call: ToolCall): call is ToolCall & { name: keyof typeof makers } {
  return Object.hasOwn(makers, call.name)
}

/** Every picture and video costs money, so a great many at once need the user's word. */
export async function approveMediaBatch(turn: RunningTurn, calls: ToolCall[]): Promise<boolean> {
  const { videos, pictures } = countMedia(turn, calls)
  if (videos <= unasked.videos && pictures <= unasked.pictures) return true
  if (turn.engine.approvals.allows(turn.convId, 'media', termsOf(turn).taskId)) return true
  const parts = [
    ...(videos ? [translate('{0} 个视频', videos)] : []),
    ...(pictures ? [translate('{0} 张图片', pictures)] : []),
  ]
  const card = turn.openCard('media_check', { videos, pictures })
  const allowed = await card.approve({
    risk: 'media',
    title: translate('这一步要同时生成 {0}', parts.join(translate('和'))),
    detail: translate('每一个都单独计费，视频还要等上一阵。可以先少做几个看看效果。'),
  })
  if (!turn.signal.aborted) {
    card.end(allowed, { kind: 'other', ...(!allowed && { error: translate('按你的选择没有生成') }) }, !allowed)
  }
  return allowed
}

/** The answer to a call that the user did not want. Other calls of the batch go on: null. */
export function declineMedia(call: ToolCall): ToolResult | null {
  if (!makesMedia(call)) return null
  return {
    ok: false,
    denied: true,
    text: 'Not made: the user chose not to make this many at once. Fewer may suit them, or one to try first.',
    meta: { kind: 'other', error: translate('按你的选择没有生成') },
  }
}

function countMedia(turn: RunningTurn, calls: ToolCall[]): { videos: number; pictures: number } {
  const most = mostMediaPerCall[turn.request.power?.mode ?? 'save']
  const sum = { videos: 0, pictures: 0 }
  for (const { name, arguments: text } of calls.filter(makesMedia)) {
    if (!offersTool(turn, name)) continue
    const what = makers[name]
    const wanted = Math.max(1, Math.round(Number(parseToolArguments(text)?.count)) || 1)
    sum[what] += Math.min(wanted, most[what])
  }
  return sum
}
