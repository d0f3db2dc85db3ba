import { within } from '../../../shared/pacing/within'
import { ShellProcess } from './shell-process'

/** What a monitor listens to. */
export interface WatchedSource {
  /** The command or the address. */
  readonly command: string
  readonly isSocket: boolean
  /** Resolves with the exit code or the code of the socket's end; null when we ended it. */
  readonly ended: Promise<number | null>
  output(): string
  written(): number
  stop(): void
}

type Listener = (line: string) => void

/** The lines that a command writes to its standard output. */
export function watchCommand(command: string, cwd: string, onLine: Listener): WatchedSource {
  const shell = new ShellProcess(command, cwd)
  shell.onLine = line => {
    if (line.trim()) onLine(line.trimEnd().slice(0, 2000))
  }
  return {
    command,
    isSocket: false,
    ended: shell.done,
    output: () => shell.output.text,
    written: () => shell.output.written,
    stop: () => shell.kill(),
  }
}

const openingMs = 30_000

/** The messages of a WebSocket. Resolves when it is open, and throws when it can't be opened. */
export async function watchSocket(socket: WebSocket, onLine: Listener, signal: AbortSignal): Promise<WatchedSource> {
  socket.binaryType = 'arraybuffer'
  let stop = () => socket.close()
  const ended = new Promise<number | null>(resolve => {
    socket.addEventListener('close', ({ code }) => resolve(code))
    stop = () => {
      resolve(null) // the other end may take its time to say goodbye
      socket.close()
    }
  })
  socket.addEventListener('message', ({ data }) => {
    onLine(typeof data === 'string' ? data.slice(0, 4000) : `[binary frame, ${data.byteLength} bytes]`)
  })
  const opening = new Promise<void>((resolve, reject) => {
    const fail = (event: Event) => {
      reject(new Error((event as { message?: string }).message || 'the connection failed'))
    }
    if (signal.aborted) stop() // while the socket was still being made
    if (socket.readyState > socket.OPEN) reject(new Error('the connection failed')) // some addresses are refused at once
    signal.addEventListener('abort', stop, { once: true })
    socket.addEventListener('open', () => {
      signal.removeEventListener('abort', stop) // from now on it outlives the turn
      resolve()
    })
    socket.addEventListener('error', fail)
    socket.addEventListener('close', fail)
  })
  await within(openingMs, opening, () => {
    stop()
    throw new Error('the connection failed: no answer')
  })
  socket.addEventListener('error', () => onLine('[socket error]'))
  return { command: socket.url, isSocket: true, ended, output: () => '', written: () => 0, stop }
}
