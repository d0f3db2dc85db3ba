import type { PDFDocumentProxy } from 'pdfjs-dist'
import { translate } from '../../shared/texts/translate'
import { ClosedFile } from './closed-file'
import { inReadingOrder } from './pdf-direction'
import { type FormField, formFields, formHint, withFields } from './pdf-form'
import type { TextBudget } from './text-budget'

/** Files of the PDF reader: character maps, fonts and decoders. */
const files = new URL('/pdf/', location.href).href

/** What the reader's errors mean, by their name. */
const reasons: Record<string, string> = {
  PasswordException: '这个 PDF 有密码保护',
  InvalidPDFException: '文件已损坏',
}

/** In pixels, of one on a page; larger ones are left out. Drawn, it takes a gigabyte, however small the file is. */
const largestPicture = 100_000_000

/** Opens a PDF to read or draw. The caller ends it with `destroy`. */
export async function loadPdf(bytes: Uint8Array): Promise<PDFDocumentProxy> {
  const [pdfjs, worker] = await Promise.all([import('pdfjs-dist'), import('pdfjs-dist/build/pdf.worker.min.mjs?url')])
  pdfjs.GlobalWorkerOptions.workerSrc = worker.default
  drawDots()
  const options = {
    data: bytes.slice(), // the reader takes the bytes away
    isEvalSupported: false,
    maxImageSize: largestPicture,
    ...(typeof document === 'undefined' && { useWorkerFetch: true }), // else it asks the document whether it can
    cMapUrl: `${files}cmaps/`,
    cMapPacked: true,
    standardFontDataUrl: `${files}standard_fonts/`,
    wasmUrl: `${files}wasm/`,
    iccUrl: `${files}iccs/`,
  }
  const loading = pdfjs.getDocument(options)
  try {
    return await loading.promise
  } catch (error) {
    await loading.destroy() // its worker would stay
    const reason = error instanceof Error && reasons[error.name]
    throw reason ? new ClosedFile(translate(reason), { cause: error }) : error
  }
}

/** A PDF draws dots as lines without length, which a canvas leaves out. The reader gives it a path for each. */
function drawDots(): void {
  const Path = globalThis.Path2D
  if (!Path || 'hasDots' in Path) return
  globalThis.Path2D = class extends Path {
    static readonly hasDots = true
    private last = [Number.NaN, Number.NaN]
    override moveTo(x: number, y: number): void {
      super.moveTo(x, y)
      this.last = [x, y]
    }
    override lineTo(x: number, y: number): void {
      super.lineTo(x === this.last[0] && y === this.last[1] ? x + 0.001 : x, y)
      this.last = [x, y]
    }
  }
}

/** In characters. Of pages without words there may be millions, in a file of 3 kB. */
const pageWeight = 100

export async function pdfText(
  bytes: Uint8Array,
  budget: TextBudget,
): Promise<{ text: string; pages: number; stopped: boolean }> {
  const pdf = await loadPdf(bytes)
  try {
    const fields = await formFields(pdf)
    const texts: string[] = []
    while (texts.length < pdf.numPages && !budget.isSpent) {
      const text = await pageText(pdf, texts.length + 1, fields)
      budget.take(text.length + pageWeight)
      texts.push(text.trim())
    }
    if (!texts.some(Boolean)) throw new Error(translate('这个 PDF 没有可提取的文字（可能是扫描件）'))
    const labels = await pageLabels(pdf)
    const marked = texts.map((page, i) => {
      const words = page || translate('[这一页没有文字：是空白页，或者是扫描的图片]') // behind a library's cover sheet all are
      return labels?.[i] && labels[i] !== `${i + 1}`
        ? translate('--- 第 {0} 页（印着 {1}） ---\n{2}', i + 1, labels[i], words)
        : translate('--- 第 {0} 页 ---\n{1}', i + 1, words)
    })
    const text = marked.join('\n\n')
    return {
      text: fields.some(({ isLocked }) => !isLocked) ? `${formHint}\n${text}` : text,
      pages: pdf.numPages,
      stopped: texts.length < pdf.numPages,
    }
  } finally {
    await pdf.destroy()
  }
}

/** A file of 3 kB may claim millions of pages. */
const mostLabels = 10_000

/** The numbers that are printed on the pages, where the file tells them: people mean these. */
export async function pageLabels(pdf: PDFDocumentProxy): Promise<string[] | null> {
  if (pdf.numPages > mostLabels) return null
  const labels = await pdf.getPageLabels().catch(() => null) // the pages may be sound all the same
  return labels?.map(label => (/^[\p{L}\p{N} .-]{1,20}$/u.test(label) ? label : '')) ?? null
}

/** By their place from U+2E80 on: the characters that look like the parts of characters which stand there. */
const wholeCharacters = [
  ...' 厂乛乚乙亻冂 刀刂卜㔾小小兀尣尢 巳幺彑 忄心扌攵 旡日月歺母民氵氺灬爫爫丬牛犭王 目示礻 糹纟罓罒㓁冗 羊  耂肀聿肉 艹艹艹虎衤覀西见角 讠贝 ',
  ...'车辶辶辶邑钅長镸长门 阝雨青韦页风飞食 飠饣 马骨鬼鱼鸟卤麦黄黾斉齐歯齿竜龙龜亀龟',
]

/** What LaTeX's fonts have at places that no text uses. */
const latexCharacters: Record<string, string> = {
  '\x10': '“',
  '\x11': '”',
  '\x15': '–',
  '\x16': '—',
  '\x1b': 'ff',
  '\x1c': 'fi',
  '\x1d': 'fl',
  '\x1e': 'ffi',
  '\x1f': 'ffl',
}

/**
 * Browsers write a part of characters ("⻋") into a PDF where its drawing is that of a whole one ("车"): nobody would find
 * it, and no name copied from there would match. Where LaTeX drew the letters as pictures, a PDF tells no more of them
 * than their place in the font: "different" lost its "ff", and "1–3" was 13.
 */
export function withWholeCharacters(text: string): string {
  return text
    .replace(/[\u2e80-\u2fd5]/g, part => wholeCharacters[part.charCodeAt(0) - 0x2e80]?.trim() || part.normalize('NFKC'))
    .replace(/[\x10-\x1f]/g, place => latexCharacters[place] ?? place)
}

async function pageText(pdf: PDFDocumentProxy, number: number, fields: FormField[]): Promise<string> {
  const page = await pdf.getPage(number)
  const { items } = await page.getTextContent()
  const words = inReadingOrder(items.filter(item => 'str' in item))
  return withWholeCharacters(withFields(words, fields, number - 1).join(''))
}
