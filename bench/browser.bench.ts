/*
 * Runs two separate measurements. First a bare browser shows a series of pages, and for each one
 * the program's own outline and Playwright's ariaSnapshot are timed and their controls counted
 * with a regular expression for each format. That browser is closed before the whole program
 * starts with a visible window. There a model call opens a local page that changes colour at every
 * press, and the time until the canvas shows the change is taken; after that the processor time of
 * the hidden browser at rest is sampled through /proc, so this part needs Linux.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { chromium, type Page } from 'playwright-core'
import { findBrowser } from '../desktop/browser/find-browser.mjs'
import type { PageSnapshot } from '../main/browser/in-page/records'
import { agentScript } from '../main/browser/tool/page-agent'
import { componentPages, serveComponents } from '../tests/components/serve'
import { browserProcess, startProgram } from '../tests/program/program'
import { answerEndsWith, say } from '../tests/program/user'
import { serveLocally } from '../tests/services/local-server'
import { startModelService } from '../tests/services/model'
import { manualPages } from './manual-pages'
import { cpuTime, median, ms, race, row, times } from './measure'
import { savedPages } from './web-pages'

/** The outline of a page beside that of a well-known browser driver, and how the live picture feels. */
export async function main(): Promise<void> {
  const browser = await chromium.launch({ executablePath: findBrowser() ?? '' })
  const page = await browser.newPage({ offline: true, viewport: { width: 1000, height: 760 } })
  await compareOutlines('web pages', page, showWebPages(page))
  await compareOutlines('real manual pages', page, manualPages(page))
  await browser.close()
  await measureLivePicture()
}

/**
 * Yields the promise of each load, which an async generator awaits before it hands over. So a page
 * has loaded when the caller's loop body runs, and the next load starts only once that body is
 * done.
 */
async function* showWebPages(page: Page): AsyncIterable<unknown> {
  for (const { html } of savedPages) yield page.setContent(html)
  const site = await serveComponents()
  // The saved pages are shown offline, but the component pages come from a local server and need
  // the network on.
  await page.context().setOffline(false)
  for (const name of componentPages) yield page.goto(`${site.origin}/${name}`)
  await page.context().setOffline(true)
  site.stop()
}

const roles = 'button|link|checkbox|radio|switch|slider|tab|treeitem|menuitem|textbox|searchbox|combobox|spinbutton'
/**
 * Captures the first letter of the name, or nothing for an empty one: [12] button "Save" gives S,
 * and [12] button "" is found but not named.
 */
const ourControl = new RegExp(`^ *\\[\\d+\\] (?:${roles}) "([^"\\n]?)`, 'gm')
/**
 * The name is optional here, as is a quote before the role. The word boundary keeps "tab" from
 * matching "tablist".
 */
const theirControl = new RegExp(`^ *- '?(?:${roles})\\b(?: "(.))?`, 'gm')

async function compareOutlines(what: string, page: Page, shown: AsyncIterable<unknown>): Promise<void> {
  const ours = { found: 0, named: 0, time: 0 }
  // A copy, so that the two sums grow apart from each other.
  const theirs = { ...ours }
  const outline = async () => (await page.evaluate<PageSnapshot>(agentScript('snapshot', 1e9))).text
  const other = () => page.locator('body').ariaSnapshot()
  let pages = 0
  for await (const _ of shown) {
    const time = await race(3, { ours: outline, theirs: other })
    // The times come from the race; the controls are counted in one more outline of each kind,
    // outside the timing.
    for (const [sum, controls, spent] of [
      [ours, [...(await outline()).matchAll(ourControl)], time.ours],
      [theirs, [...(await other()).matchAll(theirControl)], time.theirs],
    ] as const) {
      sum.found += controls.length
      sum.named += controls.filter(([, name]) => name).length
      sum.time += spent
    }
    pages++
  }
  // Without a page there is nothing to count, and the time for a page would be a division by zero.
  if (pages === 0) return row(`Outline of ${what}`, 'none is installed')
  const counted = ({ found, named }: typeof ours) => `${found}, ${named} named`
  row(
    `Outline of ${pages} ${what}: controls`,
    counted(ours),
    `ariaSnapshot of Playwright: ${counted(theirs)}`,
    'no fewer',
  )
  row('  time for a page', ms(ours.time / pages), `${times(ours.time, theirs.time)} ariaSnapshot`, '1 times')
}

