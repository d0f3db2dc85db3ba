/*
 * Routes what pages say to the functions registered under a channel's name, and sends events to
 * the window pages. A request has exactly one handler and fails without it, while a one-way
 * message reaches any number of listeners, or none.
 */
import type { Channels, Off, Page } from '../api'

type Handler = (from: Page, ...args: never[]) => unknown

interface Entry {
  fn: Handler
  kinds: string[]
}

/** Decides which function hears a page, and whether that kind of page may speak to it at all. */
export class PageChannels implements Channels {
  private readonly handlers = new Map<string, Entry>()
  private readonly listeners = new Map<string, Set<Entry>>()

  constructor(private readonly windowPages: () => Page[]) {}

  handle(name: string, fn: Handler, kinds = ['main']): Off {
    if (this.handlers.has(name)) throw new Error(`The channel "${name}" has a handler already`)
    this.handlers.set(name, { fn, kinds })
    return () => this.handlers.delete(name)
  }

  on(name: string, fn: (from: Page, ...args: never[]) => void, kinds = ['main']): Off {
    // A new entry for each call, so a function registered twice is heard twice, and each Off
    // removes just its own.
    const entry = { fn, kinds }
    const known = this.listeners.get(name) ?? new Set()
    this.listeners.set(name, known.add(entry))
    return () => known.delete(entry)
  }

  broadcast(name: string, ...args: unknown[]): void {
    for (const page of this.windowPages()) page.send(name, ...args)
  }

  /** A page's request. */
  answer(from: Page, name: string, args: unknown[]): unknown {
    const entry = this.handlers.get(name)
    if (!entry?.kinds.includes(from.kind)) throw new Error(`No handler for "${name}" and a page of kind "${from.kind}"`)
    return entry.fn(from, ...(args as never[]))
  }

  /** A page's one-way message. */
  hear(from: Page, name: string, args: unknown[]): void {
    // Goes through a copy, as a listener may add or remove others while it runs.
    for (const entry of [...(this.listeners.get(name) ?? [])]) {
      if (entry.kinds.includes(from.kind)) entry.fn(from, ...(args as never[]))
    }
  }
}
