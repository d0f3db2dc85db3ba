import { type Language, setLanguage } from '../../shared/texts/translate'
import { type DocumentKind, readForPreview } from './document-readers'

/** Reads one document beside the page, which goes on meanwhile. Answers a `DocumentReading`. */
export interface DocumentOrder {
  kind: DocumentKind
  bytes: Uint8Array
  language: Language
}

addEventListener('message', async ({ data }: MessageEvent<DocumentOrder>) => {
  await setLanguage(data.language)
  postMessage(readForPreview(data.kind, data.bytes))
})
