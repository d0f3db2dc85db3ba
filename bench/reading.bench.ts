import { Readability } from '@mozilla/readability'
import { JSDOM } from 'jsdom'
import { chromium } from 'playwright-core'
import { findBrowser } from '../desktop/browser/launch'
import type { PageText } from '../main/web/page/page-text'
import { pageTextScript } from '../main/web/page-scripts'
import { ms, race, row, times } from './measure'
import { type SavedPage, savedPages } from './web-pages'

/** The text of web pages beside the library behind many reading views, on pages of twenty kinds. */
export async function main(args: string[] = []): Promise<void> {
  const browser = await chromium.launch({ executablePath: findBrowser() ?? '' })
  const page = await browser.newPage()
  const [ours, theirs] = [
    { text: 0, rest: 0 },
    { text: 0, rest: 0 },
  ]
  const spent = { ours: 0, theirs: 0 }
  for (const saved of savedPages) {
    await page.setContent(saved.html)
    const run = async () => (await page.evaluate<PageText>(pageTextScript)).text
    const [own, other] = [sharesOf(saved, await run()), sharesOf(saved, readable(saved.html))]
    const time = await race(5, { ours: run, theirs: () => void readable(saved.html) })
    spent.ours += time.ours
    spent.theirs += time.theirs
    for (const [sum, shares] of [
      [ours, own],
      [theirs, other],
    ] as const) {
      sum.text += shares.text / savedPages.length
      sum.rest += shares.rest / savedPages.length
    }
    if (args.length > 0) console.log(saved.kind.padEnd(32), 'ours', percent(own), ' theirs', percent(other))
  }
  row('Text of 20 web pages', percent(ours), `Readability with jsdom: ${percent(theirs)}`)
  row(
    '  time for a page',
    ms(spent.ours / savedPages.length),
    `${times(spent.ours, spent.theirs)} Readability with jsdom`,
  )
  await browser.close()
}

function readable(html: string): string {
  return new Readability(new JSDOM(html).window.document).parse()?.textContent ?? ''
}

interface Shares {
  text: number
  rest: number
}

/** How much of the page's text, and of what stands around it, has been found. */
function sharesOf({ text, rest }: SavedPage, found: string): Shares {
  const share = (pieces: string[]) => {
    const lengthOf = (list: string[]) => list.reduce((sum, piece) => sum + piece.length, 0)
    return lengthOf(pieces.filter(piece => found.includes(piece))) / Math.max(1, lengthOf(pieces))
  }
  return { text: share(text), rest: share(rest) }
}

const percent = ({ text, rest }: Shares) =>
  `${Math.round(text * 100)} % of the text, ${Math.round(rest * 100)} % of the rest`
