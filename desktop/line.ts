import type { Codec, Message } from './codec'

interface LineOptions {
  codec: Codec
  write(bytes: Uint8Array<ArrayBuffer>): void
  /** Answers a request of the other end. Its error's message is all that the other end learns. */
  answer(channel: string, args: unknown[]): unknown
  hear(channel: string, args: unknown[]): void
}
interface Waiting {
  resolve(value: unknown): void
  reject(error: Error): void
}

/** One end of the line between a page and the program. Both ends run this code. */
export class Line {
  private readonly waiting = new Map<number, Waiting>()
  private lastId = 0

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
    }
  }

  /** The other end has gone: nothing will answer any more. */
  close(reason: string): void {
    for (const waiting of this.waiting.values()) waiting.reject(new Error(reason))
    this.waiting.clear()
  }

  private async answer(id: number, channel: string, args: unknown[]): Promise<void> {
    try {
      this.write({ type: 'answer', id, value: await this.options.answer(channel, args) })
    } catch (error) {
      this.write({ type: 'failure', id, text: error instanceof Error ? error.message : String(error) })
    }
  }

  private take(id: number): Waiting | undefined {
    const waiting = this.waiting.get(id)
    this.waiting.delete(id)
    return waiting
  }

  private write(message: Message): void {
    this.options.write(this.options.codec.encode(message))
  }
}
