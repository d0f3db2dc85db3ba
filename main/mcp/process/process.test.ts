/*
 * Checks how a server's command line and environment are put together, partly with real processes.
 * The rules for Windows are tested twice: as plain text on whichever system runs the tests, and on
 * Windows itself with a batch file that reports the arguments it received.
 */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import { lacks } from '../../../tests/lacks'
import { practiceProgram } from '../../../tests/services/mcp'
import { pathOfShell } from './server-env'
import { spawnStdioServer } from './spawn-server'
import { resolveWindowsCommand, windowsLaunch } from './windows-command'

/**
 * Writes a reference as literal text: `HOME` gives `${HOME}`, with nothing filled in yet.
 */
const reference = (inside: string) => `\${${inside}}`

test('a server gets its arguments as they are written, with references filled in', async () => {
  const tell = 'console.log(JSON.stringify([process.cwd(), process.env.PATH, ...process.argv.slice(1)]))'
  // `own` finds OWN regardless of case, and with `env:OWN` makes the two equal results below.
  // EMPTY is set, so its empty text beats the default `no`, while UNSET takes its default or stays
  // as written. `constructor` must not be found on the prototype of the environment object.
  const args = ['a b; $(id)', ...['own', 'env:OWN', 'EMPTY:-no', 'UNSET:-yes', 'UNSET', 'constructor'].map(reference)]
  const env = { OWN: `${reference('HOME')}/data`, EMPTY: '' }
  // The path of an executable is no folder, so the process has to start in the home folder.
  const { stdout } = spawnStdioServer({ ...practiceProgram(), args: ['-e', tell, ...args], env, cwd: process.execPath })
  expect(JSON.parse(stdout ? await text(stdout) : '')).toEqual([
    homedir(),
    expect.stringContaining(join(homedir(), '.cargo/bin')),
    ...[
      'a b; $(id)',
      ...Array(2).fill(`${process.env.HOME}/data`),
      '',
      'yes',
      reference('UNSET'),
      reference('constructor'),
    ],
  ])
})

test.skipIf(lacks.shell)(
  'the PATH is picked from all that a shell says, and a shell that is missing gives none',
  async () => {
    const dir = mkdtempSync(join(tmpdir(), 'shell-'))
    onTestFinished(() => rmSync(dir, { recursive: true }))
    // `$2` is the command that `pathOfShell` passes after `-ilc`. The greeting has a slash in it
    // as a path would, so only the text between the markers may count.
    writeFileSync(join(dir, 'shell'), '#!/bin/sh\necho Welcome /home\nPATH=/my/tools\neval "$2"\necho Bye', {
      mode: 0o755,
    })
    expect([await pathOfShell(join(dir, 'shell')), await pathOfShell(join(dir, 'none'))]).toEqual(['/my/tools', ''])
  },
)

test('on Windows a batch file is found, and no argument becomes a command', () => {
  const env = { Path: 'C:\\Windows;C:\\Program Files\\nodejs', ComSpec: 'C:\\cmd.exe' }
  const files = ['C:\\Program Files\\nodejs\\npx', 'C:\\Program Files\\nodejs\\npx.CMD']
  // The file without an ending is passed over, since a bare `npx` is tried only with the endings
  // of the default list.
  const npx = resolveWindowsCommand('npx', env, path => files.includes(path))
  // A quote becomes two, `%x` becomes `%%cd:~,%x`, and the backslash that ends `D:\` is doubled so
  // that it doesn't escape the closing quote.
  expect(windowsLaunch(npx, ['say "&calc', '%x', 'D:\\'], env)).toEqual({
    command: 'C:\\cmd.exe',
    args: [
      ...['/e:on', '/v:off', '/d', '/s', '/c'],
      String.raw`""C:\Program Files\nodejs\npx.CMD" "say ""&calc" "%%cd:~,%x" "D:\\""`,
    ],
    verbatim: true,
  })
  expect(windowsLaunch('uvx.exe', ['a&b'], env)).toEqual({ command: 'uvx.exe', args: ['a&b'], verbatim: false })
})

test.runIf(process.platform === 'win32')('what a batch file hands on arrives as it was, and runs nothing', () => {
  const dir = mkdtempSync(join(tmpdir(), 'a batch '))
  onTestFinished(() => rmSync(dir, { recursive: true }))
  writeFileSync(join(dir, 'say.js'), 'console.log(JSON.stringify(process.argv.slice(2)))')
  // `%*` puts the arguments into a second command line, where they are read as code again.
  writeFileSync(join(dir, 'say.cmd'), `@"${process.execPath}" "%~dp0\\say.js" %*\r\n`)
  const args = ['a&echo b', 'say "&echo b', 'a|b"|more', '<x">y', 'a^&"b^&c', '!x!', 'a\\"b', '', 'D:\\']
  const launch = windowsLaunch(join(dir, 'say.cmd'), args, process.env as Record<string, string>)
  const { stdout } = spawnSync(launch.command, launch.args, { windowsVerbatimArguments: true, encoding: 'utf8' })
  // A command that slipped out would print something besides the JSON or swallow it, and this
  // would fail.
  expect(JSON.parse(stdout)).toEqual(args)
})
