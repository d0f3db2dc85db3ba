import { basename, dirname, extname, join, posix, relative } from 'node:path'
import type { Answer, HiddenPage } from '../../../desktop'
import { ellipsize } from '../../../shared/basics/values'
import { within } from '../../../shared/pacing/within'
import type { ShownPdf } from '../../../shared/slides/jobs'
import { translate } from '../../../shared/texts/translate'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import { pointsOfChinese, type WorkbookWork } from '../../documents'
import { contentTypeOf, heicToJpeg, type Program, withDrawnCodes } from '../../shell'
import { contentHashOf } from '../disk/content-hash'
import { fileAt } from '../disk/file-at'
import type { FileToolContext } from '../file-tool'

/** What draws pages. */
export type PageHost = Pick<Program, 'previews'> & { platform: Pick<Program['platform'], 'hidden' | 'pictures'> }

export interface FolderPage {
  html: string
  /** Where it lies, or will lie: its own paths go out from there. */
  path: string
  /** Of an Excel file, which has their signs. */
  pictures?: WorkbookWork['pictures']
}

/** A page as a file. */
export interface Printed {
  bytes: Uint8Array
  /** What could not be shown in it. */
  missing: string[]
  /** What else there is to say. Ends a sentence. */
  note?: string
  /** A Word file as a PDF. */
  print?: Uint8Array
  /** What an Excel file looks like. */
  page?: FolderPage
}

/** The PDFs of which a page shows pages, by their paths from it. What is in it already is shown as it is there. */
export type ShownPdfs = Map<string, ShownPdf>

/** In inches. */
export const a4 = { width: 8.27, height: 11.69 }

/** As wide as most windows, and high enough for a whole sheet of paper. */
export const screen = { width: 1280, height: 1280 }

const drawnWithin = 60_000
/** Of a picture's file, before it is made light. */
const largestPart = 200 * 1024 * 1024

/**
 * The page may be anybody's. It runs nothing, and loads only pictures, fonts and styles, which `fileFor` chooses. Where
 * it is drawn for the model, its profile reaches neither the network nor this computer's ports, whatever the browser may
 * want to load beyond the policy. Links that the user clicks open outside.
 */
const policy =
  "sandbox allow-popups allow-popups-to-escape-sandbox; default-src 'none'; img-src 'self' data:; style-src 'self' 'unsafe-inline'; font-src 'self' data:"
const profile = { name: 'folder-page', proxy: 'offline' } as const

/** Where a page's files may come from. */
type PageFiles = Pick<FileToolContext, 'roots' | 'mode' | 'allowed' | 'fileOfChat' | 'browser'> &
  Partial<Pick<FileToolContext, 'drawPdfPage' | 'signal'>> & { pdfs?: ShownPdfs }

/**
 * Serves a page with the files that it names, until it is taken back. `missing` takes what is not found. `isFresh` tells
 * whether those files are still as they were served.
 */
export function servePage(page: FolderPage, files: PageFiles, missing = new Set<string>()) {
  const { browser } = files
  if (!browser) throw new Error('no browser')
  const own = pathInAddress(page.path)
  const served = new Map<string, string | undefined>()
  const site = browser.previews.addSite(async path => {
    if (path === decodeURIComponent(own)) return pageAnswer(page)
    const answer = await fileFor(path, page, files, bytes => served.set(path, hashOf(bytes))).catch(() => null)
    if (!answer && path !== '/favicon.ico') missing.add(path)
    return answer ?? { status: 404 }
  })
  const isFresh = async () => {
    for (const [path, hash] of served) {
      const now = await partFile(withoutPage(path), page, files).catch(() => null)
      if (hashOf(now?.bytes) !== hash) return false
    }
    return true
  }
  return { address: site.address + own, end: site.end, isFresh }
}

const hashOf = (bytes: Uint8Array | undefined) => bytes && contentHashOf(bytes)

/**
 * Opens a page as the user's own browser would show it. `missing` names what it could not load, and `partAt` gives what it
 * has from an address.
 */
