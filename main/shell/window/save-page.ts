import type { Page } from '../../../desktop'
import { log } from '../log'

/**
 * Has a page write what it still holds, as it does when it goes. What it sends at its very end is lost when it is more
 * than a little, and a conversation is. Requests are answered in order: with the last answer, all has arrived. A page
 * that hangs never begins; one that has begun gets the time that a large conversation takes on a busy computer.
 */
export async function savePage(page: Page): Promise<void> {
  try {
    await page.run(`dispatchEvent(new Event('pagehide'))`, { timeoutMs: 3000 })
    await page.run('zivel.invoke("app:info").then(() => {})', { timeoutMs: 20_000 })
  } catch (error) {
    log('page: may not have saved all', error)
  }
}
