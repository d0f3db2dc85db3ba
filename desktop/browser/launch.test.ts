/*
 * Plays the running browser with a local socket server that answers only once the request has
 * ended, and checks what openAppWindow wrote to it.
 */
import { mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openAppWindow } from './launch'

test.skipIf(process.platform === 'win32')(
  'a browser that listens until the end of a request opens its window',
  async () => {
    const profile = mkdtempSync(join(tmpdir(), 'profile-'))
    let asked = ''
    // Without allowHalfOpen, the server's side would end together with the client's, and 'ACK'
    // could not follow.
    const browser = createServer({ allowHalfOpen: true }, socket => {
      socket.on('data', data => {
        asked += data
      })
      socket.on('end', () => socket.end('ACK'))
    })
    onTestFinished(() => {
      browser.close()
      rmSync(profile, { recursive: true })
    })
    const path = join(profile, 'socket')
    await new Promise<void>(resolve => browser.listen(path, resolve))
    // openAppWindow reads this link and connects to the path it names.
    symlinkSync(path, join(profile, 'SingletonSocket'))

    const options = { path: '/none', profile, serverPort: 0, headless: false, log: console.error }
    await openAppWindow(options, 'http://page/')
    expect(asked).toMatch(/^START\0.*\0--app=http:\/\/page\/$/s)
  },
)
