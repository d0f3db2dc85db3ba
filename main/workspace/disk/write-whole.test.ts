/*
 * Runs the guarded writes on real files and looks at what the folder holds during and after them.
 * A pipe as the content stops a write halfway; spies on the file system calls and a changed
 * `process.platform` force the routes that a plain disk would not take. Most checks come down to
 * two things: whether the target holds its old or its new content, and whether a copy was left
 * beside it.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, chownSync, lstatSync, readdirSync, statSync, symlinkSync, utimesSync } from 'node:fs'
import { link, lstat, open, rename } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ChangedMeanwhile } from '../../../shared/tools/tool-failure'
import { Workspace } from '../workspace.fixture'
import { versionOf } from './stat-of'
import { createGuarded, overwriteGuarded } from './write-whole'

// The real functions still run; single calls can be made to fail.
vi.mock('node:fs/promises', { spy: true })

const isRoot = process.getuid?.() === 0
const bytes = Buffer.from('new')

function workspace() {
  // The backup lies outside the root, so `names` doesn't list it.
  const space = new Workspace({ 'a.txt': 'old', '../backup': 'old' })
  return Object.assign(space, {
    names: () => readdirSync(space.root).sort(),
    overwrite: (name: string, content: Parameters<typeof overwriteGuarded>[2] = bytes, version?: string) =>
      overwriteGuarded(space.path(name), [space.root], content, space.path('../backup'), version ? { version } : {}),
    create: (name: string, content: Parameters<typeof createGuarded>[2] = bytes) =>
      createGuarded(space.path(name), [space.root], content),
  })
}

test('until all is written, a file holds what it held and a new one is not there', async () => {
  const space = workspace()
  const file = join(space.base, 'pipe')
  execFileSync('mkfifo', [file])
  const halfWay = async (writing: Promise<void>, look: () => void) => {
    // Opening a pipe for writing waits for its reader, and `fill` opens it only after the copy has
    // been made.
    const pipe = await open(file, 'w')
    await pipe.write('half')
    // The copy's name begins with a dot and sorts before "a.txt", so the first name is the copy
    // once it exists.
    await expect.poll(() => space.read(space.names()[0] ?? '')).toBe('half')
    look()
    await pipe.write(', whole')
    await pipe.close()
    await writing
  }
  await halfWay(space.overwrite('a.txt', { file }), () => expect(space.read('a.txt')).toBe('old'))
  await halfWay(space.create('b.txt', { file }), () => expect(space.names()).not.toContain('b.txt'))
  expect(space.names().map(name => space.read(name))).toEqual(['half, whole', 'half, whole'])

  // The link finds the name taken, and so does the exclusive opening in `createInPlace`: the file
  // made by hand stays.
  const overtaken = halfWay(space.create('c.txt', { file }), () => space.write('c.txt', 'by hand'))
  await expect(overtaken).rejects.toThrow('EEXIST')
  expect([space.names(), space.read('c.txt')]).toEqual([['a.txt', 'b.txt', 'c.txt'], 'by hand'])

  const version = versionOf(statSync(space.path('a.txt'), { bigint: true }))
  // The edit by hand shrinks the file from 11 bytes to 7, so its version no longer fits when the
  // copy is ready to take its place.
  const saved = halfWay(space.overwrite('a.txt', { file }, version), () => space.write('a.txt', 'by hand'))
  await expect(saved).rejects.toThrow(ChangedMeanwhile)
  await link(space.path('a.txt'), join(space.base, 'other name')) // now it is written in place
  // A second name rules out a copy. The version is compared before `fill` empties the file, or the
  // edit would be lost here.
  await expect(space.overwrite('a.txt', bytes, version)).rejects.toThrow(ChangedMeanwhile)
  expect(space.read('a.txt')).toBe('by hand')
})

test('a link stays a link, a file keeps its mode and owner, and what a killed run left goes', async () => {
  const space = workspace()
  symlinkSync('a.txt', space.path('link'))
  // Before the mode is set, as a change of owner can clear the setgid bit.
  if (isRoot) chownSync(space.path('a.txt'), 1234, 5678)
  chmodSync(space.path('a.txt'), isRoot ? 0o2750 : 0o750) // the system takes that bit when anybody else writes
  space.write('.tavrin-0123456789ab.tmp', 'half')
  // Only copies older than this process are removed, and one from 1970 is. A folder is cleared
  // once per process, so this must come before the first write here.
  utimesSync(space.path('.tavrin-0123456789ab.tmp'), 1, 1)
  const { mode, uid, gid } = statSync(space.path('a.txt'))
  await space.overwrite('link')
  expect(statSync(space.path('a.txt'))).toMatchObject({ mode, uid, gid, size: 3 })
  expect([space.read('a.txt'), lstatSync(space.path('link')).isSymbolicLink()]).toEqual(['new', true])
  expect(space.names()).toEqual(['a.txt', 'link'])
})

test('where a copy cannot take the place, the file itself is written; no failure leaves anything', async () => {
  const space = workspace()
  const unreadable = { file: space.path('gone') }
  // The first pass goes by a copy; the link made at its end sends the second in place.
  for (const hasOtherName of [false, true]) {
    await expect(space.overwrite('a.txt', unreadable)).rejects.toThrow('ENOENT')
    await expect(space.create('b.txt', unreadable)).rejects.toThrow('ENOENT')
    expect([space.names(), space.read('a.txt')]).toEqual([['a.txt'], 'old'])
    if (!hasOtherName) await link(space.path('a.txt'), join(space.base, 'other name'))
  }
  // As on a file system without links: `createInPlace` takes over.
  vi.mocked(link).mockRejectedValueOnce(new Error('EPERM'))
  await space.create('b.txt', Buffer.from('first'))
  // The failed rename makes `replaceByCopy` answer false, and the file that is already open is
  // filled instead.
  vi.mocked(rename).mockRejectedValueOnce(new Error('EBUSY'))
  await space.overwrite('b.txt')
  expect([space.names(), space.read('b.txt')]).toEqual([['a.txt', 'b.txt'], 'new'])
})

test('on macOS a file stays the same one, with all that belongs to it', async () => {
  const space = workspace()
  const { platform } = process
  Object.defineProperty(process, 'platform', { value: 'darwin' })
  onTestFinished(() => void Object.defineProperty(process, 'platform', { value: platform }))
  const { ino } = statSync(space.path('a.txt'))
  await space.overwrite('a.txt')
  // A rename would have brought the inode of the copy.
  expect([statSync(space.path('a.txt')).ino, space.read('a.txt')]).toEqual([ino, 'new'])
})

test.skipIf(isRoot)('a file that may not be written is refused; its folder need not allow anything', async () => {
  const space = workspace()
  // The folder would still allow a rename; it is the opening for writing that refuses.
  chmodSync(space.path('a.txt'), 0o444)
  await expect(space.overwrite('a.txt')).rejects.toThrow('EACCES')
  chmodSync(space.path('a.txt'), 0o644)
  // Now no copy can be made beside the file, which `unlessRefused` takes as a reason to write in
  // place.
  chmodSync(space.root, 0o555)
  await space.overwrite('a.txt').finally(() => chmodSync(space.root, 0o755))
  expect(space.read('a.txt')).toBe('new')
})

test('on Windows a file is the same one where only its path tells all of its drive; elsewhere it is another', async () => {
  const space = workspace()
  // The unmocked function, or the mock would call itself.
  const { lstat: look } = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises')
  vi.mocked(lstat).mockImplementation(async path => {
    const lying = await look(path, { bigint: true })
    // Sets bits above the lower 32, for the path only: a drive 2049 becomes 21474838529 here,
    // while the open file still tells 2049. `driveOf` cuts both to 2049 on Windows and compares
    // them whole elsewhere.
    return Object.assign(lying, { dev: lying.dev | (5n << 32n) }) as never
  })
  const { platform } = process
  const runOn = (value: string) => Object.defineProperty(process, 'platform', { value })
  onTestFinished(() => {
    runOn(platform)
    vi.mocked(lstat).mockReset()
  })
  runOn('linux')
  await expect(space.overwrite('a.txt')).rejects.toThrow(ChangedMeanwhile)
  runOn('win32')
  await space.overwrite('a.txt')
  expect(space.read('a.txt')).toBe('new')
})
