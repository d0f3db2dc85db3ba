/*
 * Puts `applyOrder` through real swaps, with small scripts as archives and Node itself as the
 * executable. Each case has a folder of its own with an old program still running, a new file and
 * an order; afterwards the exit codes, the report and the program that was started again are
 * checked. The cases can run at the same time because they share no files.
 */
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { checksumOf } from '../../../tests/services/releases'
import { applyOrder, type UpdateApplyOrder } from './apply'

const root = mkdtempSync(join(tmpdir(), 'apply-'))
afterAll(() => rmSync(root, { recursive: true, force: true }))

/** A program of one file. It leaves its mark when it is tested, and else says that it was started. */
const program = (name: string) => `const [mark] = process.argv.slice(2).map(arg => arg.split('selftest=')[1])
require('fs').writeFileSync(mark ?? __dirname + '/started', '${name} ' + process.argv.slice(2))`

/** As on a full disk, no further file can be made beside the archive. */
const noRoom = "require('fs').mkdirSync(__filename + '.new')"

// In the case without room, the crashing version puts a folder where the copy's temporary file
// would go. Copying back would fail there, so "rolledback" proves that the old archive returned by
// a rename.
test.concurrent.for([
  { what: 'loads', code: program('new'), result: 'applied', error: undefined },
  { what: 'crashes', code: 'process.exit(3)', result: 'rolledback', error: 'did not start: exit 3' },
  { what: 'leaves no room for a copy', code: `${noRoom}; process.exit(3)`, result: 'rolledback', error: 'exit 3' },
  { what: 'leaves no mark', code: '', result: 'rolledback', error: 'did not start: exit 0' },
  { what: 'hangs', code: "process.on('SIGTERM', () => {}); for (;;);", result: 'rolledback', error: 'ETIMEDOUT' },
  { what: 'was changed', code: program('new'), sha256: '00', result: 'failed', error: 'not as it was downloaded' },
  { what: 'finds no room', code: program('new'), blocked: true, result: 'failed', error: 'could not be kept' },
])('a new version that $what: $result', async ({ what, code, sha256, blocked, result, error }, { expect }) => {
  const dir = mkdtempSync(join(root, 'case-'))
  const at = (name: string) => join(dir, name)
  writeFileSync(at('app.cjs'), program('the longer old one'))
  writeFileSync(at('new.bin'), code)
  // If this mark weren't deleted before the self-test, the version that leaves no mark would seem
  // to have loaded.
  writeFileSync(at('mark'), 'left by an earlier swap')
  // A folder under the backup's name can be neither replaced by a file nor written into, so all 40
  // tries to keep the old archive fail.
  if (blocked) mkdirSync(at('app-prev.cjs'))
  // The old program is still there for a moment, and must find its own file until it has gone.
  const stillOld = "setTimeout(() => process.exit(+!fs.readFileSync('app.cjs').includes('old one')), 800)"
  // After 800 ms it exits with 0 if `app.cjs` is still the old program, and with 1 if the swap
  // came too early.
  const old = spawn(process.execPath, ['-e', stillOld], { cwd: dir })
  const order: UpdateApplyOrder = {
    ...{ pid: old.pid ?? 0, file: at('new.bin'), asar: at('app.cjs'), marker: at('mark'), report: at('report') },
    ...{ exe: process.execPath, exeArgs: [at('app.cjs')], version: '2.0', relaunch: true, hidden: true },
    sha256: sha256 ?? checksumOf(Buffer.from(code)).sha256.toLowerCase(),
  }
  writeFileSync(at('order'), JSON.stringify(order))
  // A pause of 1 ms keeps the 40 tries short. Only the hanging version gets a short self-test; the
  // others need time to start Node on a busy machine.
  const patience = { quit: 15_000, retry: 1, selftest: what === 'hangs' ? 500 : 15_000 }
  // The first 0 means that the order was carried out, even if the swap failed. The second shows
  // that the old program ended with its own file still in place.
  expect([await applyOrder(at('order'), patience), old.exitCode]).toEqual([0, 0])

  const report = JSON.parse(readFileSync(at('report'), 'utf8'))
  // For the version that loads, `error` is undefined on both sides, as JSON leaves such a field
  // out of the report.
  expect([report.result, report.error]).toEqual([result, error && expect.stringContaining(error)])
  const started = () => existsSync(at('started')) && readFileSync(at('started'), 'utf8')
  // The program is started detached and writes its file later, hence the polling. Whatever went
  // wrong, the old version must be the one that runs, with the hidden flag passed on.
  await expect.poll(started).toBe(`${error ? 'the longer old one' : 'new'} --tavrin-hidden`)
})

test('half an order changes nothing', async () => {
  writeFileSync(join(root, 'order'), '{"version":"2.0"}')
  // An order without its required fields is turned down before any file is touched, and the exit
  // code is 1.
  expect(await applyOrder(join(root, 'order'))).toBe(1)
})
