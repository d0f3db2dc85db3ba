import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { openSession } from './session'

const folder = mkdtempSync(join(tmpdir(), 'keychain-'))

beforeAll(() => vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`))
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

it('only a keychain that says so has no key', async () => {
  const { keyStore } = await openSession({ name: 'Desk', appId: 'desk.test', icon: '', root: folder })
  const answer = (line: string) => writeFileSync(join(folder, 'security'), `#!/bin/sh\n${line}\n`, { mode: 0o755 })
  answer('echo 6b6579')
  expect(String(await keyStore?.find())).toBe('key')
  answer('echo "The specified item could not be found in the keychain." >&2; exit 44')
  expect(await keyStore?.find()).toBeNull()
  answer('echo "User interaction is not allowed." >&2; exit 36')
  await expect(keyStore?.find()).rejects.toThrow('not allowed')
})
