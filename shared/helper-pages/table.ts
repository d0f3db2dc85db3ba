/**
 * A helper page (slides, studio, capture, overlay) has a table of its own, in a file beside this one. Its bridge and the
 * main process's handlers are both made from it; the keys of its rows are the methods of that bridge.
 */
import type { Ask, Requests } from '../channels/row'

/** One-way: nobody answers it. */
export interface Message<Args extends unknown[] = unknown[]> {
  readonly channel: string
  /** Never there: it only carries the types. */
  types?(...args: Args): void
}

export function message<Args extends unknown[] = []>(channel: string): Message<Args> {
  return { channel }
}

export interface HelperTable {
  /** Only pages opened with this kind are heard. It is also the name of their bridge's file. */
  readonly kind: string
  /** Requests of the page. */
  readonly asks: Record<string, Ask>
  /** From the page to the main process. */
  readonly says: Record<string, Message>
  /** From the main process to the page. */
  readonly hears: Record<string, Message>
}

export type ArgsOf<Row> = Row extends Message<infer Args> ? Args : never

/** All that a helper page has of the world outside it. */
export type HelperBridge<Table extends HelperTable> = {
  /** Our addresses as the page can load them, and back. */
  loadable(address: string): string
  stored(src: string): string
} & Requests<Table['asks']> & {
    [Name in keyof Table['says']]: (...args: ArgsOf<Table['says'][Name]>) => void
  } & {
    [Name in keyof Table['hears']]: (listener: (...args: ArgsOf<Table['hears'][Name]>) => void) => () => void
  }
