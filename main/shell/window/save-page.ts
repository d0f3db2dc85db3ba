import type { Page } from '../../../desktop'
import { log } from '../log'

/**
 * Has a page write what it still holds, as it does when it goes. What it sends at its very end is lost when it is more
 * than a little, and a conversation is. Requests are answered in order: with the last answer, all has arrived.
 */
export async function savePage(page: Page): Promise<void> {
  const script = `dispatchEvent(new Event('pagehide')); zivel.invoke('app:info').then(() => {})`
  await page.run(script, { timeoutMs: 3000 }).catch(error => log('page: not asked to save', error))
}
