/*
 * Follows one key through several starts of the program, with a store that fails in between. What
 * was sealed at first has to open after the failure.
 */
import { expect, test, vi } from 'vitest'
import { createSecrets, type KeyStore } from './secrets'

/** A key store that can fail, or lose its item. */
class Store implements KeyStore {
  key: Uint8Array | null = null
  /**
   * Affects only reading: `keep` would still replace the key, which is the loss to be noticed.
   */
  fails = false

  async find(): Promise<Uint8Array | null> {
    if (this.fails) throw new Error('busy')
    return this.key
  }

  async keep(key: Uint8Array): Promise<void> {
    this.key = key
  }
}

test('a store that could not be read keeps its key, which is taken before another one is put there', async () => {
  const store = new Store()
  // Each call stands for a new start: nothing but the store is shared.
  const run = () => createSecrets(store, vi.fn())
  const first = await run()
  // An empty store was read well, so `unread` is false; the key comes with `prepare`.
  expect([first.available, first.unread, await first.prepare()]).toEqual([false, false, true])
  const sealed = first.seal('token 令牌')

  store.fails = true
  // Both start while the store fails, but `again` prepares only once it works, and must then find
  // the first key.
  const [failed, again] = [await run(), await run()]
  expect([failed.available, failed.unread, await failed.prepare()]).toEqual([false, true, false])
  store.fails = false
  expect([await again.prepare(), again.open(sealed)]).toEqual([true, 'token 令牌'])
  expect((await run()).open(sealed)).toBe('token 令牌')
})
