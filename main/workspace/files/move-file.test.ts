import { existsSync, readFileSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { expect, test, vi } from 'vitest'
import { undoFileChange } from '../undo/undo-change'
import { Workspace } from '../workspace.fixture'

vi.mock('node:fs/promises', { spy: true })

test('files leave a drive that has no recycle bin, and new ones there can be taken back', async () => {
  const space = new Workspace({ 'stick/photo.jpg': 'photo' })
  space.context.trash = async () => {
    throw new Error('This drive has no recycle bin')
  }
  vi.mocked(rename).mockRejectedValueOnce(Object.assign(new Error('other drive'), { code: 'EXDEV' }))
  expect(await space.run('move_file', { from: 'stick/photo.jpg', to: 'photo.jpg' })).toMatchObject({ ok: true })
  expect([space.read('photo.jpg'), existsSync(space.path('stick/photo.jpg'))]).toEqual(['photo', false])

  const { meta } = await space.run('write_file', { path: 'stick/new.txt', content: 'new' })
  const { backupDir, trash } = space.context
  const told = await undoFileChange(meta, { backupDir, trash, folders: [space.root] })
  expect(existsSync(space.path('stick/new.txt'))).toBe(false)
  expect(readFileSync(/留在 (.*)$/.exec(told)?.[1] ?? '', 'utf8')).toBe('new')
})
