import { type Channels, type FileBytes, MissingProgram, type Page } from '../../../desktop'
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

/** Answers an area's requests, all of them. What a handler throws reaches the page as the failure of its call. */
export function answerRequests<Rows extends Record<string, Ask>>(
  channels: Channels,
  rows: Rows,
  handlers: Handlers<Rows>,
): void {
  for (const [name, { channel }] of Object.entries(rows)) answer(channels, channel, handlers[name] as Handler)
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
}

function explain(error: unknown): never {
  if (!(error instanceof MissingProgram)) throw error
  throw new Error(translate('这一步要用到 {0}，这台电脑上还没有。用系统的软件包管理器装上它再试。', error.program))
}
