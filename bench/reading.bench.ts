/*
 * Compares the text our in-page script reads from a page with what Readability finds in it. Saved
 * pages come with lists of wanted and unwanted pieces, and are scored by which pieces turn up;
 * manual pages come with the text of their main element, and are scored word by word. Both ways
 * end in a pair of shares, which are averaged and printed. One browser page serves all of it, so
 * the steps must follow one another.
 */
import { Readability } from '@mozilla/readability'
import { JSDOM } from 'jsdom'
import { chromium, type Page } from 'playwright-core'
import { findBrowser } from '../desktop/browser/find-browser.mjs'
import type { PageText } from '../main/web/in-page/page-text'
import { pageTextScript } from '../main/web/page-scripts'
import { manualPages } from './manual-pages'
import { ms, race, row, times } from './measure'
import { type SavedPage, savedPages } from './web-pages'

/** The text of web pages beside the library behind many reading views, on pages of twenty kinds and on real ones. */
export async function main(args: string[] = []): Promise<void> {
  const browser = await chromium.launch({ executablePath: findBrowser() ?? '' })
  // Offline, so that nothing a page refers to on the net can change its text or the times.
  const page = await browser.newPage({ offline: true })
  await measureSavedPages(page, args.length > 0)
  await measureManuals(page, args.length > 0)
  await browser.close()
}

async function measureSavedPages(page: Page, tellEach: boolean): Promise<void> {
  const [ours, theirs] = [
    { text: 0, rest: 0 },
    { text: 0, rest: 0 },
  ]
  const spent = { ours: 0, theirs: 0 }
  for (const saved of savedPages) {
    await page.setContent(saved.html)
    const run = async () => (await page.evaluate<PageText>(pageTextScript)).text
    const [own, other] = [sharesOf(saved, await run()), sharesOf(saved, readable(saved.html))]
    // Their time includes parsing the HTML with jsdom, while ours starts on a page the browser has
    // already loaded.
    const time = await race(5, { ours: run, theirs: () => void readable(saved.html) })
    spent.ours += time.ours
    spent.theirs += time.theirs
    for (const [sum, shares] of [
      [ours, own],
      [theirs, other],
    ] as const) {
      // Adds a part of the mean for each page, so a short page weighs as much as a long one.
      sum.text += shares.text / savedPages.length
      sum.rest += shares.rest / savedPages.length
    }
    if (tellEach) console.log(saved.kind.padEnd(32), 'ours', percent(own), ' theirs', percent(other))
  }
  row('Text of 20 web pages', percent(ours), `Readability with jsdom: ${percent(theirs)}`)
  row(
    '  time for a page',
    ms(spent.ours / savedPages.length),
    `${times(spent.ours, spent.theirs)} Readability with jsdom`,
  )
}

async function measureManuals(page: Page, tellEach: boolean): Promise<void> {
  const [ours, theirs]: [Shares[], Shares[]] = [[], []]
  for await (const { name, text } of manualPages(page)) {
    // Ours has to read first, because `readableAsShown` replaces what the page shows.
    // `manualPages` opens the next manual page only when this round of the loop is done, so the
    // shared page is free until then.
    const own = wordShares(text, (await page.evaluate<PageText>(pageTextScript)).text)
    ours.push(own)
    theirs.push(wordShares(text, await readableAsShown(page)))
    if (tellEach) console.log(name.padEnd(70), exactly(own))
  }
  // With no pages the means would be divisions by zero.
  if (ours.length === 0) return row('Text of real manual pages', 'none is installed')
  const losing = (all: Shares[]) => all.filter(({ text }) => text < 0.9).length
  const what = `Text of ${ours.length} real manual pages`
  row(what, exactly(mean(ours)), `Readability: ${exactly(mean(theirs))}`, '99 %, 5 % other')
  row('  pages that lose more than a tenth', String(losing(ours)), `Readability: ${losing(theirs)}`)
}

/** Its article is drawn before it is read: as bare text, the words of neighbouring cells would run together. */
async function readableAsShown(page: Page): Promise<string> {
  const article = new Readability(new JSDOM(await page.content()).window.document).parse()
  await page.setContent(article?.content ?? '')
  return page.innerText('body')
}

/** How many of the text's words were found, and how many of those found are from elsewhere. */
function wordShares(text: string, found: string): Shares {
  // Each Chinese character counts as a word, and so does each run of the letters a to z. Digits
  // and signs are left out: `Wi-Fi 6 显存` gives wi, fi, 显 and 存.
  const wordsOf = (all: string) => all.toLowerCase().match(/\p{Script=Han}|[a-z]+/gu) ?? []
  const [wanted, got] = [wordsOf(text), wordsOf(found)]
  // How many times each wanted word may still be met, so that repeating a word earns nothing.
  // Wanted `a a b` and found `a a a c` meet twice: the text's share is 2/3, and 2 of the 4 found
  // words are from elsewhere.
  const left = new Map<string, number>()
  for (const word of wanted) left.set(word, (left.get(word) ?? 0) + 1)
  const met = got.filter(word => {
    const count = left.get(word) ?? 0
    left.set(word, count - 1)
    return count > 0
  }).length
  return { text: met / wanted.length, rest: (got.length - met) / Math.max(1, got.length) }
}

function mean(all: Shares[]): Shares {
  const of = (key: keyof Shares) => all.reduce((sum, shares) => sum + shares[key], 0) / all.length
  return { text: of('text'), rest: of('rest') }
}

const exactly = ({ text, rest }: Shares) => `${(text * 100).toFixed(1)} %, ${(rest * 100).toFixed(1)} % other`

function readable(html: string): string {
  return new Readability(new JSDOM(html).window.document).parse()?.textContent ?? ''
}

/**
 * Shares from 0 to 1. `text` is how much of the wanted text was found. `rest` differs by its
 * maker: in `sharesOf` it is how much of the surroundings was found, in `wordShares` how much of
 * what was found does not belong.
 */
interface Shares {
  text: number
  rest: number
}

/** How much of the page's text, and of what stands around it, has been found. */
function sharesOf({ text, rest }: SavedPage, found: string): Shares {
  // A piece counts only when it is found whole, and then by its length: of two pieces with 80 and
  // 20 characters, finding just the first gives 0.8. An empty list gives 0.
  const share = (pieces: string[]) => {
    const lengthOf = (list: string[]) => list.reduce((sum, piece) => sum + piece.length, 0)
    return lengthOf(pieces.filter(piece => found.includes(piece))) / Math.max(1, lengthOf(pieces))
  }
  return { text: share(text), rest: share(rest) }
}

const percent = ({ text, rest }: Shares) =>
  `${Math.round(text * 100)} % of the text, ${Math.round(rest * 100)} % of the rest`
