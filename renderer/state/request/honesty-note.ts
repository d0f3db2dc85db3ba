import { activeVariant, type Message, type MessageVariant } from '../../../shared/chat/conversation'
import { type Answered, inventedResult } from '../../../shared/honesty/invented-result'
import { translate } from '../../../shared/texts/translate'
import { flattenParts } from '../conversations/message-parts'
import { answerText } from './answer-text'
import { listNote, turnToolLines } from './turn-activity'

/** The tools called for answers, by agents too. */
export function toolsCalled(messages: readonly Message[]): string[] {
  const parts = messages.flatMap(message => (message.role === 'assistant' ? (activeVariant(message)?.parts ?? []) : []))
  return [...new Set(flattenParts(parts).flatMap(part => (part.type === 'tool' ? part.name : [])))]
}

/** Goes before the user's next message: the tools that the answer really called, or that it claimed what never was. */
export function honestyNote(variant: MessageVariant, facts: Omit<Answered, 'answer'>): string {
  const called = turnToolLines(variant)
  if (called.length) {
    return listNote(translate('[Tavrin 记录（Tavrin 自动加的，不是用户写的）：你上一条回答实际调用过的工具：'), called)
  }
  const invented = inventedResult({ ...facts, answer: answerText(variant) }, ['image', 'video', 'search'])
  return invented ? untrue[invented]() : ''
}

const untrue = {
  image: () =>
    translate(
      '[Tavrin 记录（Tavrin 自动加的，不是用户写的）：你上一条回答说图片已经生成或生成失败，但那一轮没有调用图片工具——那些话不是真的，用户什么也没收到。]',
    ),
  video: () =>
    translate(
      '[Tavrin 记录（Tavrin 自动加的，不是用户写的）：你上一条回答说视频已经生成或生成失败，但那一轮没有调用视频工具——那些话不是真的，用户什么也没收到。]',
    ),
  search: () =>
    translate(
      '[Tavrin 记录（Tavrin 自动加的，不是用户写的）：你上一条回答说搜索过，但那一轮没有调用联网搜索——那些「搜索结果」不是真的。]',
    ),
}
