import { WorkbookText } from './edit-workbook'
import { toldFormulas } from './formulas/told-formulas'
import { workbookPage } from './workbook-page'
import { writeWorkbook } from './write-workbook'

/** A new file of a text, or one of the user's with what its text is to say from now on. */
export type WorkbookWork = { text: string } | { bytes: Uint8Array; before: string; after: string }

export interface WorkbookDone {
  bytes: Uint8Array
  /** What the model should know. */
  note: string
  /** How it will look. */
  page: string
}

export async function doWorkbookWork(work: WorkbookWork): Promise<WorkbookDone> {
  if ('text' in work) {
    const { file, note } = await writeWorkbook(work.text)
    const bytes = await file.bytes()
    const formulas = await toldFormulas(bytes)
    return { bytes, note: note + (formulas && ` ${formulas}.`), page: await workbookPage(bytes) }
  }
  const book = await WorkbookText.open(Buffer.from(work.bytes), work.before)
  if (!book) throw new Error('no workbook')
  const bytes = await (await book.rewrite(work.after)).bytes()
  return { bytes, note: book.note, page: await workbookPage(bytes) }
}
