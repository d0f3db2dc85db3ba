/*
 * Moves large byte arrays and files over HTTP, each under a name of its own below the server's
 * key. Outgoing bytes wait in a map until a request that is not a POST fetches them. For incoming
 * ones, the POST and the `take` call meet in a shared promise, and the POST is answered only once
 * its body is read.
 */
import { randomUUID } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { FileBytes } from '../api'
import type { BytesBeside } from './line'
import { sendFile } from './send-file'
import type { LocalServer } from './server'

interface Upload {
  request: IncomingMessage
  response: ServerResponse
}
/**
 * Whichever side comes first creates the meeting; `arrive` resolves `upload` for the other.
 */
interface Meeting {
  arrive(upload: Upload): void
  upload: Promise<Upload>
}

/** Where pages fetch large bytes from this process, and bring theirs. Each name serves once. */
export class ByteExchange {
  private readonly outgoing = new Map<string, Uint8Array | FileBytes>()
  /** An upload and the message that announces it may come in any order. */
  private readonly incoming = new Map<string, Meeting>()

  constructor(server: LocalServer) {
    const path = `${server.key}/bytes/`
    server.route('app', path, (request, response, url) => {
      const name = url.pathname.slice(path.length)
      response.setHeader('Cache-Control', 'no-store')
      if (request.method !== 'POST') return this.handOut(name, response)
      // This fires after the 204 and also when the connection breaks, so the entry goes either
      // way.
      response.on('close', () => this.incoming.delete(name))
      this.meeting(name).arrive({ request, response })
    })
  }

  /** The exchange as one page sees it. `close` drops what that page will no longer fetch or bring. */
  forPage(): BytesBeside & { close(): void } {
    // Used names stay in here until `close`, where deleting them again does nothing.
    const names = new Set<string>()
    return {
      give: bytes => {
        const name = randomUUID()
        names.add(name)
        this.outgoing.set(name, bytes)
        return name
      },
      take: async name => {
        names.add(name)
        const { request, response } = await this.meeting(name).upload
        const bytes = await readWhole(request)
        response.writeHead(204).end()
        return bytes
      },
      close: () => {
        for (const name of names) {
          this.outgoing.delete(name)
          this.incoming.delete(name)
        }
      },
    }
  }

  private async handOut(name: string, response: ServerResponse): Promise<void> {
    const bytes = this.outgoing.get(name)
    // Forgotten before it is sent, so a second request for the same name gets a 404.
    this.outgoing.delete(name)
    if (bytes instanceof FileBytes) return sendFile(response, { file: bytes.path, ...bytes.part })
    response.statusCode = bytes ? 200 : 404
    response.end(bytes)
  }

  private meeting(name: string): Meeting {
    const known = this.incoming.get(name)
    if (known) return known
    // The promise runs its callback at once, so `arrive` is already the real resolver when the
    // meeting is built.
    let arrive = (_upload: Upload) => {}
    const upload = new Promise<Upload>(resolve => {
      arrive = resolve
    })
    const meeting = { arrive, upload }
    this.incoming.set(name, meeting)
    return meeting
  }
}

async function readWhole(request: IncomingMessage): Promise<Uint8Array> {
  // Reserved once from the announced length. After chunks of 3 and 2 bytes, `at` is 5, where the
  // next one goes.
  const whole = new Uint8Array(Number(request.headers['content-length']))
  let at = 0
  for await (const chunk of request) {
    whole.set(chunk, at)
    at += chunk.length
  }
  return whole
}
