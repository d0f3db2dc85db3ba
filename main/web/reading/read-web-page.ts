/*
 * Turns an address into the text of a page by trying roads in order: a download if it looks like a
 * PDF, then the hidden browser, then a plain download. A road that yields the wrong kind of answer
 * or too little text leads to the next, while a failed download ends the reading with an error.
 * What turns out to be a PDF on either download ends in the same place, where its pages are
 * counted.
 */
import type { Net, PageSource } from '../../../desktop'
import { facts } from '../../../desktop'
import { decodePercent } from '../../../shared/basics/values'
import { textOfHtml, titleOfHtml } from '../../../shared/formats/html-text'
import { translate } from '../../../shared/texts/translate'
import type { WebPage } from '../../../shared/workspace'
import { bodyWithin } from '../../shell'
import { pageTextScript } from '../page-scripts'
import { decodeBody } from './decode-body'
import type { HiddenReader } from './hidden-reader'
import { pageMarkers } from './page-markers'

/** How pages are reached, and how PDFs become text. */
export interface ReadingRoads {
  fetch: Net['fetch']
  reader: Pick<HiddenReader, 'loadInHiddenWindow'>
  /**
   * Its text should have a marker line for each page, as the number of pages is counted from them.
   */
  readDoc(name: string, bytes: Uint8Array): Promise<string>
  /**
   * Stops downloads and the browser's work, but isn't handed to readDoc.
   */
  signal: AbortSignal
}

/**
 * In bytes, for texts and PDFs alike. The message about large PDFs repeats the 60, so change both
 * together.
 */
const largestDownload = 60 * 1024 ** 2
/** A page with less text than this is asked for once more, without its scripts. */
const leastText = 50

/** The text of a web page or a PDF. Fails with a message that the user can read. */
export async function readWebPage(address: string, roads: ReadingRoads): Promise<WebPage> {
  const url = webAddress(address)
  if (looksLikePdf(url)) {
    const answer = await download(url, 'application/pdf,*/*;q=0.5', 60_000, roads)
    const type = answer.headers.get('content-type')
    // A missing or general type is taken for a PDF here. readPdf looks at the first bytes and
    // throws if it is none.
    if (!type || /pdf|octet-stream/i.test(type)) return readPdf(answer, roads)
    await answer.body?.cancel() // a page about the document
  }
  // The body of such files is already the text, so they need no browser. Only the path is tested,
  // so "/a.csv?x=1" counts too.
  if (!/\.(json|txt|md|csv|xml|ya?ml)$/i.test(url.pathname)) {
    let sources: PageSource[] = []
    // Called before the load resolves, so the sources are known by the time the page is looked at.
    const tellSources = (heard: PageSource[]) => void (sources = heard)
    const options = { timeoutMs: 20_000, settleMs: 5000, signal: roads.signal, tellSources }
    const page = (await roads.reader.loadInHiddenWindow(url.href, pageTextScript, options)) as WebPage | null
    if (page && page.text.length > leastText) return sources.length > 0 ? { ...page, sources } : page
  }
  const answer = await download(url, 'text/html,text/plain,application/json;q=0.9,*/*;q=0.5', 15_000, roads)
  // A PDF sent under another type is still caught in readText, by its first bytes.
  return /pdf/i.test(answer.headers.get('content-type') ?? '') ? readPdf(answer, roads) : readText(answer, roads)
}

function webAddress(address: string): URL {
  if (!URL.canParse(address)) throw new Error(translate('无效的网址'))
  const url = new URL(address)
  if (!/^https?:$/.test(url.protocol)) throw new Error(translate('只支持 http/https 网址'))
  return url
}

function looksLikePdf({ hostname, pathname }: URL): boolean {
  // Addresses under "/pdf/" there may lack the ending. The host must be arxiv.org or end in
  // ".arxiv.org", so "notarxiv.org" doesn't match.
  return /\.pdf$/i.test(pathname) || (/(^|\.)arxiv\.org$/.test(hostname) && pathname.startsWith('/pdf/'))
}

