/**
 * The rows of the channel table. A row names a channel and, for the compiler, what travels over it; its key in the
 * table is the method that pages call.
 */

/** A request of the page, answered by the main process. */
export interface Ask<Args extends unknown[] = unknown[], Answer = unknown> {
  readonly channel: string
  /** What the page gets as long as nothing answers the channel: an empty list, or null. Without it the request fails. */
  readonly unbuilt?: Answer
  /** Never there: it only carries the types. */
  types?(...args: Args): Answer
}

/** News from the main process, which pages listen to. */
export interface Tell<Payload = unknown> {
  readonly channel: string
  /** Never there: it only carries the type. */
  readonly type?: Payload
}

export function ask<Args extends unknown[] = unknown[], Answer = unknown>(
  channel: string,
  unbuilt?: NoInfer<Answer>,
): Ask<Args, Answer> {
  return unbuilt === undefined ? { channel } : { channel, unbuilt }
}

export function tell<Payload = unknown>(channel: string): Tell<Payload> {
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
