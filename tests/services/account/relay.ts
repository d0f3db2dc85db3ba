/*
 * Passes the request of a signed-in user to the model server and puts its cost on the books.
 * `answer` checks user, model and balance in this order, and then sends the body on as the same
 * text that it parsed. A whole answer is read to its end, charged and merged with the field from
 * `charge`; a streamed one goes on piece by piece, and the field gets an event of its own before
 * "[DONE]". An answer that failed goes back as it came and costs nothing.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { millionthsOf, type RelayModelInfo } from '../../../shared/account/account'
import { textOf } from '../model'
import type { Books, User } from './books'
import type { Catalog } from './catalog'

export const relayPaths = ['/v1/chat/completions', '/v1/images/generations']

/** Passes requests on to the practice model, and takes what each cost from the balance. */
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
    const asked = JSON.parse(body)
    const model = this.catalog.forSale().find(({ id }) => id === asked.model)
    if (!model) return refuse(404, 'model_not_found')
    // What an answer costs is known only after it, so this asks whether anything is left, not
    // whether it is enough.
    if (this.books.balanceOf(user) <= 0) return refuse(402, 'insufficient_balance')

    const headers = { 'Content-Type': 'application/json' }
    const answer = await fetch(new URL(incoming.url ?? '', this.modelsURL), { method: 'POST', headers, body })
    reply.writeHead(answer.status, { 'Content-Type': answer.headers.get('Content-Type') ?? '' })
    // A refused stream goes this way too, since its body is an error and holds no "[DONE]".
    if (!asked.stream || !answer.ok || !answer.body) {
      const said = await answer.text()
      return void reply.end(
        answer.ok ? JSON.stringify({ ...JSON.parse(said), ...this.charge(user, model, said) }) : said,
      )
    }
    // What the answer used comes in one piece with its end.
    for await (const piece of answer.body.pipeThrough(new TextDecoderStream())) {
      // The replacement is a function, so `charge` runs only for the piece that holds the mark.
      // The blank line closes the added event before the last one begins.
      reply.write(
        piece.replace('data: [DONE]', end => `data: ${JSON.stringify(this.charge(user, model, piece))}\n\n${end}`),
      )
    }
    reply.end()
  }

  /** Answers the field by which the program learns the new balance. */
  private charge(user: User, { id, price = { in: 0, out: 0 }, image }: RelayModelInfo, said: string) {
    // Searching the text serves a JSON answer and a stream's events alike, but needs both fields
    // side by side in this order, as `usageOf` writes them. Without a match both counts are 0.
    const [input = 0, output = 0] =
      /"prompt_tokens":(\d+),"completion_tokens":(\d+)/.exec(said)?.slice(1).map(Number) ?? []
    // Prices are millionths for each token: 1000 in at 2 and 500 out at 8 make 6000. A fraction is
    // rounded up, and a picture has one price whatever its tokens.
    const amount = image ? millionthsOf(image.price ?? 0) : Math.ceil(input * price.in + output * price.out)
    const cost = Math.round(amount / this.catalog.draft.multiplier)
    const used = image ? { note: 'image 1' } : { input, output }
    return { tavrin: { balance: this.books.enter(user, { kind: 'usage', model: id, amount: -amount, cost, ...used }) } }
  }
}
