import { mkdirSync, mkdtempSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { deleteFile, deleteTree } from './delete-files.mjs'

test('what is deleted has gone, whatever its name; of a link only the link, and what stays is told', () => {
  const folder = mkdtempSync(join(tmpdir(), '张三-'))
  const inFolder = (...names: string[]) => join(folder, ...names)
  mkdirSync(inFolder('删掉', '里面', '空的'), { recursive: true })
  mkdirSync(inFolder('kept'))
  for (const name of ['删掉/聊天.json', '删掉/里面/b', 'kept/a', 'file']) writeFileSync(inFolder(name), '')
  symlinkSync(inFolder('kept'), inFolder('删掉', 'link'), 'junction')
  symlinkSync(inFolder('kept'), inFolder('link'), 'junction')
  symlinkSync(inFolder('nowhere'), inFolder('dead link'), 'junction')

  expect(() => deleteFile(inFolder('kept'))).toThrow(/EPERM|EISDIR/)
  for (const name of ['删掉', 'link', 'missing']) deleteTree(inFolder(name))
  for (const name of ['file', 'dead link', 'missing']) deleteFile(inFolder(name))
  expect(readdirSync(folder, { recursive: true }).sort()).toEqual(['kept', join('kept', 'a')])
})
