/*
 * Fills the fields of a PDF form and tells what changed. The context's own filler does the
 * writing; where there is none, or it returns nothing, an error says that the file is no form. Its
 * answer becomes the new bytes, a diff and a note on fields too small for their text.
 */
import type { TextEdit } from '../../../shared/slides/jobs'
import { translate } from '../../../shared/texts/translate'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import type { DiffRow } from '../../../shared/workspace'
import type { FileToolContext } from '../file-tool'
import { refusePdf } from './pdf-pages'

/** The fields of a form are all that can change in a PDF that stays as it is. */
export async function editPdf(
  path: string,
  bytes: Uint8Array,
  edits: TextEdit[],
  { fillPdfForm, signal }: FileToolContext,
): Promise<{ bytes: Uint8Array; diff: DiffRow[]; note: string }> {
  const filled = await fillPdfForm?.(bytes, edits, signal).catch(refusePdf(path))
  if (!filled) throw new ToolInputError(translate('{0} 不是表单，里面的字不能直接改：用 HTML 重新写一份', path))
  const row = (t: '-' | '+', key: string, value: string) => ({ t, s: `${key}: ${value}` })
  const changes = filled.changes.filter(({ from, to }) => from !== to)
  // A field that was empty has no old row: "" to "Ann" gives one "+".
  const diff = changes.flatMap(({ key, from, to }) => [...(from ? [row('-', key, from)] : []), row('+', key, to)])
  const full = filled.full.join(translate('、'))
  return { bytes: filled.bytes, diff, note: full && translate('。这些栏放不下这么多字，后面的看不到：{0}', full) }
}
