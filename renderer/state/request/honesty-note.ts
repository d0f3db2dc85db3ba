import { type MessageVariant, toolMeta } from '../../../shared/conversation'
import type { GenStepMeta } from '../../../shared/generation'
import { translate } from '../../../shared/texts/translate'
import type { VideoToolMeta } from '../../../shared/tool-cards'
import { listNote, turnToolLines } from './turn-activity'

/** Which media an answer, or several, really brought. */
export interface MadeMedia {
  image: boolean
  video: boolean
}

export function mediaMadeIn({ parts }: MessageVariant): MadeMedia {
  const made = { image: false, video: false }
  for (const part of parts) {
    if (part.type === 'gen' && part.jobs.some(({ status }) => status === 'done')) made[part.kind ?? 'video'] = true
    if (part.type !== 'tool' || part.status !== 'done') continue
    const step = toolMeta<GenStepMeta>(part, 'gen')
    if (step && !step.error && !step.missing?.length && !step.bg) made[step.media] = true
    const studio = toolMeta<VideoToolMeta>(part, 'video')
    if (studio && studio.op !== 'subs' && !studio.error) made.video = true
  }
  return made
}

/** Goes before the user's next message: the tools that the answer really called, or that it claimed what never was. */
export function honestyNote(variant: MessageVariant, _madeBefore: MadeMedia): string {
  const called = turnToolLines(variant)
  if (called.length) {
    return listNote(translate('[Tavrin 记录（Tavrin 自动加的，不是用户写的）：你上一条回答实际调用过的工具：'), called)
  }
  return ''
}
