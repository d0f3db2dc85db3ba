/*
 * Saves a text of strings and picture references through the real handlers and a real attachment
 * store in a temporary folder, with a fake platform in place of windows and dialogs, then compares
 * the written file.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { FakePlatform } from '../../../desktop/fake'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { AttachmentStore } from '../data/attachments/attachment-store'
import type { Program } from '../program'
import { answerApplication } from './application-requests'

test('a saved text holds the pictures that it names, and the address of one that is gone', async () => {
  const root = mkdtempSync(join(tmpdir(), 'saved-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const platform = new FakePlatform()
  const attachments = new AttachmentStore(root)
  answerApplication({ platform, attachments, mainWindow: () => null } as unknown as Program, {} as never)
  const page = (await platform.windows.create({ kind: 'main' } as never)).page as never as { invoke: typeof invoke }
  const invoke = (...args: unknown[]): Promise<unknown> => page.invoke(...args)
  const picture = attachmentUrl(await attachments.saveAttachment('a.png', Buffer.from('hi')))
  const path = join(root, 'chat.md')
  // The save dialog takes its answer from this list, so the path has to be there before the
  // request is made.
  platform.dialogs.answers.push(path)
  const gone = attachmentUrl('gone.png')
  expect(await invoke('artifact:save', 'chat.md', ['鸭 ![](', { picture }, ') ', { picture: gone }])).toBe(true)
  // The stored bytes 'hi' become aGk= in Base64. The second picture was never stored, so its
  // address stays in the text.
  expect(readFileSync(path, 'utf8')).toBe(`鸭 ![](data:image/png;base64,aGk=) ${gone}`)
})
