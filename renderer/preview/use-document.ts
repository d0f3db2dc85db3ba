import { useEffect, useState } from 'react'
import { getLanguage } from '../../shared/texts/translate'
import type { DocumentContent, DocumentKind } from './document-readers'
import type { DocumentOrder } from './document-worker'

/** Undefined while a document is read, null when it can't be. */
export function useDocument<Kind extends DocumentKind>(kind: Kind, bytes: Uint8Array) {
  const [content, setContent] = useState<DocumentContent<Kind> | null>()
  useEffect(() => {
    const worker = new Worker(new URL('./document-worker.ts', import.meta.url), { type: 'module' })
    worker.addEventListener('message', ({ data }) => {
      setContent(data)
      worker.terminate()
    })
    worker.addEventListener('error', () => setContent(null)) // out of memory, for one
    worker.postMessage({ kind, bytes, language: getLanguage() } satisfies DocumentOrder)
    return () => worker.terminate()
  }, [kind, bytes])
  return content
}
