import { extname, isAbsolute, join, relative } from 'node:path'
import type { Answer, Platform, SchemeRequest } from '../../../desktop'
import { previewSandbox } from '../../../shared/basics/addresses'
import { decodePercent } from '../../../shared/basics/values'
import type { AttachmentStore } from '../data/attachments/attachment-store'
import { contentTypeOf } from '../media/content-types'
import { expiredArtifact } from './artifacts'
import type { CapturePictures } from './capture-pictures'
import type { Previews } from './previews'
import type { SiteIcons } from './site-icons'

interface SchemeServices {
  platform: Pick<Platform, 'schemes' | 'net'>
  appDir: string
  attachments: AttachmentStore
  captures: CapturePictures
  previews: Previews
  siteIcons: SiteIcons
}

/** Answers what pages load: their own files, stored attachments, previews of model-written pages, icons of web sites. */
export function serveSchemes({ platform, appDir, attachments, captures, previews, siteIcons }: SchemeServices): void {
  const { schemes } = platform
  schemes.handle('app', ({ url }) => {
    const capture = url.pathname.match(/^\/__capture\/([\w-]+)$/)?.[1]
    if (capture) return captures.answer(capture)
    // The build names these files by their content. Kept, the browser need not compile them again at every start.
    const kept = url.pathname.startsWith('/assets/') && { 'Cache-Control': 'max-age=31536000, immutable' }
    return fileIn(join(appDir, 'renderer'), url, '/index.html', kept || {})
  })
  schemes.handle('zivel-file', ({ url }) => {
    const path = attachments.attachmentPath(pathIn(url).replace(/^\/+/, ''))
    // The browser's own copy would outlive the chat.
    return path ? file(path, { 'Cache-Control': 'no-store' }) : forbidden
  })
  schemes.handle('zivel-preview', async ({ url }) => {
    if (url.host === 'assets') return fileIn(join(appDir, 'preview'), url, '', { 'Access-Control-Allow-Origin': '*' })
    const page = await previews.answer(url.host, pathIn(url))
    return url.host === 'artifact' ? withoutOrigin(page ?? expiredArtifact()) : (page ?? notFound)
  })
  schemes.handle('zivel-icon', ({ url }) => siteIcons.answer(url.hostname.toLowerCase()))
  for (const scheme of ['http', 'https']) schemes.handle(scheme, request => fromWeb(platform.net, request))
}

const notFound: Answer = { status: 404, body: 'Not found' }
const forbidden: Answer = { status: 403, body: 'Forbidden' }

/** A picture, video or sound that the user wants to see. Its site learns no more than it has to. */
async function fromWeb(net: Platform['net'], { url, headers }: SchemeRequest): Promise<Answer> {
  const only = (names: string[], all: Record<string, unknown>) =>
    Object.fromEntries(names.filter(name => all[name]).map(name => [name, String(all[name])]))
  const response = await net.fetch(url.href, { headers: only(['accept', 'range', 'user-agent'], headers) })
  const facts = only(['accept-ranges', 'content-range', 'content-type'], Object.fromEntries(response.headers))
  // Kept for as long as the user may look at it: scrolled away and back, it isn't asked for again. What failed is.
  const kept = { 'Cache-Control': response.ok ? 'max-age=3600' : 'no-store' }
  return { status: response.status, headers: { ...facts, ...kept }, body: response.body ?? '' }
}

/** Also in a tab of the built-in browser: there the page could read its own text, with the word that stands for a press. */
function withoutOrigin({ headers, ...page }: Answer): Answer {
  return { ...page, headers: { ...headers, 'Content-Security-Policy': `sandbox ${previewSandbox}` } }
}

/** A file of the program. `index` is what the folder itself stands for. */
function fileIn(folder: string, url: URL, index = '', headers: Record<string, string> = {}): Answer {
  const path = pathIn(url)
  const inside = relative(folder, join(folder, path === '/' ? index : path))
  if (inside === '' || inside.startsWith('..') || isAbsolute(inside)) return forbidden
  return file(join(folder, inside), headers)
}

function file(path: string, headers: Record<string, string>): Answer {
  const type = contentTypeOf(extname(path).slice(1))
  return { status: 200, headers: { 'Content-Type': type, ...headers }, body: { file: path } }
}

function pathIn(url: URL): string {
  return decodePercent(url.pathname)
}
