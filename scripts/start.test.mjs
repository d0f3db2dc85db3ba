import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { isOccupied } from '../desktop/system/occupied-folder.mjs'

const root = join(import.meta.dirname, '..')

test('while copies run from a folder, a start installs and builds nothing there, and tells to quit them', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'from here-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  for (const name of ['scripts', 'desktop/system', 'desktop/browser/names.json', 'package-lock.json', 'package.json']) {
    await cp(join(root, name), join(folder, name), { recursive: true })
  }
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
  await quitFirst()
  const { status, stderr } = spawnSync(process.execPath, ['scripts/start.mjs'], { cwd: folder, encoding: 'utf8' })
  expect([status, stderr]).toEqual([1, expect.stringContaining('Quit it first')])
  expect(['dist', 'node_modules'].filter(name => existsSync(join(folder, name)))).toEqual([])
  await quitSecond()
  expect(await isOccupied(folder)).toBe(false)
})
