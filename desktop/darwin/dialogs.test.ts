/*
 * Runs the dialogs against a replacement for osascript that is found first in PATH, and passes a
 * title full of quotes, backslashes, shell and template marks through each of them. Pasted into a
 * script's source, such text would break or change it; the expected answers come only if the
 * scripts still run as written.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { dialogs } from './dialogs'

// A stand-in for the system's script program: it runs the script with dialogs that answer by themselves.
const osascript = `#!/usr/bin/env node
const [script, values] = process.argv.slice(5)
const picked = () => '/picked'
globalThis.Path = String
globalThis.Application = { currentApplication: () => ({
  activate() {}, chooseFile: picked, chooseFolder: picked, chooseFileName: options => options.defaultName,
  displayDialog: (text, o) => ({ buttonReturned: text.includes(o.withTitle) ? o.buttons[1] : '' }),
}) }
console.log(new Function(script + '; return run')()([values]))`

const folder = mkdtempSync(join(tmpdir(), 'scripts-'))
const evil = `evil '"; \${1} $(id) \\ \`'@ 标题`

beforeAll(() => {
  writeFileSync(join(folder, 'osascript'), osascript, { mode: 0o755 })
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`)
})
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

it('nothing from outside becomes part of a script', async () => {
  expect(await dialogs.openFiles(null, { title: evil })).toEqual(['/picked'])
  expect(await dialogs.openFolders(null, { title: evil, start: evil })).toEqual(['/picked'])
  // The name holds no slash, so basename gives it back whole, and the replacement returns it as
  // the default name.
  expect(await dialogs.save(null, { title: evil, path: `/home/${evil}` })).toBe(evil)
  const question = { title: evil, message: evil, buttons: ['Yes', evil], default: 0, cancel: 0 }
  // The replacement presses button 1 only if the text contains the title. Otherwise its answer is
  // found in no list, and -1 would come back.
  expect(await dialogs.ask(null, question)).toBe(1)
})
