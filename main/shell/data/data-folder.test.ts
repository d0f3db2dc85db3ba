/*
 * Runs the takeover of former data folders against real folders in a temporary directory that
 * plays the part of the place where programs keep their data. Each test lays out old folders with
 * `put`, calls `migrateDataFolder`, then checks both the answer and what lies on the disk. The
 * tests cover moving, renaming, copying and failing.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { lacks } from '../../../tests/lacks'
import { migrateDataFolder } from './data-folder'

let appData: string
beforeEach(() => {
  appData = mkdtempSync(join(tmpdir(), 'appdata-'))
})
afterEach(() => rmSync(appData, { recursive: true, force: true }))

/**
 * The text of each file is its own path, so reading it after a move tells which file arrived.
 */
const put = (path: string) => {
  mkdirSync(dirname(join(appData, path)), { recursive: true })
  writeFileSync(join(appData, path), path)
}
const read = (path: string) => readFileSync(join(appData, path), 'utf8')

test.each([
  ['Orva/orva-data/settings.json', 'moved'],
  ['Zivel/zivel-data/settings.json', 'moved'],
  ['Tavrin/zivel-data/settings.json', 'renamed'],
])('%s is %s to where this version looks', async (old, how) => {
  put(old)
  put('Tavrin/web/cookies') // left by the browser of a start that failed
  expect(await migrateDataFolder(join(appData, 'Tavrin'), appData)).toMatch(how)
  expect(read('Tavrin/orva-data/settings.json')).toBe(old)
  // Two levels up is the product's folder. A moved one is gone from its old place, while in the
  // renamed case it is the root itself and stays.
  expect(existsSync(dirname(dirname(join(appData, old))))).toBe(old.startsWith('Tavrin'))
  // Now the target exists, so a second run has nothing to do.
  expect(await migrateDataFolder(join(appData, 'Tavrin'), appData)).toBeNull()
})

test('only the latest former folder is taken, and none when the root was chosen on purpose', async () => {
  put('Zivel/zivel-data/a')
  put('Orva/orva-data/b')
  // With null only the root itself is searched, and it does not exist here.
  expect(await migrateDataFolder(join(appData, 'elsewhere'), null)).toBeNull()
  await migrateDataFolder(join(appData, 'Tavrin'), appData)
  expect(readdirSync(join(appData, 'Tavrin/orva-data'))).toEqual(['b'])
  expect(read('Zivel/zivel-data/a')).toBeTruthy()
  if (!lacks.modes) expect(statSync(join(appData, 'Tavrin')).mode & 0o777).toBe(0o700)
})

test('data that cannot be moved is copied, and a failure leaves no data folder behind', async () => {
  put('Orva/orva-data/conversations/chat.json')
  const far = join(appData, 'another/disk/Tavrin') // nothing can be renamed into a folder that is not there yet
  expect(await migrateDataFolder(far, appData)).toMatch('copied')
  expect(read('another/disk/Tavrin/orva-data/conversations/chat.json')).toBe(
    read('Orva/orva-data/conversations/chat.json'),
  )

  // A plain file stands where a parent folder is needed, so both the move and the making of the
  // root fail.
  writeFileSync(join(appData, 'file'), '')
  await expect(migrateDataFolder(join(appData, 'file/Tavrin'), appData)).rejects.toThrow()
  expect(read('Orva/orva-data/conversations/chat.json')).toBeTruthy()
})
