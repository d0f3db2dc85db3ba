/*
 * Lets a worker answer orders with the text that readOffice finds in their bytes.
 */
import { answerPage } from '../../kit/threads'
import { readOffice } from './office-readers'

export interface OfficeOrder {
  /** The ending of its name. */
  kind: string
  bytes: Uint8Array
  enough: number | undefined
}

answerPage(({ kind, bytes, enough }: OfficeOrder) => readOffice(kind, bytes, enough))
