import { type Channels, type FileBytes, MissingProgram, type Page } from '../../../desktop'
import { pageRequests } from '../../../shared/channels'
import type { Ask, Tell } from '../../../shared/channels/row'
import { translate } from '../../../shared/texts/translate'

/** Bytes may also be answered as the file that holds them. */
type Reply<Answer> = Answer | (Uint8Array extends Answer ? FileBytes : never)

/** One handler for every row. It gets the page that asks, then what the page sent. */
export type Handlers<Rows> = {
  [Name in keyof Rows]: Rows[Name] extends Ask<infer Args, infer Answer>
    ? (from: Page, ...args: Args) => Reply<Answer> | Promise<Reply<Answer>>
    : never
}

type Handler = (from: Page, ...args: never[]) => unknown

const answered = new WeakMap<Channels, Set<string>>()

/** Answers an area's requests, all of them. What a handler throws reaches the page as the failure of its call. */
export function answerRequests<Rows extends Record<string, Ask>>(
  channels: Channels,
  rows: Rows,
  handlers: Handlers<Rows>,
): void {
  for (const [name, { channel }] of Object.entries(rows)) answer(channels, channel, handlers[name] as Handler)
}

/**
 * Answers what no area has taken, so that the page works without it: its lists are empty, its look-ups find nothing,
 * and its actions fail with a text for the user. Comes after all areas.
 */
export function answerUnbuilt(channels: Channels): void {
  for (const { channel, unbuilt } of Object.values<Ask>(pageRequests)) {
    if (answered.get(channels)?.has(channel)) continue
    answer(channels, channel, () => {
      if (unbuilt === undefined) throw new Error(translate('服务暂时不可用'))
      return unbuilt
    })
  }
}

/** False when the page is gone or between two loads: then nothing was sent. */
export function tellPage<Payload>(page: Page, news: Tell<Payload>, payload: Payload): boolean {
  return page.send(news.channel, payload)
}

export function tellPages<Payload>(channels: Channels, news: Tell<Payload>, payload: Payload): void {
  channels.broadcast(news.channel, payload)
}

function answer(channels: Channels, channel: string, handler: Handler): void {
  channels.handle(channel, (from, ...args: never[]) => {
    const reply = handler(from, ...args)
    return reply instanceof Promise ? reply.catch(explain) : reply
  })
  const taken = answered.get(channels) ?? new Set()
  answered.set(channels, taken.add(channel))
}

function explain(error: unknown): never {
  if (!(error instanceof MissingProgram)) throw error
  throw new Error(translate('这一步要用到 {0}，这台电脑上还没有。用系统的软件包管理器装上它再试。', error.program))
}
