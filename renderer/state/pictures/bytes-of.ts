import { translate } from '../../../shared/texts/translate'

/** The browser tells only in English, and for programmers, that a file has gone since it was chosen. */
export async function bytesOf(file: Blob): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = await file.arrayBuffer().catch(() => {
    throw new Error(translate('它已被移走、删除或改动，请重新添加'))
  })
  return new Uint8Array(bytes)
}
