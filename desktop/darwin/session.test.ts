/*
 * Tests the session against scripts that take the place of the system's `security`, `osascript`
 * and `open`. They lie in a temporary folder that comes first in PATH, so programs started by name
 * are found there. Each test writes its scripts before the call that runs them.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openSession } from './session'

const folder = mkdtempSync(join(tmpdir(), 'keychain-'))

const program = {
  name: 'Desk',
  appId: 'desk.test',
  icon: '',
  root: folder,
  browser: '/Apps/Chrome.app/Contents/Chrome',
}
/**
 * The mode makes the file executable. A second call with the same name replaces the script, which
 * lets one test go through several answers.
 */
const standIn = (name: string, script: string) => writeFileSync(join(folder, name), script, { mode: 0o755 })

beforeAll(() => vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`))
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

test('only a keychain that says so has no key', async () => {
  const { keyStore } = await openSession(program)
  const answer = (line: string) => standIn('security', `#!/bin/sh\n${line}\n`)
  // The key is printed as hexadecimal digits: 6b, 65 and 79 are the letters of "key".
  answer('echo 6b6579')
  expect(String(await keyStore?.find())).toBe('key')
  answer('echo "The specified item could not be found in the keychain." >&2; exit 44')
  expect(await keyStore?.find()).toBeNull()
  // This failure must come through as an error. As null, it would look the same as a keychain
  // without a key.
  answer('echo "User interaction is not allowed." >&2; exit 36')
  await expect(keyStore?.find()).rejects.toThrow('not allowed')
})

test('what the browser of our windows would show opens in another one of its kind', async () => {
  // This replacement chooses a program by the last three letters of the address: "web" belongs to
  // the bundle that holds `program.browser`, "pdf" to another one, and anything else to none.
  standIn(
    'osascript',
    `#!/usr/bin/env node
const [script, values] = process.argv.slice(5)
globalThis.Application = { currentApplication: () => ({}) }
globalThis.ObjC = { import() {} }
const programOf = url => ({ web: '/Apps/Chrome.app', pdf: '/Apps/Preview.app' })[url.slice(-3)]
const URLForApplicationToOpenURL = url => programOf(url) && { path: { js: programOf(url) } }
globalThis.$ = {
  NSURL: { fileURLWithPath: path => 'file://' + path, URLWithString: text => text },
  NSWorkspace: { sharedWorkspace: { URLForApplicationToOpenURL } },
}
console.log(new Function(script + '; return run')()([values]))`,
  )
  const log = join(folder, 'opened')
  // With IFS set, "$*" joins the arguments by "|", so the log shows that "/a b.web" arrived as one
  // argument despite its space.
  standIn('open', `#!/bin/sh\nIFS='|'; echo "$*" >> ${log}\n`)
  const { opener } = await openSession(program)
  // The first two would go to the browser's own bundle and are therefore started with `-na`, as a
  // new instance. The others are left to plain `open`. Waiting for each keeps the log in this
  // order.
  for (const target of ['https://a.web', '/a b.web', '/a.pdf', '/unknown']) expect(await opener.open(target)).toBe('')
  expect(readFileSync(log, 'utf8').trim().split('\n')).toEqual([
    '-na|/Apps/Chrome.app|--args|https://a.web',
    '-na|/Apps/Chrome.app|--args|/a b.web',
    '/a.pdf',
    '/unknown',
  ])
})
