import { dirname, extname, join, relative } from 'node:path'
import type { Answer } from '../../desktop'
import { lookUp } from '../../shared/basics/look-up'
import { contentTypeOf, heicToJpeg, type Program } from '../shell'
import { contentHashOf } from './disk/content-hash'
import { fileAt } from './disk/file-at'
import type { Found } from './disk/inner-files'

interface FolderPage {
  html: string
  /** Where it lies, or will lie: its own paths go out from there. */
  path: string
}

/** What serves pages, and makes their pictures light. */
type PageHost = Pick<Program, 'previews'> & { platform: Pick<Program['platform'], 'pictures'> }

/** Of a picture's file, before it is made light. */
const largestPart = 200 * 1024 * 1024

/**
 * The page may be anybody's. It runs nothing, and loads only pictures, fonts and styles of the open folders. Links that the
 * user clicks open outside.
 */
const policy =
  "sandbox allow-popups allow-popups-to-escape-sandbox; default-src 'none'; img-src 'self' data:; style-src 'self' 'unsafe-inline'; font-src 'self' data:"

/**
 * Serves a page with the files of the open folders that it names, until it is taken back. `isFresh` tells whether those
 * files are still as they were served.
 */
export function servePage(page: FolderPage, folders: readonly string[], { previews, platform }: PageHost) {
  const own = pathInAddress(page.path)
  const served = new Map<string, string | undefined>()
  const site = previews.addSite(async path => {
    if (path === decodeURIComponent(own)) return pageAnswer(page)
    const found = await partFile(path, page, folders)
    served.set(path, hashOf(found))
    const answer = found && (await partAnswer(found, platform.pictures).catch(() => null)) // it may be no picture
    return answer ?? { status: 404 }
  })
  const isFresh = async () => {
    for (const [path, hash] of served) if (hashOf(await partFile(path, page, folders)) !== hash) return false
    return true
  }
  return { address: site.address + own, end: site.end, isFresh }
}

const hashOf = (file: Found | null) => file?.bytes && contentHashOf(file.bytes)

function pageAnswer({ html, path }: FolderPage): Answer {
  const headers = {
    'Content-Type': 'text/html; charset=utf-8',
    'Cache-Control': 'no-store',
    'Content-Security-Policy': policy,
    'X-DNS-Prefetch-Control': 'off',
    // Where a page names no language, browsers may give Chinese its Japanese shapes.
    ...(/\p{Script=Han}/u.test(html) && !/[\u3040-\u30ff\uac00-\ud7af]/.test(html) && { 'Content-Language': 'zh-CN' }),
  }
  const body = withStyle(withPlainSizes(withPlainPaths(html)), facesFor(html).join('\n'))
  return { status: 200, headers, body: isLetter(path) ? onPaper(body) : body }
}

/** Word opens web pages under this name. */
const isLetter = (path: string) => extname(path).toLowerCase() === '.doc'

/** As wide as the paper, and smaller in a narrow window. Word puts margins around what names none. */
function onPaper(html: string): string {
  const share = 'tan(atan2(100vw - 16px, 21cm))' // beside a scroll bar. Older browsers divide no lengths.
  const sheet = `@media screen { html { width: 21cm; margin: 0 auto; zoom: min(1, ${share}) } }`
  return withStyle(html, `${sheet} body { margin: 0; padding: 1.5cm }`)
}

/** What the page itself says counts more. Before its doctype, a style would have it drawn by the rules of old. */
function withStyle(html: string, style: string): string {
  return html.replace(/^(?:\s|<!--.*?-->|<\?.*?>)*(?:<!doctype[^>]*>)?/is, start => `${start}<style>${style}</style>`)
}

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

/** Paths with a drive or `file:` before them would lead away from the site. */
function withPlainPaths(html: string): string {
  return html.replace(/(\b(?:src|href)\s*=\s*["']?|\burl\(\s*["']?)(?:file:\/*|(?=[a-z]:[\\/]))/gi, '$1/')
}

const chineseSizes: Record<string, number> = {
  ...{ 初号: 42, 小初: 36, 一号: 26, 小一: 24, 二号: 22, 小二: 18, 三号: 16, 小三: 15 },
  ...{ 四号: 14, 小四: 12, 五号: 10.5, 小五: 9, 六号: 7.5, 小六: 6.5 },
}

/** "小四" is a size to Chinese writers and to Word, but not to browsers. */
function withPlainSizes(html: string): string {
  return html.replace(/(\bfont-size\s*:\s*)([初一二三四五六小号]{2,3})/g, (written, before, name) => {
    const points = lookUp(chineseSizes, name.replace(/^(小.)号$/, '$1'))
    return points ? `${before}${points}pt` : written
  })
}

/** As the browser writes it too. */
function pathInAddress(path: string): string {
  const written = encodeURI(path.replaceAll('\\', '/')).replace(/[?#]/g, encodeURIComponent)
  return new URL(`http://site${written.replace(/^(?!\/)/, '/')}`).pathname
}

/** Its path may go out from the page, or like those of our tools from the first folder. */
async function partFile(asked: string, page: FolderPage, folders: readonly string[]): Promise<Found | null> {
  const path = asked.replace(/^\/(?=[a-z]:)/i, '')
  const [folder, root = ''] = [dirname(page.path), folders[0]]
  for (const place of [path, join(folder, path), join(root, path), join(root, relative(folder, path))]) {
    const found = await fileAt(place, { roots: folders, mode: 'full' }, largestPart).catch(() => null) // it may lie elsewhere
    if (found) return found
  }
  return null
}

/** Sharp on any screen; more would only make the page slow. */
const largestSide = 3600
const heavy = 3 * 1024 * 1024

async function partAnswer({ bytes, ext }: Found, pictures: PageHost['platform']['pictures']): Promise<Answer | null> {
  const type = contentTypeOf(ext)
  const headers = { 'Access-Control-Allow-Origin': '*', 'Cache-Control': 'no-store' } // the page has no origin of its own
  if (/^(?:font|text\/css|image\/svg)/.test(type)) {
    return { status: 200, headers: { ...headers, 'Content-Type': type }, body: Buffer.from(bytes) }
  }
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
