import type { PdfStamp, TextEdit } from '../../../shared/slides/jobs'
import { translate } from '../../../shared/texts/translate'
import type { DiffRow } from '../../../shared/workspace'
import type { FileToolContext } from '../files/file-tool'
import { ToolInputError } from '../tool-failure'
import { screen, withFolderPage } from './folder-page'
import { pagesNamed, refusePdf } from './pdf-pages'

/** HTML that is put over pages: "#2", or all of them. */
export const isOverlay = ({ find, replace }: TextEdit) =>
  /^\s*(?:#[\d\s,-]+)?$/.test(find) && /<[a-z][^<>]*>/i.test(replace)

/** What can change in a PDF that stays as it is: the fields of a form, and what lies over its pages. */
export async function editPdf(
  path: string,
  bytes: Uint8Array,
  edits: TextEdit[],
  context: FileToolContext,
): Promise<{ bytes: Uint8Array; diff: DiffRow[] }> {
  const { fillPdfForm, signal } = context
  const words = edits.filter(edit => !isOverlay(edit))
  const filled =
    words.length > 0 ? await fillPdfForm?.(bytes, words, signal).catch(refusePdf(path)) : { bytes, changes: [] }
  if (!filled) {
    throw new ToolInputError(
      translate(
        '{0} 不是表单，里面的字不能直接改：用 HTML 重新写一份。要在页面上盖东西（水印、签名、页码），find 写 "#2"（第 2 页；留空是每一页），replace 写盖上去的 HTML，其中 {page} 是页码',
        path,
      ),
    )
  }
  const row = (t: '-' | '+', key: string, value: string) => ({ t, s: `${key}: ${value}` })
  const diff = filled.changes.flatMap(({ key, from, to }) => [
    ...(from ? [row('-', key, from)] : []),
    row('+', key, to),
  ])
  let made = filled.bytes
  for (const { find, replace } of edits.filter(isOverlay)) {
    made = await withOverlay({ path, bytes: made }, find, replace, context)
    diff.push(row('+', find.trim() || '#1-', replace.replace(/<[^<>]*>/g, ' ').trim() || '▣'))
  }
  return { bytes: made, diff }
}

/** More would take minutes. */
const mostPages = 200
const pixelsToPoint = 96 / 72
/** Of a photograph to a pixel of the page: as sharp as paper shows it. */
const sharpness = 2

async function withOverlay(
  { path, bytes }: { path: string; bytes: Uint8Array },
  asked: string,
  html: string,
  context: FileToolContext,
): Promise<Uint8Array> {
  const { pdfPageSizes, stampPdf, signal } = context
  const sizes = await pdfPageSizes?.(bytes, signal).catch(refusePdf(path))
  if (!sizes || !stampPdf) throw new Error('no window draws PDFs')
  const pages = pagesNamed(asked.replace('#', '') || '1-', sizes.length)
  if (pages.length === 0) throw new ToolInputError(`the PDF has ${sizes.length} pages`)
  if (pages.length > mostPages) throw new ToolInputError(translate('页数太多：一次最多 {0} 页', mostPages))
  // One for all pages of a size, unless it names the page.
  const sheets = new Map<string, { width: number; height: number; pages: number[] }>()
  for (const page of pages) {
    const { w = 0, h = 0 } = sizes[page - 1] ?? {}
    const size = { width: Math.round(w * pixelsToPoint), height: Math.round(h * pixelsToPoint) }
    const key = html.includes('{page}') ? `${page}` : `${size.width} ${size.height}`
    sheets.set(key, { ...size, pages: [...(sheets.get(key)?.pages ?? []), page] })
  }
  const style = `html, body { margin: 0; background: none } ::-webkit-scrollbar { display: none }
    .sheet { position: relative; overflow: hidden; transform: translate(0) }`
  const drawn = [...sheets.values()].map(
    ({ width, height, pages: [page] }) =>
      `<div class="sheet" style="width: ${width}px; height: ${height}px">${html.replaceAll('{page}', `${page}`)}</div>`,
  )
  const [first] = sheets.values()
  const stamps = await withFolderPage(
    { html: `<!doctype html><style>${style}</style>${drawn.join('')}`, path: 'overlay.html' },
    context,
    async photographed => {
      const stamps: PdfStamp[] = []
      let top = 0
      for (const { width, height, pages } of sheets.values()) {
        photographed.resize({ width, height })
        await photographed.run(`scrollTo({ top: ${top}, behavior: 'instant' })`, { isolated: true })
        stamps.push({ png: await photographed.photograph({ scale: sharpness }), pages })
        top += height
      }
      return stamps
    },
    { size: first ?? screen, transparent: true },
  )
  return stampPdf(bytes, stamps, signal)
}
