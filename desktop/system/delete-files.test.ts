/*
 * Checks on real temporary folders that deleting removes what it is given and nothing else. Each
 * test gets a fresh folder, deletes by both functions and compares what is left.
 */
import { mkdirSync, mkdtempSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { lacks } from '../../tests/lacks'
import { deleteFile, deleteTree } from './delete-files.mjs'

function folderWith(...files: string[]) {
  const folder = mkdtempSync(join(tmpdir(), '张三-'))
  for (const file of files) {
    // The `..` takes off the file's own name: for `删掉/里面/b` this makes `删掉/里面`.
    mkdirSync(join(folder, file, '..'), { recursive: true })
    writeFileSync(join(folder, file), '')
  }
  return { at: (name: string) => join(folder, name), left: () => readdirSync(folder).sort() }
}

test('what is deleted has gone, whatever its name; what is missing is no error, and what can’t go is one', () => {
  const { at, left } = folderWith('删掉/聊天.json', '删掉/里面/b', '文件', 'file', 'kept/a')
  for (const name of ['删掉', 'file', 'missing']) deleteTree(at(name))
  for (const name of ['文件', 'missing']) deleteFile(at(name))
  // Systems differ in the code they give for unlinking a folder.
  expect(() => deleteFile(at('kept'))).toThrow(/^E(PERM|ISDIR|ACCES)/)
  expect(left()).toEqual(['kept'])
})

test.skipIf(lacks.links)('of a link only the link goes, also of a dead one', () => {
  const { at, left } = folderWith('kept/a', 'folder/b')
  // `folder/link` is met only while the tree is walked, the other links are deleted directly.
  for (const name of ['folder/link', 'link', 'other link']) symlinkSync(at('kept'), at(name))
  for (const name of ['dead', 'other dead']) symlinkSync(at('nowhere'), at(name))
  for (const name of ['folder', 'link', 'dead']) deleteTree(at(name))
  for (const name of ['other link', 'other dead']) deleteFile(at(name))
  // `a` is still in `kept`, so no deletion went through a link to its target.
  expect([left(), readdirSync(at('kept'))]).toEqual([['kept'], ['a']])
})
