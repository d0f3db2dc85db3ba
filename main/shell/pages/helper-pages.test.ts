/*
 * Sends the same message and question from pages of three kinds and expects handlers to be reached
 * from the table's own kind alone, then sends a message the other way.
 */
import { expect, test, vi } from 'vitest'
import { type FakePage, FakePlatform } from '../../../desktop/fake'
import { ask } from '../../../shared/channels/row'
import { type HelperTable, message } from '../../../shared/helper-pages/table'
import { answerHelperPage, tellHelperPage } from './helper-pages'

const table = {
  kind: 'studio',
  asks: { read: ask<[id: string, key: string], string>('studio:read') },
  says: { done: message<[id: string, frames: number]>('studio:done') },
  hears: { onFrame: message<[id: string, index: number]>('studio:frame') },
} satisfies HelperTable

test('a helper page is heard on its own channels, and nobody else is', async () => {
  const platform = new FakePlatform()
  const done = vi.fn()
  answerHelperPage(platform.channels, table, { read: (_from, id, key) => `${id}/${key}`, done })
  const speak = (page: FakePage) => {
    page.tell('studio:done', 'job', 3)
    return page.invoke('studio:read', 'job', 'v1')
  }
  // Each page tells before it asks, so the refused question comes after a message that must have
  // been ignored.
  for (const kind of ['main', 'slides']) await expect(speak(await platform.page(kind))).rejects.toThrow('No handler')
  const studio = await platform.page('studio')
  expect(await speak(studio)).toBe('job/v1')
  // Exactly one call: the messages of the other two pages never arrived. The page itself comes
  // first, then what it sent.
  expect(done.mock.calls).toEqual([[studio, 'job', 3]])

  tellHelperPage(studio, table.hears.onFrame, 'job', 0)
  expect(studio.heardOn('studio:frame')).toEqual([['job', 0]])
})
