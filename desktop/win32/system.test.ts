/*
 * Tries the Windows side of the program against the system itself, from the recycle bin to dialogs
 * on the screen. The tests share one temporary folder, which goes after the last of them, so each
 * uses names there that the others leave alone. On other platforms they are skipped, though the
 * folder is still made and removed.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import { signerOf } from '..'
import { claimSingleCopy, onSecondStart } from '../system/single-copy'
import { create, faceOf, method, startCom } from './calls/com'
import { commandLineOf } from './calls/processes'
import * as windows from './calls/windows'
import { dialogs } from './dialogs'
import { opener } from './opening'
import { isOwnPeer } from './peer'
import { openSession } from './session'

const onWindows = test.runIf(process.platform === 'win32')
/**
 * Under Wine, which WINEPREFIX gives away, windows need a DISPLAY as well. With neither variable
 * set on Windows, the test runs.
 */
const withScreen = test.runIf(process.platform === 'win32' && (!process.env.WINEPREFIX || !!process.env.DISPLAY))
const root = mkdtempSync(join(tmpdir(), 'system-'))
afterAll(() => rmSync(root, { recursive: true, force: true }))

onWindows('the recycle bin takes files and folders, and says so only of those', async () => {
  // The name has a space and letters outside Latin, so a path that is cut or wrongly encoded on
  // its way to Windows fails here.
  const folder = join(root, '旧 folder')
  mkdirSync(folder)
  writeFileSync(join(folder, 'a.txt'), 'a')
  await opener.trash(join(folder, 'a.txt'))
  await opener.trash(folder)
  expect(existsSync(folder)).toBe(false)
  // The folder has just gone, so a second try must reject rather than look like a success.
  await expect(opener.trash(folder)).rejects.toThrow('ENOENT')
})

onWindows('a shortcut tells where it leads, a program its icon, and a failure its reason', async () => {
  // COM has to be started on a thread before that thread makes objects, and this test makes one
  // itself.
  startCom()
  const link = create('00021401-0000-0000-c000-000000000046', '000214f9-0000-0000-c000-000000000046')
  // COM methods are called by their place in the interface's table. Number and signature must fit
  // the interface that was asked for, or the call lands in another method.
  method<[path: string]>(20, 'str16 path')(link, process.execPath)
  const file = join(root, 'Node.lnk')
  const save = method<[path: string, remember: boolean]>(6, 'str16 path, bool remember')
  // Saving belongs to another interface of the same object, so that one is asked for first.
  save(faceOf(link, '0000010b-0000-0000-c000-000000000046'), file, false)
  // Windows ignores case in paths, so the comparison does too.
  expect((await opener.readShortcut?.(file))?.toLowerCase()).toBe(process.execPath.toLowerCase())
  expect(await opener.readShortcut?.(join(root, 'none.lnk'))).toBeNull()
  expect(await opener.programIcon?.(process.execPath)).toMatch(/^data:image\/png;base64,.{500}/)
  expect(await opener.open(join(root, 'none.txt'))).not.toBe('')
})

onWindows('the key for secrets opens again, and one that can’t be opened gives way to a new one', async () => {
  const { keyStore } = await openSession({ name: 'Desk', appId: 'desk.test', icon: '', root, browser: '' })
  expect(await keyStore?.find()).toBeNull()
  await keyStore?.keep(Buffer.from('a key'))
  expect(String(await keyStore?.find())).toBe('a key')
  // These four letters decode to three bytes that were never sealed. Opening them throws, and
  // find() answers null as if there were no key.
  writeFileSync(join(root, 'key'), 'AAAA')
  expect(await keyStore?.find()).toBeNull()
  await keyStore?.keep(Buffer.from('another'))
  expect([String(await keyStore?.find()), readFileSync(join(root, 'key-unreadable'), 'utf8')]).toEqual([
    'another',
    'AAAA',
  ])
  // A folder in the key's place gives an error other than ENOENT. It must come through, because
  // null would tell the caller that a new key may be made.
  rmSync(join(root, 'key'))
  mkdirSync(join(root, 'key')) // nobody can read a folder as a file
  await expect(keyStore?.find()).rejects.toThrow()
})

onWindows('only a program that nobody has changed is its maker’s', async () => {
  // This holds for a Node that carries its publisher's signature; one built at home would fail
  // here.
  expect(await signerOf(process.execPath)).toBe('OpenJS Foundation')
  const changed = join(root, 'changed.exe')
  const bytes = readFileSync(process.execPath)
  // One flipped bit is enough, as when 6 becomes 7. The signature is still in the copy but no
  // longer fits the contents. The file must be longer than 5,000,000 bytes, or the read throws.
  bytes.writeUInt8(bytes.readUInt8(5_000_000) ^ 1, 5_000_000)
  writeFileSync(changed, bytes)
  expect(await signerOf(changed)).toBe('')
})

onWindows('the command line of a process is known, and none of one that has gone', async () => {
  // The child stays for a minute so that it can still be asked about. Its last argument has a
  // space, and therefore arrives in quotes.
  const child = spawn(process.execPath, ['-e', 'setTimeout(() => {}, 60_000)', '世界 two'], { stdio: 'ignore' })
  await once(child, 'spawn')
  expect(commandLineOf(child.pid ?? 0)).toMatch(/node.exe.* -e .*"世界 two"$/)
  child.kill()
  // kill() doesn't wait for the end of the process, so the exit is awaited before asking again.
  await once(child, 'exit')
  expect(commandLineOf(child.pid ?? 0)).toBe('')
})

onWindows('whoever connects is known, and nobody is not let in', async () => {
  const server = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const client = connect((server.address() as AddressInfo).port, '127.0.0.1')
  const [socket] = (await once(server, 'connection')) as [Socket]
  const { remoteAddress, remotePort = 0, localAddress, localPort } = socket
  // Only the remote port differs between the two questions. The real one belongs to a connection
  // of this process; from port 1 there is none, and the answer must be false rather than an error.
  const from = (port: number) => isOwnPeer({ remoteAddress, remotePort: port, localAddress, localPort } as Socket)
  expect([await from(remotePort), await from(1)]).toEqual([true, false])
  client.destroy()
})

onWindows('a folder belongs to one copy of the program', async () => {
  const told = vi.fn()
  onSecondStart(told)
  expect(await claimSingleCopy(root)).toBe(true)
  expect(await claimSingleCopy(root)).toBe(false)
  // Nothing waits here, so the first claim must have heard of the second by the time that one is
  // refused.
  expect(told).toHaveBeenCalledTimes(1)
})

withScreen('a dialog that is closed was cancelled', async () => {
  const question = { title: 'A question', message: 'Go on?', buttons: ['Yes', 'No'], default: 0, cancel: 1 }
  // Both dialogs are asked for before either is closed, and Promise.all keeps the answers in this
  // order whichever ends first.
  const answers = Promise.all([dialogs.openFiles(null, { title: 'Some files' }), dialogs.ask(null, question)])
  for (const title of ['Some files', 'A question']) {
    const find = () =>
      windows.allWindows().find(window => windows.titleOf(window) === title && windows.isVisible(window))
    await expect.poll(find).toBeTruthy()
    windows.close(find() ?? 0)
  }
  // No files for the first, and for the second the index given as `cancel`, which is "No".
  expect(await answers).toEqual([[], 1])
})
