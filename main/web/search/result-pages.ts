/*
 * Searches by loading the result page of an engine in a hidden window and running a script there
 * that collects the hits. Each entry of resultPages says how a question becomes URL parameters,
 * how long to wait and, where needed, how to mend a hit. askResultPage builds the address, loads
 * the page, mends or drops hits and cuts them to the count.
 */
import { isWebAddress } from '../../../shared/basics/addresses'
import type { SearchHit } from '../../../shared/workspace'
import { baiduResultScript, bingResultScript, ddgResultScript } from '../page-scripts'
import { addressWith } from './api-engines'
import { type AskEngine, type SearchQuestion, withSites } from './search-hits'

/** Search engines that need no key: their pages for people are read. */
interface ResultPage {
  address: string
  keys(question: SearchQuestion): Record<string, string | undefined>
  timeoutMs: number
  settleMs: number
  script: string
  /** The result as it is given to the model; null for what is none. */
  mend?(hit: SearchHit): SearchHit | null
}

const dayMs = 86_400_000

const resultPages = {
  bing: {
    address: 'https://www.bing.com/search',
    // The count is sent only above 10. A recency of day gives the filter ex1:"ez1".
    keys: ({ query, count, filters: { recency, sites, region } }) => ({
      q: withSites(query, sites),
      form: 'QBLH',
      count: count > 10 ? String(count) : undefined,
      filters: recency && `ex1:"${bingSpans[recency]()}"`,
      cc: region,
      ensearch: region && region !== 'CN' ? '1' : undefined,
    }),
    timeoutMs: 15_000,
    settleMs: 4000,
    script: bingResultScript,
    mend: hit => ({ ...hit, url: bingTarget(hit.url) }),
  },
  ddg: {
    address: 'https://html.duckduckgo.com/html/',
    keys: ({ query, filters: { recency, sites, region } }) => ({
      q: withSites(query, sites),
      kl: ddgRegions[region ?? ''],
      df: recency?.[0],
    }),
    timeoutMs: 12_000,
    settleMs: 3000,
    script: ddgResultScript,
    mend: hit => (/^https?:\/\/([\w-]+\.)*duckduckgo\.com\/y\.js/.test(hit.url) ? null : hit), // an advertisement
  },
  baidu: {
    address: 'https://www.baidu.com/s',
    // At least 10 are requested even for a smaller count; the surplus is cut off in askResultPage.
    keys: ({ query, count, filters: { recency, sites } }) => ({
      wd: withSites(query, sites?.slice(0, 1)), // it knows no "or" between sites
      rn: String(Math.max(10, count)),
      gpc: recency && baiduSpan(baiduDays[recency]),
    }),
    timeoutMs: 12_000,
    settleMs: 3000,
    script: baiduResultScript,
  },
} satisfies Record<string, ResultPage>

export function askResultPage(id: keyof typeof resultPages): AskEngine {
  // An engine without mend keeps its hits as they are. What remains in times is timeoutMs and
  // settleMs, which go to the reader unchanged.
  const { address, keys, script, mend = hit => hit, ...times }: ResultPage = resultPages[id]
  return async (question, { reader }) => {
    // When this variable is set, all engines load from that address, each under its own id. It is
    // read anew for each search.
    const elsewhere = process.env.TAVRIN_SEARCH_PAGES?.replace(/\/+$/, '')
    const page = addressWith(elsewhere ? `${elsewhere}/${id}` : address, keys(question))
    const found = await reader.loadInHiddenWindow(page, script, { ...times, signal: question.signal })
    const hits = Array.isArray(found) ? (found as SearchHit[]) : []
    // A null from mend becomes an empty list, which flatMap removes. The cut comes last, so
    // dropped advertisements take no places.
    return hits.flatMap(hit => mend(hit) ?? []).slice(0, question.count)
  }
}

/** Bing leads through an address of its own that holds the real one. */
function bingTarget(address: string): string {
  if (!URL.canParse(address)) return address
  const url = new URL(address)
  const hidden = url.searchParams.get('u') ?? ''
  // Other addresses, and those without the "a1" mark before the encoded target, stay as they are.
  if (!/(^|\.)bing\.com$/.test(url.hostname) || !url.pathname.startsWith('/ck/') || !hidden.startsWith('a1'))
    return address
  // Buffer.from does not throw on malformed base64url, so the decoded text has to prove itself a
  // web address before it replaces the original.
  const target = Buffer.from(hidden.slice(2), 'base64url').toString()
  return isWebAddress(target) ? target : address
}

const bingSpans = {
  day: () => 'ez1',
  week: () => 'ez2',
  month: () => 'ez3',
  // A year is written as two day numbers since 1970: on day 20000 it gives ez5_19635_20000. As a
  // function it follows the date while the program keeps running.
  year() {
    const today = Math.floor(Date.now() / dayMs)
    return `ez5_${today - 365}_${today}`
  },
}

const baiduDays = { day: 1, week: 7, month: 31, year: 366 }

function baiduSpan(days: number): string {
  // In seconds, unlike Date.now(). At 1,700,000,000 a span of one day starts at 1,699,913,600.
  const now = Math.floor(Date.now() / 1000)
  return `stf=${now - days * 86_400},${now}|stftype=1`
}

/**
 * The first two letters become the key, so "us-en" is found under US. GB is listed apart because
 * its code here begins with "uk".
 */
const ddgRegions: Record<string, string> = {
  ...Object.fromEntries(
    'us-en cn-zh jp-jp kr-kr de-de fr-fr es-es it-it ru-ru br-pt ca-en au-en in-en sg-en nl-nl'
      .split(' ')
      .map(region => [region.slice(0, 2).toUpperCase(), region]),
  ),
  GB: 'uk-en',
  TW: 'tw-tzh',
  HK: 'hk-tzh',
}
