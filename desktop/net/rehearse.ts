import type { Socket } from 'node:net'
import { Duplex } from 'node:stream'
import { Agent, fetch } from 'undici'

/** A request that reaches nobody: its first answer costs the library some 15 ms, which no user should wait for. */
export async function rehearse(): Promise<void> {
  const connection = new Duplex({
    read() {},
    write(_request, _encoding, done) {
      this.push('HTTP/1.1 200 OK\r\nContent-Length: 1\r\n\r\n.')
      done()
    },
  })
  const agent = new Agent({ connect: (_, callback) => setImmediate(callback, null, connection as Socket) })
  const answer = await fetch('http://nowhere', { dispatcher: agent })
  await answer.text()
  await agent.close()
}
