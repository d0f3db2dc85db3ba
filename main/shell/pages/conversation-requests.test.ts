/*
 * Branches a chat whose message has a picture, then opens the stores again on the same folder, as
 * a next start would, and looks at which attachment files remain.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { FakePlatform } from '../../../desktop/fake'
import { newSentMessage } from '../../../shared/chat/conversation'
import { openStores } from '../data/stores'
import type { Program } from '../program'
import { answerConversations } from './conversation-requests'

test('the picture that a branched chat has to send goes with the next start, unless it was sent', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'branches-'))
  onTestFinished(() => rmSync(dir, { recursive: true }))
  const stores = openStores(dir)
  const file = await stores.attachments.saveAttachment('a.png', new Uint8Array(4))
  const picture = { id: 'a', name: 'a.png', mime: '', size: 4, kind: 'image', file } as const
  // The picture belongs to a message that is already in the chat, so the original file counts as
  // sent.
  const message = newSentMessage({ text: 'Look', attachments: [picture] })
  const [modelRef, times] = [
    { providerId: 'p', model: 'm' },
    { createdAt: 1, updatedAt: 1 },
  ]
  stores.conversations.saveConversation({ id: 'chat', title: '', ...times, messages: [message], modelRef, folders: [] })

  const platform = new FakePlatform()
  answerConversations({ ...stores, platform, mainWindow: () => null } as unknown as Program, {} as never)
  const page = (await platform.windows.create({ kind: 'main' } as never)).page as never as { invoke: typeof invoke }
  const invoke = (...args: unknown[]): Promise<unknown> => page.invoke(...args)
  // Branching before this message leaves its picture to be sent again from the branch, for which
  // the file is copied.
  await invoke('conv:branch', { convId: 'chat', before: message.id })
  const stored = () => readdirSync(join(dir, 'attachments'))
  // The original and the branch's copy.
  expect(stored()).toHaveLength(2)
  // Fresh stores know only what the folder holds, so the note about the unsent copy must have
  // reached the disk. The copy goes, the sent original stays.
  await openStores(dir).unsentFiles.removeEarlier()
  expect(stored()).toEqual([file])
})
