import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir, userInfo } from 'node:os'
import { join, resolve as resolvePath } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

/** What a running copy answers to a new one, and what a new one finds where none runs. */
type Copy = 'running' | 'ending' | 'none'

/** A copy that hangs is still one. It hears of us when it goes on. */
const patience = 15_000

let state: Copy = 'running'
let secondStarts = 0
let tell = () => {
  secondStarts++ // the program is still starting
}

/**
 * Answers false when another copy runs on the same folder; that one is told. A copy that is just ending is waited for.
 * The claim is a socket, which vanishes with the process, also after a crash.
 */
export async function claimSingleCopy(root: string): Promise<boolean> {
  const path = socketPath(root)
  while (!(await listen(path))) {
    const other = await ask(path)
    if (other === 'running') return false
    if (other === 'ending') await wait(100)
    else if (process.platform === 'darwin') rmSync(path, { force: true }) // left by a copy that crashed
  }
  return true
}

/** Also hears of copies that were started before. */
export function onSecondStart(fn: () => void): void {
  tell = fn
  if (secondStarts > 0) setImmediate(fn)
  secondStarts = 0
}

/** From now on a new copy waits until this process has gone, and then starts. */
export function makeWayForNextCopy(): void {
  state = 'ending'
}

function listen(path: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server = createServer(socket => {
      socket.on('error', () => {}).end(state)
      if (state === 'running') tell()
    })
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(false)
      else reject(error)
    })
    server.listen(path, () => resolve(true)).unref()
  })
}

function ask(path: string): Promise<Copy> {
  return new Promise(resolve => {
    connect(path)
      .on('data', answer => resolve(String(answer) as Copy))
      .on('error', () => {}) // also closes
      .on('close', () => resolve('none'))
      .setTimeout(patience, () => resolve('running'))
  })
}

function socketPath(root: string): string {
  const name = `tavrin-${userInfo().uid}-${createHash('sha256').update(resolvePath(root)).digest('hex').slice(0, 16)}`
  if (process.platform === 'linux') return `\0${name}`
  // Not in the root itself, which may not be there yet.
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name)
}
