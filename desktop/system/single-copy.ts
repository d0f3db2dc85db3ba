import { createHash } from 'node:crypto'
import { chmodSync, mkdirSync, readdirSync, readFileSync, readlinkSync, statSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { homedir, userInfo } from 'node:os'
import { join, resolve as resolvePath } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { deleteFile } from './delete-files.mjs'
import { facts } from './facts'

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
 * The claim is a socket, which nobody answers once the process has gone, also after a crash.
 */
export async function claimSingleCopy(root: string): Promise<boolean> {
  const name = `tavrin-${userInfo().uid}-${createHash('sha256').update(resolvePath(root)).digest('hex').slice(0, 16)}`
  if (process.platform === 'win32') return claimOnWindows(name)
  // Not in the root itself, which may not be there yet, nor where macOS clears away what is three days old.
  if (process.platform === 'darwin') return claim(join(facts.appData, name))
  // Of two copies that start at once, only one gets a name without a file. But other users can take it, and not every
  // version of Node spells it alike. So it needs the file as well.
  if (!(await claim(`\0${name}`))) {
    // Any user can speak to that name. At the file we are known; the other copy may have been started from elsewhere.
    const { uid } = userInfo()
    const folders = [process.env.XDG_RUNTIME_DIR, `/run/user/${uid}`, join(homedir(), '.cache')]
    const files = new Set(folders.flatMap(folder => (folder ? join(folder, name) : [])))
    await Promise.race([Promise.all([...files].map(ask)), wait(1000)])
    return false
  }
  try {
    return await claim(join(privateFolder(), name))
  } catch {
    return true // where no file can be, the name has to do
  }
}

/** A name is taken for as long as the process lives. The pipe is there to speak to the other copy. */
async function claimOnWindows(name: string): Promise<boolean> {
  const { takeName } = await import('../win32/calls/processes')
  const { letOthersToFront } = await import('../win32/calls/program')
  const path = `\\\\.\\pipe\\${name}`
  const patientUntil = Date.now() + patience
  while (!takeName(name)) {
    letOthersToFront()
    // A copy that ends is waited for, and one that has only just begun does not listen yet.
    if ((await ask(path)) === 'running' || Date.now() > patientUntil) return false
    await wait(100)
  }
  return claim(path)
}

async function claim(path: string): Promise<boolean> {
  while (!(await listen(path))) {
    if (path.startsWith('\0') && !isHeldByUs(path.slice(1))) return true
    const other = await ask(path)
    if (other === 'running') return false
    if (other === 'ending') await wait(100)
    else if (path.startsWith('/')) deleteFile(path) // left by a copy that has gone
  }
  return true
}

/** Also tells of copies that were started before anybody listened. */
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
      socket.on('error', () => {}).setTimeout(patience, () => socket.destroy())
      // On Windows others may open the pipe, but write nothing.
      socket.once('data', () => {
        if (state === 'running' && !path.startsWith('\0')) tell()
        socket.end(state)
      })
    })
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(false)
      else reject(error)
    })
    server
      .listen(path, () => {
        if (path.startsWith('/')) chmodSync(path, 0o600)
        resolve(true)
      })
      .unref()
  })
}

function ask(path: string): Promise<Copy> {
  return new Promise(resolve => {
    const socket = connect(path)
    socket.write('who runs?')
    socket
      .on('data', answer => resolve(String(answer) as Copy))
      .on('error', () => {}) // also closes
      .on('close', () => resolve('none'))
      .setTimeout(patience, () => resolve('running'))
  })
}

/** Where no other user can write. */
function privateFolder(): string {
  const folder = process.env.XDG_RUNTIME_DIR
  const info = folder ? statSync(folder, { throwIfNoEntry: false }) : undefined
  if (folder && info?.uid === userInfo().uid && (info.mode & 0o022) === 0) return folder
  const cache = join(homedir(), '.cache')
  mkdirSync(cache, { recursive: true, mode: 0o700 })
  return cache
}

/** Whether one of this user's processes has the name. The system shows the open sockets of no others. */
function isHeldByUs(name: string): boolean {
  const { uid } = userInfo()
  const lines = readFileSync('/proc/net/unix', 'utf8').split('\n')
  const sockets = lines.filter(line => line.includes(` @${name}`)).map(line => `socket:[${line.split(/\s+/)[6]}]`)
  return readdirSync('/proc').some(id => {
    try {
      const files = `/proc/${id}/fd`
      return statSync(files).uid === uid && readdirSync(files).some(n => sockets.includes(readlinkSync(join(files, n))))
    } catch {
      return false // no process, or it has just ended
    }
  })
}