export async function withFolderPage<Result>(
  { html, path }: FolderPage,
  context: FileToolContext & Pick<PageFiles, 'pdfs'>,
  use: (
    drawn: HiddenPage,
    missing: string[],
    partAt: (address: string) => Promise<Uint8Array | null>,
  ) => Promise<Result>,
): Promise<Result> {
  const { browser, signal } = context
  if (!browser) throw new Error('no browser')
  const drawn = await browser.platform.hidden.open({ kind: 'folder-page', profile, size: screen, stayOn: true })
  const missing = new Set<string>()
  const page = { html: await withDrawnCodes(html), path }
  const served = servePage(page, context, missing)
  const partAt = async (address: string) => {
    const part = await fileFor(decodeURIComponent(new URL(address).pathname), page, context)
    return part?.body instanceof Uint8Array ? part.body : null
  }
  try {
    const work = async () => {
      await drawn.load(served.address)
      for (const address of await unshownIn(drawn)) missing.add(address)
      return use(drawn, [...missing], partAt)
    }
    return await within(drawnWithin, work(), () => tooSlow(signal), signal)
  } finally {
    drawn.destroy()
    served.end()
  }
}

function tooSlow(signal: AbortSignal): never {
  signal.throwIfAborted()
  throw new ToolInputError(translate('页面太复杂，画不出来'))
}

function pageAnswer({ html, path }: FolderPage): Answer {
  const headers = {
    'Content-Type': 'text/html; charset=utf-8',
    'Cache-Control': 'no-store',
    'Content-Security-Policy': policy,
    'X-DNS-Prefetch-Control': 'off',
    // Where a page names no language, browsers may give Chinese its Japanese shapes.
    ...(/\p{Script=Han}/u.test(html) && !/[\u3040-\u30ff\uac00-\ud7af]/.test(html) && { 'Content-Language': 'zh-CN' }),
  }
  const body = withStyle(withPlainSizes(withPlainPaths(html)), [headings, ...facesFor(html)].join('\n'))
  return { status: 200, headers, body: isLetter(path) ? onPaper(body) : body }
}

/** Word opens web pages under this name. */
const isLetter = (path: string) => extname(path).toLowerCase() === '.doc'

/** As wide as the paper, and smaller in a narrow window. Word puts margins around what names none. */
export function onPaper(html: string, width = '21cm'): string {
  const share = `tan(atan2(100vw - 16px, ${width}))` // beside a scroll bar. Older browsers divide no lengths.
  const sheet = `@media screen { html { width: ${width}; margin: 0 auto; zoom: min(1, ${share}) } }`
  return withStyle(html, `${sheet} body { margin: 0; padding: 1.5cm }`)
}

/** What the page itself says counts more. Before its doctype, a style would have it drawn by the rules of old. */
function withStyle(html: string, style: string): string {
  return html.replace(/^(?:\s|<!--.*?-->|<\?.*?>)*(?:<!doctype[^>]*>)?/is, start => `${start}<style>${style}</style>`)
}

/** On paper none stands alone at the foot of a page. */
const headings = 'h1, h2, h3, h4, h5, h6 { break-after: avoid }'

/** Those of printed Chinese, which only Windows has, and what stands for them elsewhere: browsers take a plain one. */
const printedFaces: [names: string[], standIns: string[]][] = [
  [
    ['宋体', '新宋体', 'SimSun', 'NSimSun'],
    ['SimSun', 'Songti SC'],
  ],
  [
    ['仿宋', '仿宋_GB2312', 'FangSong'],
    ['FangSong', 'STFangsong'],
  ],
  [
    ['楷体', '楷体_GB2312', 'KaiTi'],
    ['KaiTi', 'Kaiti SC', 'AR PL UKai CN'],
  ],
]

function facesFor(html: string): string[] {
  return printedFaces.flatMap(([names, standIns]) =>
    names
      .filter(name => html.includes(name))
      .map(name => {
        const files = [name, ...standIns, 'Noto Serif CJK SC'].map(file => `local("${file}")`)
        return `@font-face { font-family: "${name}"; src: ${files.join(', ')} }`
      }),
  )
}

