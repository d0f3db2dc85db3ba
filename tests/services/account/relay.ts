import type { IncomingMessage, ServerResponse } from 'node:http'
import { textOf } from '../model'
import type { Books, User } from './books'
import type { Catalog } from './catalog'

/** Passes chat completions on to the practice model, and takes what each cost from the balance. */
export class Relay {
  constructor(
    private readonly modelsURL: string,
    private readonly books: Books,
    private readonly catalog: Catalog,
  ) {}

  async answer(user: User | undefined, incoming: IncomingMessage, reply: ServerResponse): Promise<void> {
    const refuse = (status: number, type: string) =>
      void reply.writeHead(status).end(JSON.stringify({ error: { type: `tavrin_${type}`, message: type } }))
    if (!user) return refuse(401, 'unauthorized')
    const body = await textOf(incoming)
    const { model, stream } = JSON.parse(body)
    const price = this.catalog.forSale().find(({ id }) => id === model)?.price
    if (!price) return refuse(404, 'model_not_found')
    if (this.books.balanceOf(user) <= 0) return refuse(402, 'insufficient_balance')

    const charge = (said: string) => {
      const [input = 0, output = 0] =
        /"prompt_tokens":(\d+),"completion_tokens":(\d+)/.exec(said)?.slice(1).map(Number) ?? []
      const amount = Math.ceil(input * price.in + output * price.out)
      const cost = Math.round(amount / this.catalog.draft.multiplier)
      return { balance: this.books.enter(user, { kind: 'usage', model, input, output, amount: -amount, cost }) }
    }
    const answer = await fetch(`${this.modelsURL}/chat/completions`, { method: 'POST', body })
    reply.writeHead(answer.status, { 'Content-Type': answer.headers.get('Content-Type') ?? '' })
    if (!stream || !answer.ok || !answer.body) {
      const said = await answer.text()
      return void reply.end(answer.ok ? JSON.stringify({ ...JSON.parse(said), tavrin: charge(said) }) : said)
    }
    // What the answer used comes in one piece with its end.
    for await (const piece of answer.body.pipeThrough(new TextDecoderStream())) {
      reply.write(piece.replace('data: [DONE]', end => `data: ${JSON.stringify({ tavrin: charge(piece) })}\n\n${end}`))
    }
    reply.end()
  }
}