/** Every press turns it from white to black, or back. */
const flipping = `<html style="height: 100%" onmousedown="style.background = style.background === 'black' ? 'white' : 'black'">`

async function measureLivePicture(): Promise<void> {
  const site = createServer((_, answer) => answer.writeHead(200, { 'Content-Type': 'text/html' }).end(flipping))
  const { origin: url, stop: stopSite } = await serveLocally(site)
  const service = await startModelService()
  const program = await startProgram({
    visible: true,
    settings: { ...service.settings, onboarded: true, introSeen: true },
  })
  try {
    const { page } = program
    await say(page, `Open ${url} #call browser ${JSON.stringify({ action: 'open', url })} #then #say Open.`)
    await answerEndsWith(page, 'Open.')
    // Leaves the mouse over the picture, so that the presses below land on it.
    await page.locator('.browser-view canvas').hover()
    await page.waitForTimeout(2000)
    const presses: number[] = []
    for (let press = 0; press < 21; press++) {
      // The watch must be in place before the press. A handle is taken because the press has to
      // happen while the promise inside is still open.
      const watch = await page.evaluateHandle(watchNextPress)
      await page.mouse.down()
      await page.mouse.up()
      presses.push(await watch.evaluate(({ time }) => time))
      await page.waitForTimeout(200)
    }
    row('built-in browser: press to its pixel', ms(median(presses)), '', '60 ms')

    const hidden = browserProcess(program.root, 'hidden')
    // The family is listed anew at each reading, so processes that the browser starts later count
    // too.
    const spent = () => familyOf(hidden).reduce((sum, pid) => sum + cpuTime(pid), 0)
    // Second by second: a browser that has just started has chores of its own, which come in bursts.
    const seconds: number[] = []
    while (seconds.length < 21) {
      const before = spent()
      await page.waitForTimeout(1000)
      // Milliseconds of processor time in about 1000 ms, as a percentage: 25 ms make 2.5 %.
      seconds.push((spent() - before) / 10)
    }
    // The mean shows the bursts that the median hides: twenty idle seconds and one at 42 % have a
    // median of 0 and a mean of 2.
    const mean = seconds.reduce((sum, share) => sum + share) / seconds.length
    row(
      '  processor time at rest, in a usual second',
      `${median(seconds)} % of a core`,
      `with chores: ${mean.toFixed(1)} %`,
      'none',
    )
  } finally {
    await program.stop()
    service.stop()
    stopSite()
  }
}

/** Runs in the window. */
function watchNextPress(): { time: Promise<number> } {
  const context = document.querySelector<HTMLCanvasElement>('.browser-view canvas')?.getContext('2d')
  // One pixel is enough, as the whole page changes colour. Each press flips it, so a press is seen
  // by a change from the state before, whichever that was.
  const isDark = () => (context?.getImageData(50, 50, 1, 1).data[0] ?? 0) < 128
  const before = isDark()
  const pressed = new Promise<Event>(resolve => addEventListener('mousedown', resolve, { once: true }))
  const time = pressed.then(async ({ timeStamp }) => {
    // Gives up after two seconds, so a press that never shows counts as about 2000 ms and doesn't
    // hang the run.
    while (isDark() === before && performance.now() - timeStamp < 2000) await new Promise(go => setTimeout(go, 1))
    return performance.now() - timeStamp
  })
  // Wrapped in an object: a bare promise would be awaited by evaluateHandle itself, which would
  // then wait for a press that comes only after it returns.
  return { time }
}

/** A process and all that it has started. */
function familyOf(pid: number): number[] {
  // Linux lists children under the thread that started them, so every thread of the process has to
  // be read.
  const children = readdirSync(`/proc/${pid}/task`).flatMap(
    thread => readFileSync(`/proc/${pid}/task/${thread}/children`, 'utf8').match(/\d+/g) ?? [],
  )
  return [pid, ...children.flatMap(child => familyOf(Number(child)))]
}
