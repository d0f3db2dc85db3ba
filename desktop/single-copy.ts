import { createHash } from 'node:crypto'
import { connect, createServer } from 'node:net'
import { userInfo } from 'node:os'
import { join, resolve as resolvePath } from 'node:path'

const listeners = new Set<() => void>()

/**
 * Answers false when another copy runs on the same folder; that one is told. The claim is a socket, which vanishes with
 * the process, also after a crash.
 */
export function claimSingleCopy(root: string): Promise<boolean> {
  const path = socketPath(root)
  return new Promise((resolve, reject) => {
    const server = createServer(socket => {
      socket.on('error', () => {}).end()
      for (const listener of listeners) listener()
    })
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code !== 'EADDRINUSE') return reject(error)
      const other = connect(path, () => other.end())
      other.on('error', () => {}).on('close', () => resolve(false))
    })
    server.listen(path, () => resolve(true))
    server.unref()
  })
}

export function onSecondStart(fn: () => void): void {
  listeners.add(fn)
}

function socketPath(root: string): string {
  const name = `tavrin-${userInfo().uid}-${createHash('sha256').update(resolvePath(root)).digest('hex').slice(0, 16)}`
  if (process.platform === 'linux') return `\0${name}`
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(root, name)
}
