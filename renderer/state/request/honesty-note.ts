import { claims } from '../../../shared/claims'
import { type MessageVariant, toolMeta } from '../../../shared/conversation'
import type { GenStepMeta } from '../../../shared/generation'
import { translate } from '../../../shared/texts/translate'
import type { VideoToolMeta } from '../../../shared/tool-cards'
import { answerText } from './answer-text'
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
export function honestyNote(variant: MessageVariant, madeBefore: MadeMedia): string {
  const called = turnToolLines(variant)
  if (called.length) {
    return listNote(translate('[Tavrin 记录（Tavrin 自动加的，不是用户写的）：你上一条回答实际调用过的工具：'), called)
  }
  const answer = answerText(variant)
  // Once there are real pictures or videos, the answer may well speak of those.
  const mayMeanEarlier = madeBefore.image || madeBefore.video
  if (!mayMeanEarlier && claims('image', answer)) {
    return translate(
      '[Tavrin 记录（Tavrin 自动加的，不是用户写的）：你上一条回答说图片已经生成或生成失败，但那一轮没有调用任何工具——那些话不是真的，用户什么也没收到。]',
    )
  }
  if (!mayMeanEarlier && claims('video', answer)) {
    return translate(
      '[Tavrin 记录（Tavrin 自动加的，不是用户写的）：你上一条回答说视频已经生成或生成失败，但那一轮没有调用任何工具——那些话不是真的，用户什么也没收到。]',
    )
  }
  return claims('search', answer)
    ? translate(
        '[Tavrin 记录（Tavrin 自动加的，不是用户写的）：你上一条回答说搜索过，但那一轮没有调用联网搜索——那些「搜索结果」不是真的。]',
      )
    : ''
}
