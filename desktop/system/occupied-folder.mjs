// While a copy of the program runs, the folder that it runs from has to stay as it is: much of it is read on first use.
// `npm start` asks for that before there are any packages, so this is plain JavaScript.
import { createHash } from 'node:crypto'
import { realpathSync } from 'node:fs'
import { connect, createServer } from 'node:net'

/** Each copy takes one of these. They work on different data; of more at once, the last ones go unnoticed. */
const mostCopies = 10
/** A copy that hangs is still one. */
const patience = 5000

/** Sockets without a file, which would outlive its program, or be cleaned away before it. */
function socketsOf(folder) {
  const hash = createHash('sha256').update(realpathSync.native(folder)).digest()
  const key = hash.toString('hex', 0, 8)
  const sockets = Array.from({ length: mostCopies }, (_, i) => {
    const name = `tavrin-from-${key}-${i}`
    if (process.platform === 'win32') return { path: `\\\\.\\pipe\\${name}` }
    // macOS has no names for them, only numbers, which may also be those of another program.
    if (process.platform === 'darwin')
      return { host: '127.0.0.1', port: 20_000 + (hash.readUInt16BE() % 2000) * 10 + i }
    return { path: `\0${name.padEnd(107, '-')}` } // shorter ones are not spelled alike by all versions of Node
  })
  return { key, sockets }
}

/** Until this process ends. */
export async function occupy(folder) {
  const { key, sockets } = socketsOf(folder)
  for (const socket of sockets) if (await listen(socket, key)) return
}

export async function isOccupied(folder) {
  const { key, sockets } = socketsOf(folder)
  return (await Promise.all(sockets.map(socket => answers(socket, key)))).includes(true)
}

function listen(socket, key) {
  return new Promise(resolve => {
    const server = createServer(asker => asker.on('error', () => {}).end(key))
    server.on('error', () => resolve(false))
    server.listen(socket, () => resolve(true)).unref()
  })
}

function answers(socket, key) {
  return new Promise(resolve => {
    const asked = connect(socket)
    const finish = answer => {
      resolve(answer)
      asked.destroy()
    }
    asked
      .on('data', text => finish(String(text) === key))
      .on('error', () => {}) // also closes
      .on('close', () => resolve(false))
      .setTimeout(patience, () => finish(true))
  })
}
