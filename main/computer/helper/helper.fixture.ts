import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { onTestFinished } from 'vitest'

/** Null: no reply. */
export type PracticeAnswer = (command: string, words: string[]) => object | null

/** Stands in for the helper of Windows: a real program, which passes its lines on to the test. */
export async function startPracticeHelper(answer: PracticeAnswer, name = 'tavrin-hands-win32') {
  const appDir = mkdtempSync(join(tmpdir(), 'practice-helper-'))
  /** All requests so far, without their ids. */
  const heard: string[] = []
  /** A connection for each start of the helper, oldest first. */
  const instances: Socket[] = []
  const server = createServer(socket => {
    instances.push(socket.on('error', () => {})) // tests kill them
    createInterface({ input: socket })
      .on('error', () => {})
      .on('line', line => {
        const [id, command = '', ...words] = line.split(' ')
        heard.push(line.replace(/^\d+ /, ''))
        const reply = answer(command, words)
        if (reply && socket.writable) socket.write(`${JSON.stringify({ id: Number(id), ok: true, ...reply })}\n`)
      })
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const path = join(appDir, 'bin', name)
  mkdirSync(join(appDir, 'bin'))
  const script = `#!/usr/bin/env node
    const test = require('node:net').connect({ port: ${(server.address() as AddressInfo).port}, host: '127.0.0.1', noDelay: true })
    process.stdin.pipe(test).on('error', () => {}).on('close', () => process.exit()).pipe(process.stdout)`
  writeFileSync(path, script, { mode: 0o755 })
  onTestFinished(() => {
    server.close()
    for (const socket of instances) socket.destroy()
    rmSync(appDir, { recursive: true })
  })
  return { appDir, path, heard, instances }
}
