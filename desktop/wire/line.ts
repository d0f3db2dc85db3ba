import type { FileBytes } from '../api'
import { messageOf } from '../message-of'
import { type Place, putBack, takeOut } from './beside'
import type { Codec, Message } from './codec'

/** The way for bytes that are too many for the socket. */
export interface BytesBeside {
  /** Hands bytes over to the other end, which takes them once under the answered name. */
  give(bytes: Uint8Array | FileBytes): string
  take(name: string): Promise<Uint8Array>
}
interface LineOptions {
  codec: Codec
  beside: BytesBeside
  write(bytes: Uint8Array<ArrayBuffer>): void
  /** Answers a request of the other end. Its error's message is all that the other end learns. */
  answer(channel: string, args: unknown[]): unknown
  hear(channel: string, args: unknown[]): void
}
interface Waiting {
  resolve(value: unknown): void
  reject(error: Error): void
}

/**
 * One end of the line between a page and the program. Both ends run this code.
 *
 * Messages are heard in the order in which they were sent, also when one must wait for its bytes. Only requests and
 * answers that bring such bytes stand outside: they are heard when complete, and hold nobody up.
 */
export class Line {
  private readonly waiting = new Map<number, Waiting>()
  private lastId = 0
  /** Messages that wait for the bytes of one before them. */
  private queue: Promise<void> | null = null

  constructor(private readonly options: LineOptions) {}

  request(channel: string, args: unknown[]): Promise<unknown> {
    const id = ++this.lastId
    return new Promise((resolve, reject) => {
      this.write({ type: 'request', id, channel, args })
      this.waiting.set(id, { resolve, reject })
    })
  }

  send(channel: string, args: unknown[]): void {
    this.write({ type: 'event', channel, args })
  }

  receive(bytes: Uint8Array): void {
    const message = this.options.codec.decode(bytes)
    if (message.beside) {
      const complete = this.complete(message, message.beside)
      if (message.type === 'event') this.enqueue(complete)
      else void complete.then(whole => whole && this.hear(whole))
    } else if (this.queue) this.enqueue(Promise.resolve(message))
    else this.hear(message)
  }

  /** The other end has gone: nothing will answer any more. */
  close(reason: string): void {
    for (const waiting of this.waiting.values()) waiting.reject(new Error(reason))
    this.waiting.clear()
  }

  private enqueue(message: Promise<Message | null>): void {
    const turn = (this.queue ?? Promise.resolve()).then(async () => {
      const whole = await message
      if (whole) this.hear(whole)
      if (this.queue === turn) this.queue = null
    })
    this.queue = turn
  }

  private hear(message: Message): void {
    switch (message.type) {
      case 'event':
        this.options.hear(message.channel, message.args)
        break
      case 'request':
        void this.answer(message.id, message.channel, message.args)
        break
      case 'answer':
        this.take(message.id)?.resolve(message.value)
        break
      case 'failure':
        this.take(message.id)?.reject(new Error(message.text))
        break
    }
  }

  private async answer(id: number, channel: string, args: unknown[]): Promise<void> {
    try {
      this.write({ type: 'answer', id, value: await this.options.answer(channel, args) })
    } catch (error) {
      this.write({ type: 'failure', id, text: messageOf(error) })
    }
  }

  private take(id: number): Waiting | undefined {
    const waiting = this.waiting.get(id)
    this.waiting.delete(id)
    return waiting
  }

  private write(message: Message): void {
    const { codec, beside, write } = this.options
    const { rest, taken } = takeOut(message)
    const places = taken.map(({ path, bytes }) => ({ path, name: beside.give(bytes) }))
    write(codec.encode(places.length > 0 ? { ...rest, beside: places } : rest))
  }

  /** Null when the bytes got lost: their sender has gone, or their file. */
  private async complete(message: Message, places: Place[]): Promise<Message | null> {
    try {
      const parts = places.map(async ({ path, name }) => ({ path, bytes: await this.options.beside.take(name) }))
      return putBack(message, await Promise.all(parts))
    } catch (error) {
      const text = messageOf(error)
      if (message.type === 'answer') return { type: 'failure', id: message.id, text }
      if (message.type === 'request') this.write({ type: 'failure', id: message.id, text })
      return null
    }
  }
}
