import { useEffect, useState } from 'react'
import { getLanguage } from '../../shared/texts/translate'
import type { DocumentKind, DocumentReading } from './document-readers'
import type { DocumentOrder } from './document-worker'

/** Undefined while a document is read. */
export function useDocument<Kind extends DocumentKind>(kind: Kind, bytes: Uint8Array) {
  const [reading, setReading] = useState<DocumentReading<Kind>>()
  useEffect(() => {
    const worker = new Worker(new URL('./document-worker.ts', import.meta.url), { type: 'module' })
    worker.addEventListener('message', ({ data }) => {
      setReading(data)
      worker.terminate()
    })
    worker.addEventListener('error', () => setReading({})) // out of memory, for one
    worker.postMessage({ kind, bytes, language: getLanguage() } satisfies DocumentOrder)
    return () => worker.terminate()
  }, [kind, bytes])
  return reading
}
