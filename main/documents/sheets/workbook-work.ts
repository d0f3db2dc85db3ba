import { WorkbookText } from './edit-workbook'
import { toldFormulas } from './formulas/told-formulas'
import { workbookPage } from './workbook-page'
import { writeWorkbook } from './write-workbook'

/** A new file of a text, or one of the user's with what its text is to say from now on. */
export type WorkbookWork = ({ text: string } | { bytes: Uint8Array; before: string; after: string }) & {
  /** Their signs stand in the text. */
  pictures?: Parameters<typeof writeWorkbook>[1]
}

export interface WorkbookDone {
  bytes: Uint8Array
  /** What the model should know. */
  note: string
  /** How it will look. */
  page: string
  /** How lines of a comparison, each behind its sign, are read once their formulas are reckoned. */
  renewed: Map<string, string[]>
}

export async function doWorkbookWork(work: WorkbookWork): Promise<WorkbookDone> {
  const old = 'bytes' in work ? work.bytes : undefined
  const { file, note, changed, renewed } =
    'text' in work
      ? { ...(await writeWorkbook(work.text, work.pictures)), changed: [], renewed: new Map<string, string[]>() }
      : await rewriteWorkbook(work)
  const bytes = await file.bytes()
  const formulas = await toldFormulas([bytes, old])
  return { bytes, note: note + (formulas && ` ${formulas}.`), page: await workbookPage(bytes, changed, old), renewed }
}

async function rewriteWorkbook({ bytes, before, after, pictures }: Extract<WorkbookWork, { bytes: Uint8Array }>) {
  const book = await WorkbookText.open(Buffer.from(bytes), before)
  if (!book) throw new Error('no workbook')
  const file = await book.rewrite(after, pictures)
  return { file, note: book.note, changed: book.changed.map(({ name }) => name), renewed: book.renewed }
}
