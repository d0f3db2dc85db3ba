import type { BackgroundGenEvent, GenRetryRequest } from '../chat/generation'
import { ask, tell } from './row'

export const generationRequests = {
  genBgList: ask<[], BackgroundGenEvent[]>('gen:bg:list'),
  /** The result is in its conversation, or dropped: then its file goes too. */
  genBgAck: ask<[key: string, dropped?: boolean], boolean>('gen:bg:ack'),
  genBgStop: ask<[key: string], boolean>('gen:bg:stop'),
  /** These answers are replaced, or cut off: of their pictures and videos, what no service has taken yet is not ordered. */
  genBgAbandon: ask<[convId: string, answers: string[]], void>('gen:bg:abandon'),
  genRetry: ask<[request: GenRetryRequest], boolean>('gen:retry'),
}

export const generationNews = {
  onGenBg: tell<BackgroundGenEvent>('gen:bg'),
}
