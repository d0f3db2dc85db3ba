import axe from 'axe-core'
import type { Page } from 'playwright-core'

/**
 * Rules for the outline of a web site. A program's window has no first heading, answers choose the levels of their own,
 * and menus float outside of every region.
 */
const siteRules = ['page-has-heading-one', 'heading-order', 'region']

/** What axe-core finds in the window as it is now: one line for each element at fault. */
export async function accessibilityFindings(page: Page): Promise<string[]> {
  if (!(await page.evaluate('"axe" in window'))) await page.evaluate(axe.source)
  const options: axe.RunOptions = {
    iframes: false, // what they show is not ours
    resultTypes: ['violations'],
    rules: Object.fromEntries(siteRules.map(rule => [rule, { enabled: false }])),
  }
  const violations = await page.evaluate<axe.Result[]>(
    `axe.run(${JSON.stringify(options)}).then(({ violations }) => violations)`,
  )
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ target, any, all, none }) => `${id} at ${target.join(' ')}: ${[...any, ...all, ...none][0]?.message}`),
  )
}
