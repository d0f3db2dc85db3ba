/*
 * Asks for files by name as a page would, in two real folders of which the settings allow only
 * one, and expects null for whatever lies outside it or is no file.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { FakePlatform } from '../../../desktop/fake'
import type { Program } from '../program'
import { answerFiles } from './file-requests'

test('a page finds files in allowed folders only', async () => {
  // The temporary folder may be reached through a link; its real path keeps the expected paths
  // comparable.
  const root = realpathSync(mkdtempSync(join(tmpdir(), 'files-')))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const [open, other] = [join(root, 'open'), join(root, 'other')]
  for (const folder of [open, other]) {
    mkdirSync(folder)
    writeFileSync(join(folder, 'a.txt'), '')
  }
  const platform = new FakePlatform()
  const settings = { current: { workspace: { folders: [open] } } }
  answerFiles({ platform, settings, dataDir: root, mainWindow: () => null } as unknown as Program, {} as never)
  const page = (await platform.windows.create({ kind: 'main' } as never)).page as never as { invoke: typeof invoke }
  const invoke = (...args: unknown[]): Promise<unknown> => page.invoke(...args)
  const names = ['a.txt', join(open, 'a.txt'), 'b.txt', '.', '../other/a.txt', join(other, 'a.txt')]
  // 'a.txt' is also in `other`, which is asked first but not allowed, so the one in `open` is
  // found. '.' is an allowed folder but no file, and '../other/a.txt' leads out of `open`.
  const found = [join(open, 'a.txt'), join(open, 'a.txt'), null, null, null, null]
  expect(await invoke('workspace:find', names, [other, open])).toEqual(found)
})
