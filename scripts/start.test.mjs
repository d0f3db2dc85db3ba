/*
 * Runs the real set-up and start scripts as child processes on throwaway copies of the source
 * tree: first while other processes occupy the folder, then with a fake npm and fake browsers as
 * the whole PATH. Both tests get their folder from freshCopy and judge by what the scripts print
 * and, in the first, by exit status and by what lies in the folder afterwards. Clean-up is
 * registered with onTestFinished, so it also happens when an expectation fails.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { isOccupied } from '../desktop/system/occupied-folder.mjs'

const root = join(import.meta.dirname, '..')

/** As it is fetched, without any packages. */
async function freshCopy() {
  // The space in the name is deliberate use of a path that breaks where it is joined into a
  // command without quotes.
  const folder = mkdtempSync(join(tmpdir(), 'from here-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const needed = ['scripts', 'desktop/system', 'desktop/browser/find-browser.mjs', 'package-lock.json', 'package.json']
  for (const name of needed) await cp(join(root, name), join(folder, name), { recursive: true })
  return folder
}

test('while copies run from a folder, nothing is installed or built there, and one is told to quit them', async () => {
  const folder = await freshCopy()
  // It prints only after occupy has settled, so the first output tells the test that the folder is
  // taken. The interval keeps the process alive until it is killed.
  const script = `import { occupy } from './desktop/system/occupied-folder.mjs'
    await occupy('.'); console.log('runs'); setInterval(() => {}, 1000)`
  const startCopy = async () => {
    const copy = spawn(process.execPath, ['--input-type=module', '-e', script], { cwd: folder })
    onTestFinished(() => copy.kill())
    await once(copy.stdout, 'data')
    return async () => {
      copy.kill()
      await once(copy, 'exit')
    }
  }
  const quitFirst = await startCopy()
  const quitSecond = await startCopy()
  // One of two copies ends while the other still runs: the folder must count as occupied until the
  // last has gone.
  await quitFirst()
  for (const command of ['start', 'test']) {
    const { status, stderr } = spawnSync(process.execPath, [`scripts/${command}.mjs`], {
      cwd: folder,
      encoding: 'utf8',
    })
    expect([status, stderr]).toEqual([1, expect.stringContaining('Quit it first')])
  }
  expect(['dist', 'node_modules'].filter(name => existsSync(join(folder, name)))).toEqual([])
  await quitSecond()
  expect(await isOccupied(folder)).toBe(false)
})

test.skipIf(process.platform === 'win32')(
  'the set-up names what npm leaves out without a word, and goes on once it is there, with a browser that is no snap',
  async () => {
    const folder = await freshCopy()
    const version = '1.0.0'
    // Of the three optional packages only native-here fits this system and processor, so its
    // absence must be reported. The set-up has to get by without native-there and never, which the
    // fake npm does not bring in either run.
    const packages = {
      '': {},
      'node_modules/always': { version },
      'node_modules/native-here': { version, optional: true, os: [process.platform], cpu: [process.arch] },
      'node_modules/native-there': { version, optional: true, os: ['win32'], cpu: [process.arch] },
      'node_modules/never': { version, optional: true },
    }
    writeFileSync(join(folder, 'package-lock.json'), JSON.stringify({ packages }))

    const programs = join(folder, 'programs')
    mkdirSync(programs)
    const program = (name, text) => writeFileSync(join(programs, name), text, { mode: 0o755 })
    // Stands in for npm: whatever its arguments, it creates just the named packages and the lock
    // file inside node_modules, and succeeds. A package left out of the names is thus missing
    // without any error.
    const npmBrings = (...names) =>
      program(
        'npm',
        `#!${process.execPath}
        import { mkdirSync, writeFileSync } from 'node:fs'
        for (const name of ${JSON.stringify(names)}) {
          mkdirSync('node_modules/' + name, { recursive: true })
          writeFileSync('node_modules/' + name + '/package.json', '{ "version": "${version}" }')
        }
        writeFileSync('node_modules/.package-lock.json', '{}')`,
      )
    const setUp = () => {
      const script = `import { setUp } from './scripts/setup.mjs'; await setUp(); console.log('ready')`
      const env = { PATH: programs }
      const { stdout, stderr } = spawnSync(process.execPath, ['--input-type=module', '-e', script], {
        ...{ cwd: folder, env, encoding: 'utf8' },
      })
      return stdout + stderr
    }

    // Two disguises of a snap: a link that leads to snap, and a shell script that hands over to
    // /snap/bin. Neither may count as a browser, hence the advice to install Chrome.
    program('snap', '')
    symlinkSync('snap', join(programs, 'chromium'))
    program('chromium-browser', '#!/bin/sh\n\nexec /snap/bin/chromium "$@"\n')
    npmBrings('always')
    const told = setUp()
    for (const text of ['on this computer: native-here.', 'install Google Chrome']) expect(told).toContain(text)
    program('google-chrome-stable', '#!/bin/bash\nexec /opt/google/chrome/chrome "$@"\n')
    npmBrings('always', 'native-here')
    expect(setUp()).toMatch(/^ready$/m)
  },
)
