import { type Language, setLanguage } from '../../shared/texts/translate'
import { type DocumentKind, documentReaders } from './document-readers'

/** Reads one document beside the page, which goes on meanwhile. Answers null when it can't. */
export interface DocumentOrder {
  kind: DocumentKind
  bytes: Uint8Array
  language: Language
}

addEventListener('message', async ({ data }: MessageEvent<DocumentOrder>) => {
  await setLanguage(data.language)
  let content: unknown = null
  try {
    content = documentReaders[data.kind](data.bytes)
  } catch (error) {
    console.warn('unreadable document', error)
  }
  postMessage(content)
})
