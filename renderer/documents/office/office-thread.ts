import { type Language, setLanguage } from '../../../shared/texts/translate'
import { ClosedFile } from '../closed-file'
import { type DocumentText, readOffice } from './office-readers'

export interface OfficeOrder {
  /** The ending of its name. */
  kind: string
  bytes: Uint8Array
  enough: number | undefined
  language: Language
}

export type OfficeAnswer = DocumentText | { failure: string; isClosed: boolean }

addEventListener('message', async ({ data }: MessageEvent<OfficeOrder>) => {
  await setLanguage(data.language)
  postMessage(answerTo(data))
})

function answerTo({ kind, bytes, enough }: OfficeOrder): OfficeAnswer {
  try {
    return readOffice(kind, bytes, enough)
  } catch (error) {
    return { failure: error instanceof Error ? error.message : String(error), isClosed: error instanceof ClosedFile }
  }
}
