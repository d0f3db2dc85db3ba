/*
 * Runs slide tools with no chat around them and turns what comes back into plain values. The calls
 * of one turn share its context, media list, abort signal and step counter, so what one call
 * leaves in the list is there for the next.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Picture } from '../../desktop'
import type { ToolMeta, ToolResult } from '../../shared/tools/tool'
import { MediaList } from '../chat/state/media-list'
import type { Slides } from './setup'
import type { SlidesCall, SlidesContext } from './tool-context'

type Tool = (call: SlidesCall, context: SlidesContext) => Promise<ToolResult>

/** A turn of its own. */
export function turnOn({ window, attachments }: Slides, more: Partial<SlidesContext> = {}) {
  const stopper = new AbortController()
  const index = more.index ?? new MediaList()
  for (const { id, ...deck } of more.decks ?? []) index.addDeck(deck)
  // `index` and `decks` stand after `...more`, so decks passed in are read from the list they were
  // added to, not from the caller's array. A `signal` in `more` replaces the one that `stop`
  // aborts.
  const context: SlidesContext = {
    window,
    attachments,
    templates: [],
    pdfs: [],
    signal: stopper.signal,
    readDocument: async path => readFileSync(path, 'utf8'),
    readDecks: new Map(),
    look: null,
    ...more,
    index,
    decks: index.decks,
  }
  let step = 0
  const bytesOf = (address: unknown) => readFileSync(attachments.attachmentPathOfRef(String(address)) ?? '')
  return {
    context,
    stop: () => stopper.abort(),
    async call<Meta extends ToolMeta>(
      tool: Tool,
      name: string,
      args: SlidesCall['args'],
      show: SlidesCall['show'] = () => {},
    ) {
      return (await tool({ name, args, show, step: step++ }, context)) as ToolResult & { meta: Meta }
    },
    bytesOf,
    pictureAt: (address: unknown) => window.pictures.decode(bytesOf(address)),
  }
}

export function documentNamed(name: string): Uint8Array {
  return readFileSync(join(import.meta.dirname, '../../tests/documents', name))
}

/** Red, green, blue and opacity at these fractions of the width and height. */
export function pixelOf({ bgra, width, height }: Picture, x: number, y: number): number[] {
  // In a picture of 4 × 3, the fractions 0.5 and 0.5 give row 1, column 2 and offset 24. An x of 1
  // would land in the next row.
  const at = (Math.floor(y * height) * width + Math.floor(x * width)) * 4
  return [2, 1, 0, 3].map(channel => bgra[at + channel] ?? -1)
}

/** What the model is shown, with "picture" for each picture. */
export function lookOf({ look = [] }: ToolResult): string[] {
  return look.map(part => (part.type === 'text' ? part.text : 'picture'))
}
