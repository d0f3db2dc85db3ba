import { numberBetween } from '../../../shared/basics/values'
import { Slots } from '../../../shared/pacing/slots'
import { translate } from '../../../shared/texts/translate'
import { termsOf } from '../../../shared/tools/leave'
import type { ToolCall, ToolResult } from '../../../shared/tools/tool'
import { parseToolArguments } from '../../models'
import type { MediaCount } from '../../shell'
import type { RunningTurn } from '../state/running-turn'
import type { TokenLedger } from '../turn'
import { offersTool } from './tool-offers'

/** Most that one call makes. */
export const mostMediaPerCall = { save: { videos: 2, pictures: 4 }, full: { videos: 8, pictures: 16 } }

const makers = { generate_video: 'videos', generate_image: 'pictures' } as const

export function makesMedia(call: ToolCall): call is ToolCall & { name: keyof typeof makers } {
  return Object.hasOwn(makers, call.name)
}

/** All that works for a task shares its ledger, and asks one thing at a time: the first answer may spare the others. */
const questions = new WeakMap<TokenLedger, Slots>()

/** Every picture and video costs money, so a great many need the user's word, however they are spread over calls. */
export async function approveMediaBatch(turn: RunningTurn, calls: ToolCall[]): Promise<boolean> {
  const wanted = countMedia(turn, calls)
  if (wanted.videos + wanted.pictures === 0) return true
  const known = orderUnasked(turn, wanted)
  if (known !== null) return known
  const asking = questions.get(turn.ledger) ?? new Slots(1)
  questions.set(turn.ledger, asking)
  try {
    return await asking.use(async () => orderUnasked(turn, wanted) ?? (await askForMedia(turn, wanted)), turn.signal)
  } catch (error) {
    if (turn.signal.aborted) return false
    throw error
  }
}

/** Notes the order, or answers that there is none. Null: that is the user's to say. */
function orderUnasked(turn: RunningTurn, wanted: MediaCount): boolean | null {
  const { approvals, program } = turn.engine
  const { ordered, limit, refused } = program.mediaOrders.of(turn.convId)
  const isAllowed = approvals.allows(turn.convId, 'media', termsOf(turn).taskId)
  if (refused && !isAllowed) return false
  const fits = (kind: keyof MediaCount) => wanted[kind] === 0 || ordered[kind] + wanted[kind] <= limit[kind]
  if (!isAllowed && !(fits('videos') && fits('pictures'))) return null
  program.mediaOrders.add(turn.convId, wanted)
  return true
}

async function askForMedia(turn: RunningTurn, wanted: MediaCount): Promise<boolean> {
  const { mediaOrders } = turn.engine.program
  const before = countText(mediaOrders.of(turn.convId).ordered)
  const card = turn.openCard('media_check', { ...wanted })
  const allowed = await card.approve({
    risk: 'media',
    title: before
      ? translate('前面已经做了 {0}，还要再做 {1}', before, countText(wanted))
      : translate('这一步要同时生成 {0}', countText(wanted)),
    detail: translate('每一个都单独计费，视频还要等上一阵。想少做几个，就选「先不做」，再告诉它做几个。'),
  })
  if (turn.signal.aborted) return false
  card.end(allowed, { kind: 'other', ...(!allowed && { error: translate('按你的选择没有生成') }) }, !allowed)
  if (allowed) mediaOrders.allow(turn.convId, wanted)
  else mediaOrders.refuse(turn.convId)
  return allowed
}

/** What came to no order, for a wrong argument or a question to the user. `before`: what the turn had ordered until then. */
export function takeBackMedia(turn: RunningTurn, calls: ToolCall[], before: MediaCount): void {
  const { videos, pictures } = countMedia(turn, calls)
  const more = {
    videos: turn.ordered.videos - before.videos - videos,
    pictures: turn.ordered.pictures - before.pictures - pictures,
  }
  if (more.videos || more.pictures) turn.engine.program.mediaOrders.add(turn.convId, more)
}

/** The answer to a call that the user did not want. Other calls of the batch go on: null. */
export function declineMedia(call: ToolCall): ToolResult | null {
  if (!makesMedia(call)) return null
  return {
    ok: false,
    denied: true,
    text: 'Not made: the user has said no to more pictures and videos, however many. That holds until their next message.',
    meta: { kind: 'other', error: translate('按你的选择没有生成') },
  }
}

function countMedia(turn: RunningTurn, calls: ToolCall[]): MediaCount {
  const most = mostMediaPerCall[turn.request.power?.mode ?? 'save']
  const sum = { videos: 0, pictures: 0 }
  for (const { name, arguments: text } of calls.filter(makesMedia)) {
    if (!offersTool(turn, name)) continue
    const what = makers[name]
    sum[what] += numberBetween(parseToolArguments(text)?.count, 1, 1, most[what])
  }
  return sum
}

function countText({ videos, pictures }: MediaCount): string {
  const parts = [
    ...(videos ? [translate('{0} 个视频', videos)] : []),
    ...(pictures ? [translate('{0} 张图片', pictures)] : []),
  ]
  return parts.join(translate('和'))
}
