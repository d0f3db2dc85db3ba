import { answerPage } from '../kit/threads'
import { readers } from './readers'

/** What is wanted, and what its reader is given. */
export type ReaderOrder = [kind: keyof typeof readers, ...args: unknown[]]

// The PDF reader starts a thread of its own, for which it asks the window where it is.
Object.assign(globalThis, { window: globalThis })

answerPage(([kind, ...args]: ReaderOrder) => (readers[kind] as (...args: unknown[]) => unknown)(...args))
