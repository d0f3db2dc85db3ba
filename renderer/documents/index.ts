import { translate } from '../../shared/texts/translate'
import { askThread } from '../kit/threads'
import { ClosedFile } from './closed-file'
import type { previews } from './previews'
import type { ReaderOrder } from './reader-thread'
import type { readers } from './readers'

export type { SheetStart } from './previews'
export type { CellLook } from './sheets/cell-looks'
export { columnName } from './sheets/columns'

export type Readers = typeof readers
type ReaderKind = keyof Readers
/** Their readers get a file's bytes, and the ending of its name. */
export type PreviewKind = keyof typeof previews
export type Reading<Kind extends ReaderKind> = Awaited<ReturnType<Readers[Kind]>>

/**
 * The one way to what stands in a file. It may have been made to stop its reader, which therefore works beside the page,
 * and is ended when it no longer gets on. Fails with a `ClosedFile` where the user should know why.
 */
export function askReader<Kind extends ReaderKind>(
  kind: Kind,
  args: Parameters<Readers[Kind]>,
  signal?: AbortSignal,
): Promise<Reading<Kind>> {
  const thread = free.pop() ?? new Worker(new URL('./reader-thread.ts', import.meta.url), { type: 'module' })
  const broken = new ClosedFile(translate('读不完这个文件：它太大，或者损坏了'))
  return askThread<ReaderOrder, Reading<Kind>>(thread, [kind, ...args], { broken, signal, keep })
}

/** To start a thread takes longer than to read a letter. */
const free: Worker[] = []
const keptMs = 30_000
let timer: ReturnType<typeof setTimeout>

function keep(thread: Worker): void {
  free.push(thread)
  clearTimeout(timer)
  timer = setTimeout(() => {
    for (const unused of free.splice(0)) unused.terminate()
  }, keptMs)
}
