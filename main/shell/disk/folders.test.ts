import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { isInsideFolders } from './folders'

test('a path counts by where it leads', () => {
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
    expect([path, isInsideFolders(`${dir}/${path}`, [join(dir, 'allowed')])]).toEqual([path, inside])
  }
  expect(isInsideFolders('/etc/hosts', ['/'])).toBe(true)
  rmSync(dir, { recursive: true })
})
