import { basename, extname } from 'node:path'
import { fileFacts, fileKind, isDocument, isWebPage } from '../../../shared/formats/file-kinds'
import { looksBinary } from '../../../shared/formats/older-encoding'
import { pagesInTiff } from '../../../shared/formats/tiff'
import { escapeXml } from '../../../shared/office/write-xml'
import { runsLeftwards } from '../../../shared/slides/paragraphs'
import { tablesIn, withSeparator } from '../../../shared/tables/read-tables'
import { translate } from '../../../shared/texts/translate'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import { formulasAsText } from '../../documents'
import { heicToJpeg, probeMedia } from '../../shell'
import { decodeTextBytes } from '../../shell/disk/text-encoding'
import { textIn } from '../disk/document-text'
import type { FileToolContext } from '../file-tool'
import { withCellPictures } from '../files/make/fit-picture'
import { tableFile } from '../tables/table-file'
import { resolveToolPath } from '../tool-path'
import { workOnFile } from '../work-on-file'
import { convertOffice } from './convert-office'
import { cutWords } from './cut-words'
import { a4, type FolderPage, type Printed, type ShownPdfs, withFolderPage } from './folder-page'
import { withFormulas } from './formulas'
import { isMadeOfText } from './page-source'
import { wordFile } from './word-file'

/** HTML on paper, A4 unless its `@page` names another size. */
export async function printPage(
  page: FolderPage,
  context: FileToolContext,
  pdfs: ShownPdfs = new Map(),
): Promise<Printed> {
  const printed = await withFolderPage(page, { ...context, pdfs }, async (drawn, missing) => {
    const title = JSON.stringify(basename(page.path, extname(page.path)))
    // Without a title the file would be named after the page's address. Links to it would tell where the folder lies.
    const script = `document.title ||= ${title}
      for (const link of [...document.links])
        if (link.host === location.host && !link.getAttribute('href').startsWith('#')) link.removeAttribute('href')`
    await drawn.run(script, { isolated: true })
    const bytes = await drawn.print({ paper: a4 })
    return { bytes, missing, note: await cutWords(drawn, bytes, context) }
  })
  if (!context.placePdfPages) return printed
  const shown = [...pdfs.values()].filter(({ pages }) => pages.length > 0)
  return { ...printed, bytes: await context.placePdfPages(printed.bytes, shown, context.signal) }
}

/** What a model wrote to be printed, or for Word. */
export async function pageOf(html: string, path: string, context: FileToolContext): Promise<FolderPage> {
  if (/\.xlsx$/i.test(path)) {
    const { next, pictures } = await withCellPictures({ path, old: '', next: html }, '', context)
    return { html: next, path, pictures }
  }
  if (!/<[a-z][^<>]*>/i.test(html) || html.startsWith('%PDF')) {
    throw new ToolInputError(translate('要生成 {0}，content 请写成 HTML', extname(path)))
  }
  const isWhole = /^\s*<!doctype/i.test(html) // without it, browsers draw a page by the rules of old
  return { html: await withFormulas(inItsDirection(isWhole ? html : `<!doctype html>${html}`)), path }
}

/** Models forget to say that a letter in Hebrew or Arabic runs from the right. Who names a direction is followed. */
function inItsDirection(html: string): string {
  const words = html.replace(/<style.*?<\/style>|<[^>]*>|&\w+;/gis, ' ')
  if (/<(?:html|body)\b[^>]*\sdir\b|\brtl\b/i.test(html) || !runsLeftwards(words)) return html
  const whole = /<html\b/i.test(html)
  return whole ? html.replace(/<html\b/i, '$& dir="rtl"') : html.replace(/^\s*<!doctype[^>]*>/i, '$&<html dir="rtl">')
}

/** What a page becomes under a name with this ending, and a table under that of an Excel file. */
export async function printAs(
  ending: string,
  page: FolderPage,
  context: FileToolContext,
  pdfs?: ShownPdfs,
): Promise<Printed> {
  if (/^\.xlsx$/i.test(ending)) {
    const { page: html, ...made } = await workOnFile(
      'doWorkbookWork',
      { text: page.html, pictures: page.pictures ?? [] },
      context.signal,
    )
    return { ...made, missing: formulasAsText(page.html), page: { html, path: page.path } }
  }
  return /^\.docx$/i.test(ending) ? wordFile(page, { ...context, pdfs }) : printPage(page, context, pdfs)
}

