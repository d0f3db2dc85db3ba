/*
 * Checks that titles, messages and paths reach the system's script programs as data and not as
 * script text. Fake programs, found through PATH, take the place of the real ones, and the dialogs
 * of both systems run against them on whatever system the tests run.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { dialogs as mac } from '../darwin/dialogs'
import { dialogs as windows } from '../win32/dialogs'

// Stand-ins for the two systems' script programs. One runs the script with dialogs that answer by themselves, the other
// answers what it was given.
const osascript = `#!/usr/bin/env node
const [script, values] = process.argv.slice(5)
const picked = () => '/picked'
globalThis.Path = String
globalThis.Application = { currentApplication: () => ({
  activate() {}, chooseFile: picked, chooseFolder: picked, chooseFileName: options => options.defaultName,
  displayDialog: (text, o) => ({ buttonReturned: text.includes(o.withTitle) ? o.buttons[1] : '' }),
}) }
console.log(new Function(script + '; return run')()([values]))`
/**
 * Gives back the title from `SCRIPT_VALUES` only if the decoded script lacks the word "evil";
 * otherwise the answer is "pasted", which fails the test.
 */
const powershell = `#!/usr/bin/env node
const script = Buffer.from(process.argv.at(-1), 'base64').toString('utf16le')
console.log(script.includes('Title') && !script.includes('evil') ? JSON.parse(process.env.SCRIPT_VALUES).title : 'pasted')`

const folder = mkdtempSync(join(tmpdir(), 'scripts-'))
/**
 * Has quotes, a backslash, substitutions, the end of a PowerShell here-string and characters
 * beyond ASCII, but no slash, so it can also serve as a file name.
 */
const evil = `evil '"; \${1} $(id) \\ \`'@ 标题`

beforeAll(() => {
  for (const [name, text] of Object.entries({ osascript, 'powershell.exe': powershell })) {
    writeFileSync(join(folder, name), text)
    chmodSync(join(folder, name), 0o755)
  }
  // In front of the old PATH, so that the fakes win over real programs, while their first line
  // still finds `node`.
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`)
})
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

it('nothing from outside becomes part of a script', async () => {
  expect(await windows.openFiles(null, { title: evil })).toEqual([evil])
  expect(await mac.openFiles(null, { title: evil })).toEqual(['/picked'])
  expect(await mac.openFolders(null, { title: evil, start: evil })).toEqual(['/picked'])
  expect(await mac.save(null, { title: evil, path: `/home/${evil}` })).toBe(evil)
  const question = { title: evil, message: evil, buttons: ['Yes', evil], default: 0, cancel: 0 }
  // The second button is the evil text itself. Default and cancel are both 0, so 1 can only come
  // from that button being recognised.
  expect(await mac.ask(null, question)).toBe(1)
})
