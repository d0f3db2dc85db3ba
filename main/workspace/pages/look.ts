import { basename, extname } from 'node:path'
import { numberBetween } from '../../../shared/basics/values'
import { type ContentPart, textPart } from '../../../shared/models/provider-messages'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import { decodeTextBytes } from '../../shell/disk/text-encoding'
import { contentHashOf } from '../disk/content-hash'
import { readForModel } from '../disk/guarded-file'
import { statOf } from '../disk/stat-of'
import { type FileToolContext, looked } from '../file-tool'
import { onOneLine } from '../on-one-line'
import { screen, withFolderPage } from './folder-page'

const largestPdf = 80 * 1024 * 1024
const usualPages = 3
const mostPages = 10

/** Draws one page, counted from 1, and says how many there are. */
type Draw = (page: number) => Promise<{ picture: Uint8Array; pages: number }>

interface Drawn {
  look: ContentPart[]
  first: number
  last: number
  pages: number
}

/** The pages that `offset` and `limit` ask for, as the model gets them. */
async function drawPages(path: string, args: Record<string, unknown>, see: See, draw: Draw): Promise<Drawn> {
  const first = numberBetween(args.offset, 1, 1, Number.MAX_SAFE_INTEGER)
  const wanted = numberBetween(args.limit, usualPages, 1, mostPages)
  const look: ContentPart[] = []
  let [page, pages] = [first, first]
  for (; page <= pages && page < first + wanted; page++) {
    const drawn = await draw(page)
    const picture = await see(drawn.picture)
    pages = drawn.pages
    if (picture) look.push(textPart(`${onOneLine(path)}, page ${page} of ${pages}`), picture)
  }
  return { look, first, last: page - 1, pages }
}

type See = NonNullable<FileToolContext['see']>

function shown(path: string, { look, first, last, pages }: Drawn, note = ''): ToolResult {
  const text = translate(
    '页面画在下面：{0}（第 {1}-{2} 页，共 {3} 页；offset 和 limit 在这里按页算）',
    path,
    first,
    last,
    pages,
  )
  return { ...looked(note + text, { op: 'read', path }), look }
}

const blind = (path: string) => new ToolInputError(translate('当前模型看不了图片：{0}', path))

/**
 * `why`: its text could not be had, which is so with scans. `print` is what another file looks like on paper, and `note`
 * ends what is said of it.
 */
export async function lookAtPdf(
  path: string,
  args: Record<string, unknown>,
  context: FileToolContext,
  { why, print, note = '' }: { why?: unknown; print?: Uint8Array; note?: string } = {},
): Promise<ToolResult> {
  const { see, drawPdfPage, signal } = context
  if (!see || !drawPdfPage) throw why ?? blind(path)
  const info = await statOf(path)
  if (!info || info.size > largestPdf) throw why ?? new ToolInputError(translate('文件太大，画不出来：{0}', path))
  const bytes = print ?? (await readForModel(path, context, largestPdf))
  const file = { key: print ? contentHashOf(print) : `${path} ${info.size} ${info.mtimeNs}`, bytes }
  const drawn = await drawPages(path, args, see, async page => {
    const { png, pages } = await drawPdfPage(file, page, signal).catch(error => {
      throw page > 1 ? error : (why ?? error) // there may be no such page, or it is no PDF at all
    })
    return { picture: png, pages }
  })
  const pages = shown(path, drawn, why ? translate('这个 PDF 的文字提取不出来。') : '')
  return { ...pages, text: pages.text + note }
}

/** A PDF that has just been made: how many pages it has, and the first ones for a model that sees. */
export async function proofOf(
  path: string,
  bytes: Uint8Array,
  { see, drawPdfPage, signal }: FileToolContext,
  args: { offset?: number; limit?: number } = {},
): Promise<Pick<Drawn, 'look' | 'pages'>> {
  if (!drawPdfPage) return { look: [], pages: 0 }
  const file = { key: contentHashOf(bytes), bytes }
  const draw: Draw = async page => {
    const { png, pages } = await drawPdfPage(file, page, signal)
    return { picture: png, pages }
  }
  return drawPages(path, see ? args : { limit: 1 }, see ?? (async () => null), draw)
}

/** How many pages a Word file has, and the last one, which may hold no more than a name. */
export async function lastPageOf(path: string, print: Uint8Array, context: FileToolContext) {
  const first = await proofOf(path, print, context, { limit: 1 })
  return first.pages > 1 ? proofOf(path, print, context, { offset: first.pages }) : first
}

/** What the user's browser would show, a screen at a time. */
export async function lookAtWebPage(
  path: string,
  bytes: Uint8Array,
  args: Record<string, unknown>,
  context: FileToolContext,
): Promise<ToolResult> {
  const { see } = context
  if (!see) throw blind(path)
  const isDrawing = extname(path).toLowerCase() === '.svg'
  const page = isDrawing
    ? { html: `<img src="${encodeURIComponent(basename(path))}">`, path: `${path}.html` }
    : { html: decodeTextBytes(bytes), path }
  return withFolderPage(page, context, async (drawn, missing) => {
    const height = await drawn.run('document.documentElement.scrollHeight', { isolated: true }).catch(() => 0)
    const pages = Math.max(1, Math.ceil(Number(height) / screen.height) || 1)
    const found = await drawPages(path, args, see, async number => {
      const top = (Math.min(number, pages) - 1) * screen.height
      await drawn.run(`scrollTo({ top: ${top}, behavior: 'instant' })`, { isolated: true })
      return { picture: await drawn.photograph({ jpeg: 85 }), pages }
    })
    const result = shown(path, found)
    return { ...result, text: `${result.text}${translate('。这里不运行脚本，也不联网')}${unshown(missing)}` }
  })
}

/** Ends a sentence. */
export function unshown(missing: string[]): string {
  if (missing.length === 0) return ''
  return translate('。没能显示：{0}', missing.slice(0, 10).map(onOneLine).join(translate('、')))
}
