import { numberBetween } from '../../../../shared/basics/values'
import { type ContentPart, textPart } from '../../../../shared/models/provider-messages'
import { translate } from '../../../../shared/texts/translate'
import type { ToolResult } from '../../../../shared/tools/tool'
import { readForModel } from '../../disk/guarded-file'
import { statOf } from '../../disk/stat-of'
import { type FileToolContext, looked } from '../../file-tool'
import { onOneLine } from '../../on-one-line'

const largestPdf = 80 * 1024 * 1024
const usualPages = 3
const mostPages = 10

/**
 * A PDF whose text can't be had, which is so with scans: the model sees the pages that `offset` and `limit` ask for. `why`
 * is the reason, and thrown where it can't see them either.
 */
export async function lookAtPdf(
  path: string,
  args: Record<string, unknown>,
  context: FileToolContext,
  why: unknown,
): Promise<ToolResult> {
  const { see, drawPdfPage, signal } = context
  const info = await statOf(path)
  if (!see || !drawPdfPage || !info || info.size > largestPdf) throw why
  const file = { key: `${path} ${info.size} ${info.mtimeNs}`, bytes: await readForModel(path, context, largestPdf) }
  const first = numberBetween(args.offset, 1, 1, Number.MAX_SAFE_INTEGER)
  const wanted = numberBetween(args.limit, usualPages, 1, mostPages)
  const look: ContentPart[] = []
  let [page, pages] = [first, first]
  for (; page <= pages && page < first + wanted; page++) {
    const drawn = await drawPdfPage(file, page, signal).catch(error => {
      throw page > 1 ? error : why // there may be no such page, or it is no PDF at all
    })
    pages = drawn.pages
    const picture = await see(drawn.png)
    if (picture) look.push(textPart(`${onOneLine(path)}, page ${page} of ${pages}`), picture)
  }
  const shown = translate(
    '页面画在下面：{0}（第 {1}-{2} 页，共 {3} 页；offset 和 limit 在这里按页算）',
    path,
    first,
    page - 1,
    pages,
  )
  return { ...looked(translate('这个 PDF 的文字提取不出来。') + shown, { op: 'read', path }), look }
}
