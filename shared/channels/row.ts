/**
 * The rows of the channel table. A row names a channel and, for the compiler, what travels over it; its key in the
 * table is the method that pages call.
 */

/** A request of the page, answered by the main process. */
export interface Ask<Args extends unknown[] = unknown[], Answer = unknown> {
  readonly channel: string
  /** Never there: it only carries the types. */
  types?(...args: Args): Answer
}

/** News from the main process, which pages listen to. */
export interface Tell<Payload = unknown> {
  readonly channel: string
  /** Never there: it only carries the type. */
  readonly type?: Payload
}

export function ask<Args extends unknown[], Answer>(channel: string): Ask<Args, Answer> {
  return { channel }
}

export function tell<Payload>(channel: string): Tell<Payload> {
  return { channel }
}

/** The requests of a table as the page calls them. */
export type Requests<Rows> = {
  [Name in keyof Rows]: Rows[Name] extends Ask<infer Args, infer Answer> ? (...args: Args) => Promise<Answer> : never
}

/** The news of a table as the page listens to them. Each call returns the function that ends that one subscription. */
export type Subscriptions<Rows> = {
  [Name in keyof Rows]: Rows[Name] extends Tell<infer Payload>
    ? (listener: (payload: Payload) => void) => () => void
    : never
}
