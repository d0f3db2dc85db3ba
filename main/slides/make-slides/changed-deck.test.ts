import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { AttachmentStore, storeFile } from '../../shell'
import type { SlidesContext } from '../tool-context'
import { changedDeck } from './changed-deck'

test('what the user did to a deck in PowerPoint is told before a new version is made', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'deck-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const attachments = new AttachmentStore(folder)
  const src = await storeFile({ attachments }, 'a.pptx', Buffer.from('as made'))
  const deck = { id: 'd1', spec: '', title: 'Talk', slides: 1, src, bytes: 7 }
  const context = { attachments, decks: [deck] } as unknown as SlidesContext
  const told = () => changedDeck(context, async () => 'My own title')
  expect(await told()).toBe('')
  writeFileSync(attachments.attachmentPathOfRef(src) ?? '', 'with a title of their own')
  expect(await told()).toMatch(/changed the file of d1 since.*<deck>\nMy own title\n<\/deck>$/s)
})