/** What follows "#" in an address stays in the browser. */
const pdfPages = /(\bsrc\s*=\s*["']?[^"'<>=]*?(?:\.pdf|\b[fw]\d+))#(?:page=)?(\d+)/gi

/** Paths with a drive or `file:` before them would lead away from the site. */
function withPlainPaths(html: string): string {
  return html
    .replace(pdfPages, '$1/page-$2')
    .replace(/(\b(?:src|href)\s*=\s*["']?|\burl\(\s*["']?)(?:file:\/*|(?=[a-z]:[\\/]))/gi, '$1/')
}

/** "小四" is a size to Chinese writers and to Word, but not to browsers. */
function withPlainSizes(html: string): string {
  return html.replace(/(\bfont-size\s*:\s*)([初一二三四五六小号]{2,3})/g, (written, before, name) => {
    const points = pointsOfChinese(name)
    return points ? `${before}${points}pt` : written
  })
}

/** As the browser writes it too. */
function pathInAddress(path: string): string {
  const written = encodeURI(path.replaceAll('\\', '/')).replace(/[?#]/g, encodeURIComponent)
  return new URL(`http://site${written.replace(/^(?!\/)/, '/')}`).pathname
}

const pageOfPdf = /^(.*(?:\.pdf|\/[fw]\d+))\/page-(\d+)$/i
const withoutPage = (asked: string) => asked.replace(pageOfPdf, '$1')

async function fileFor(
  asked: string,
  page: FolderPage,
  context: PageFiles,
  onRead?: (bytes: Uint8Array | undefined) => void,
): Promise<Answer | null> {
  const number = Number(pageOfPdf.exec(asked)?.[2])
  const { pdfs } = context
  const name = posix.relative(posix.dirname(decodeURIComponent(pathInAddress(page.path))), withoutPage(asked))
  const kept = pdfs?.get(name)
  const own = kept && { bytes: kept.bytes, ext: number ? 'pdf' : extname(name).slice(1) }
  const found = (number && own) || ((await partFile(withoutPage(asked), page, context)) ?? own)
  onRead?.(found?.bytes)
  if (!found) return null
  if (!number) {
    const answer = await partAnswer(found.bytes, found.ext, context)
    // As it is now: whoever tidies up may take it away, though the file that shows it is changed later.
    if (answer?.body instanceof Uint8Array) pdfs?.set(name, { bytes: answer.body, pages: [] })
    return answer
  }
  const { drawPdfPage, signal, browser } = context
  const file = { key: contentHashOf(found.bytes), bytes: found.bytes }
  const drawn = signal && (await drawPdfPage?.(file, number, signal))
  const jpeg = drawn && pdfs && (await browser?.platform.pictures.encode(drawn.png, 'jpeg', { most: heavy }))
  if (!jpeg) return drawn ? partAnswer(drawn.png, 'png', context) : null
  const shown = pdfs.get(name) ?? { bytes: found.bytes, pages: [] }
  if (!shown.pages.some(page => page.number === number)) shown.pages.push({ number, picture: jpeg.bytes })
  pdfs.set(name, shown)
  return partAnswer(jpeg.bytes, 'jpg', context)
}

/** Its path may go out from the page, or like those of our tools from the first folder; and an id is a file of the chat. */
export async function partFile(asked: string, page: FolderPage, files: PageFiles) {
  const { roots, fileOfChat } = files
  const path = asked.replace(/^\/(?=[a-z]:)/i, '')
  const [folder, root = ''] = [dirname(page.path), roots[0]]
  for (const place of [path, join(folder, path), join(root, path), join(root, relative(folder, path))]) {
    const found = await fileAt(place, files, largestPart).catch(() => null) // it may lie elsewhere
    if (found) return found
  }
  return /^[a-z]\d+$/i.test(basename(path)) ? fileOfChat(basename(path).toLowerCase()) : null
}

/** Sharp on paper of this size; more would only make a heavy file. */
const largestSide = 3600
const heavy = 3 * 1024 * 1024

async function partAnswer(bytes: Uint8Array, extension: string, { browser }: PageFiles): Promise<Answer | null> {
  const type = contentTypeOf(extension)
  const headers = { 'Access-Control-Allow-Origin': '*', 'Cache-Control': 'no-store' } // the page has no origin of its own
  if (/^(?:font|text\/css|image\/svg)/.test(type)) {
    return { status: 200, headers: { ...headers, 'Content-Type': type }, body: Buffer.from(bytes) }
  }
  const pictures = browser?.platform.pictures
  if (!pictures) return null
  const jpeg = await heicToJpeg(bytes, pictures)
  const light = await pictures.lighten(jpeg ?? bytes, largestSide, heavy)
  const mime = light?.mime ?? (jpeg ? 'image/jpeg' : type)
  if (!mime.startsWith('image/')) return null
  return {
    status: 200,
    headers: { ...headers, 'Content-Type': mime },
    body: Buffer.from(light?.bytes ?? jpeg ?? bytes),
  }
}

/** Addresses of pictures and styles that the page names and did not get. */
async function unshownIn(page: HiddenPage): Promise<string[]> {
  const script = `[...document.querySelectorAll('img, link[rel~=stylesheet]')]
    .filter(part => part.localName === 'img' ? !part.naturalWidth : !part.sheet)
    .map(part => new URL(part.src || part.href))
    .map(({ origin, pathname, href }) => origin === location.origin ? decodeURIComponent(pathname) : href)`
  const found = await page.run(script, { isolated: true }).catch(() => []) // its own names may hide those of the document
  return Array.isArray(found) ? found.map(address => ellipsize(String(address), 200)) : []
}