/** Null for what can't become such a file. `from` is an id, or the path of a file. */
export async function printFile(
  from: string,
  { bytes, ext }: { bytes: Uint8Array; ext: string },
  ending: string,
  context: FileToolContext,
): Promise<Printed | null> {
  const kind = fileKind(ext)
  const { holds, office } = fileFacts(ext) ?? {}
  if (isMadeOfText(ending) && kind === (ending === '.xlsx' ? 'table' : 'page')) {
    const text = decodeTextBytes(bytes)
    return printAs(
      ending,
      { html: ending === '.xlsx' ? withSeparator(text) : text, path: await resolveToolPath(from, context.roots) },
      context,
    )
  }
  if (ending === '.csv' && office === 'xlsx') return asCsv({ bytes, ext }, context)
  const isOther = ending !== `.${ext}` && !/m$/.test(ending) // a file for macros
  const isSibling = !!office && office === fileFacts(ending)?.office && isOther
  if (isSibling && holds === 'words' && isDocument(ending)) return asSibling({ bytes, ext }, ending, context)
  if (ending === '.pdf' && (holds === 'image' || holds === 'photo')) return printPicture(from, bytes, context)
  if (ending !== '.pdf' || holds !== 'words' || !office) return null
  const { signal } = context
  const word = kind === 'docx' ? bytes : office === 'docx' && (await convertOffice(bytes, [ext, 'docx'], signal))
  // Whoever gets the copy must not read in it what was changed.
  const accepted = word && (await workOnFile('acceptedWord', word, signal))
  const pdf =
    (ext === 'pptx' && (await context.printDeck?.(from))) ||
    (await convertOffice(accepted || bytes, [accepted ? 'docx' : ext, 'pdf'], signal))
  const note = accepted ? translate('。其中的修订都按已接受显示') : ''
  if (pdf) return { bytes: pdf, missing: [], note }
  const html = kind === 'docx' && (await context.wordToPrint?.(accepted || bytes))
  if (!html) return null
  const printed = await printPage({ html, path: await resolveToolPath(from, context.roots) }, context)
  return { ...printed, note: note + translate('。排版可能和 Word 里略有不同') }
}

/** An old file in the format of today, in which it can be changed, or back. Without LibreOffice it has only its text. */
async function asSibling(
  { bytes, ext }: { bytes: Uint8Array; ext: string },
  ending: string,
  context: FileToolContext,
): Promise<Printed> {
  const to = ending.slice(1)
  const converted = await convertOffice(bytes, [ext, to], context.signal)
  if (converted) return { bytes: converted, missing: [] }
  if (!isMadeOfText(ending))
    throw new ToolInputError(translate('没能存成 {0}：这要用 LibreOffice，这台电脑上可能没有', ending))
  const written = decodeTextBytes(bytes)
  const isText = !looksBinary(bytes)
  const isPage = to === 'docx' && isText && isWebPage(ext, written) // as letters for Word may be
  const text = isPage ? written : await textIn({ bytes, ext }, context)
  const html = isPage || to === 'xlsx' ? text : text.replace(/.+/g, line => `<p>${escapeXml(line)}</p>`)
  const made = await printAs(ending, { html, path: await resolveToolPath(`text${ending}`, context.roots) }, context)
  return isText ? made : { ...made, note: translate('。只有文字，原来的排版没有了：这台电脑上没有 LibreOffice') }
}

/** The first sheet that holds something, with the results of its formulas. */
async function asCsv(file: { bytes: Uint8Array; ext: string }, context: FileToolContext): Promise<Printed> {
  const sheets = tablesIn(`table.${file.ext}`, await textIn(file, context))
    .map(({ rows }) => rows.filter(row => row.some(Boolean)))
    .filter(rows => rows.length > 0)
  const rows = sheets[0]?.map(row => row.map(cell => cell.replaceAll('↵', '\n'))) ?? []
  const note = sheets.length > 1 ? translate('。只有第一张有内容的工作表') : ''
  return { bytes: tableFile(rows, context), missing: [], note }
}

/** Of a side: for its shape alone, no picture is made smaller. */
const mostPixels = 100_000

/** Alone on its page. Photos of papers are often photos of pages. */
async function printPicture(from: string, bytes: Uint8Array, context: FileToolContext): Promise<Printed> {
  const pictures = context.browser?.platform.pictures
  const shown =
    pictures &&
    ((await heicToJpeg(bytes, pictures)) ??
      (await pictures.lighten(bytes, mostPixels, Number.POSITIVE_INFINITY))?.bytes)
  const { w = 0, h = 0 } = probeMedia(shown ?? bytes) ?? {}
  const style = `@page { size: A4 ${w > h ? 'landscape' : 'portrait'}; margin: 0 }
    body { margin: 0 } img { display: block; width: 100vw; height: 100vh; object-fit: contain }`
  const html = `<!doctype html><style>${style}</style><img src="${encodeURIComponent(from)}">`
  const printed = await printPage({ html, path: await resolveToolPath('picture.html', context.roots) }, context)
  const pages = pagesInTiff(bytes)
  return pages > 1 ? { ...printed, note: ` ${translate('它有 {0} 页，这里只有第 1 页', pages)}` } : printed
}
