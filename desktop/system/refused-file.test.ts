/*
 * Lets Node load a file that is no native module, and checks that the explanation is found beneath
 * other errors.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { refusedFile } from './refused-file.mjs'

test('a native file that Windows refuses is named, whoever complained of it', () => {
  const folder = mkdtempSync(join(tmpdir(), 'native-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'broken.node')
  writeFileSync(file, 'no program')
  const failureOf = (path: string) => {
    try {
      return createRequire(file)(path)
    } catch (cause) {
      // Two layers deep, so looking at the outer error or its direct cause would not be enough.
      return new Error('npm has a bug', { cause: new Error('not found', { cause }) })
    }
  }
  // Other systems fail to load the file too, but get no advice about Windows.
  const told = process.platform === 'win32' ? expect.stringMatching(/broken\.node\n.*Smart App Control/) : null
  expect(refusedFile(failureOf(file))).toEqual(told)
  // A file that is not there fails with another code, so even Windows gets null.
  expect(refusedFile(failureOf('./missing.node'))).toBeNull()
})
