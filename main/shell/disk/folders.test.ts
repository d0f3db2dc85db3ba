/*
 * Checks that a path is judged by the place it leads to, by the synchronous isInsideFolders and
 * the asynchronous leadsInside alike. The first test uses real links, the second imitates Windows
 * with replaced modules and a recorded lookup.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { lacks } from '../../../tests/lacks'
import { isInsideFolders, leadsInside } from './folders'

test.skipIf(lacks.links)('a path counts by where it leads', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'folders-'))
  for (const name of ['allowed', 'allowed-not', 'outside']) mkdirSync(join(dir, name))
  symlinkSync(join(dir, 'outside'), join(dir, 'allowed/way-out'))
  symlinkSync(join(dir, 'allowed'), join(dir, 'way-in'))
  const cases: [path: string, inside: boolean][] = [
    ['allowed', true],
    ['allowed/new/file.txt', true],
    ['way-in/file.txt', true],
    ['allowed/way-out/file.txt', false],
    ['allowed/../outside', false],
    ['allowed-not/file.txt', false],
  ]
  for (const [path, inside] of cases) {
    // Put together as text, because `join` would resolve the '..' before the tested code sees it.
    const asked = [`${dir}/${path}`, [join(dir, 'allowed')]] as const
    expect([path, isInsideFolders(...asked), await leadsInside(...asked)]).toEqual([path, inside, inside])
  }
  // The root ends in a separator already, unlike other folders.
  expect(isInsideFolders('/etc/hosts', ['/'])).toBe(true)
  rmSync(dir, { recursive: true })
})

test('on Windows, nobody looks at a path on a computer that holds no open folder', async () => {
  const looked: string[] = []
  // Stands in for the system's lookup: drive N: is the share docs on the computer nas.
  const native = (path: string) => {
    looked.push(path)
    return path.replace('N:', '\\\\nas\\docs')
  }
  // Folders was loaded above with the real modules; only a fresh import gets the replaced ones.
  vi.resetModules()
  vi.doMock('node:path', async () => (await vi.importActual<typeof import('node:path')>('node:path')).win32)
  vi.doMock('node:fs', async () => ({ ...(await vi.importActual('node:fs')), realpathSync: { native } }))
  vi.doMock('node:fs/promises', () => ({ realpath: async (path: string) => native(path) }))
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  onTestFinished(() => void vi.restoreAllMocks())
  const folders = await import('./folders')
  const paths = ['\\\\evil\\a', '//evil/a', 'N:\\mine\\a', '\\\\NAS\\docs\\mine\\a', '\\\\nas\\docs\\b']
  // N:\mine leads to \\nas\docs\mine, so the share's own path counts as inside, even with NAS in
  // capitals, but \\nas\docs\b lies beside it.
  const expected = [false, false, true, true, false]
  expect(paths.map(path => folders.isInsideFolders(path, ['N:\\mine']))).toEqual(expected)
  expect(await Promise.all(paths.map(path => folders.leadsInside(path, ['N:\\mine'])))).toEqual(expected)
  // The right answer isn't enough: on Windows, the lookup itself would already contact that
  // computer.
  expect(looked.filter(path => path.includes('evil'))).toEqual([])
})
