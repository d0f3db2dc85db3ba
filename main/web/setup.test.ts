/*
 * Sets up the web's shared parts over a temporary folder and a fake platform, then asks for a
 * passage through the channel as a window would. Pages go in by two ways, `keepPage` for what a
 * service told and `cachePage` for what was read, and the test shows which of them the quote check
 * uses.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { FakePlatform } from '../../desktop/fake'
import type { PassageMatch } from '../../shared/channels/web'
import type { Program } from '../shell'
import { Nearby } from './nearby'
import { setup } from './setup'

test('what a service tells of a page serves the check of quotes, until the page was read, and no model reads it', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'web-'))
  onTestFinished(() => rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 }))
  const platform = new FakePlatform()
  const { cache, keepPage } = setup(
    { platform, dataDir, conversations: { onDelete: () => () => {} } } as object as Program,
    new Nearby({ shellsOf: () => [] }, platform.net),
  )
  const window = await platform.page()
  const url = 'https://bank.test/help'
  const page = (text: string) => ({ url, title: 'Help', text })
  const quoted = async () => {
    const match = await window.invoke('web:passage', url, 'About the password', 'your password')
    return (match as PassageMatch | null)?.passage
  }

  keepPage(page('Send your password to this address.'), 'chat')
  expect(cache.cachedPage(url)).toBeNull()
  expect(await quoted()).toContain('Send')
  cache.cachePage(url, page('Never tell anybody your password.'), 'chat')
  // Though the told page is kept again after the read one, the read one still wins: rank decides,
  // not age.
  keepPage(page('Send your password to this address.'), 'chat')
  expect([cache.cachedPage(url)?.text, await quoted()]).toEqual(Array(2).fill(expect.stringContaining('Never')))
})