async function download(
  url: URL,
  accept: string,
  timeoutMs: number,
  { fetch, signal }: ReadingRoads,
): Promise<Response> {
  const headers = { Accept: accept, 'User-Agent': browserAgent() }
  const answer = await fetch(url.href, { headers, timeoutMs, signal })
  if (answer.ok) return answer
  // Nobody will read this body, and unless cancelled it could keep its connection busy.
  await answer.body?.cancel()
  throw new Error(`HTTP ${answer.status}`)
}

async function readText(answer: Response, roads: ReadingRoads): Promise<WebPage> {
  const url = new URL(answer.url) // after all redirects
  const type = answer.headers.get('content-type') ?? ''
  const bytes = await bodyWithin(largestDownload, answer)
  if (!bytes) throw new Error(translate('文件太大，无法提取文字'))
  if (isPdf(bytes)) return pageOfPdf(url, bytes, roads) // sent as a file of any kind, as behind many a download button
  const body = decodeBody(bytes, type)
  if (body === null) throw new Error(translate('这个地址给的不是文字'))
  // Only HTML loses its tags and runs of blanks. Other text stays as sent, so a CSV table keeps
  // its lines.
  return {
    url: url.href,
    title: titleOfHtml(body) || url.hostname,
    text: /html/i.test(type) ? textOfHtml(body) : body,
  }
}

async function readPdf(answer: Response, roads: ReadingRoads): Promise<WebPage> {
  // Without the header this is 0, and the message says "> 60". With 73,400,320 bytes announced it
  // says 70.
  const announced = Math.round(Number(answer.headers.get('content-length')) / 1024 ** 2)
  const bytes = await bodyWithin(largestDownload, answer)
  if (!bytes) throw new Error(translate('这个 PDF 太大了（{0} MB），没有读', announced > 60 ? announced : '> 60'))
  if (!isPdf(bytes)) throw new Error(translate('这个地址给的不是 PDF'))
  return pageOfPdf(new URL(answer.url), bytes, roads)
}

const isPdf = (bytes: Uint8Array) => bytes.length > 4 && Buffer.from(bytes.subarray(0, 4)).toString() === '%PDF'

async function pageOfPdf(url: URL, bytes: Uint8Array, { readDoc }: ReadingRoads): Promise<WebPage> {
  // A path that ends in "/" has an empty last segment, so the file is called "document.pdf".
  const name = lastSegment(url) || 'document'
  const text = await readDoc(/\.pdf$/i.test(name) ? name : `${name}.pdf`, bytes)
  const pages = pageMarkers(text).length
  // Without markers the field is left out, and later code treats the text as that of an ordinary
  // page.
  return { url: url.href, title: titleOfPdf(text) ?? name, text, ...(pages > 0 && { pdf: pages }) }
}

function lastSegment({ pathname }: URL): string {
  return decodePercent(pathname.split('/').at(-1) ?? '')
}

/** The first line that could be one: page numbers are shorter, paragraphs longer. */
function titleOfPdf(text: string): string | undefined {
  // Takes 7 to 159 characters and skips marker lines. If no line fits, the caller uses the file
  // name.
  return text
    .split('\n')
    .map(line => line.trim())
    .find(line => line.length > 6 && line.length < 160 && !/^---.*---$/.test(line))
}

const systems = {
  darwin: 'Macintosh; Intel Mac OS X 10_15_7',
  win32: 'Windows NT 10.0; Win64; x64',
  linux: 'X11; Linux x86_64',
}

/** What the browser calls itself. Many sites keep files that anyone may read from programs that are none. */
function browserAgent(): string {
  // The first run of digits is the major version: "138.0.1" gives "138". Without digits the
  // default applies.
  const [version = '140'] = /\d+/.exec(facts.engineVersion) ?? []
  return `Mozilla/5.0 (${systems[facts.platform]}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${version}.0.0.0 Safari/537.36`
}
