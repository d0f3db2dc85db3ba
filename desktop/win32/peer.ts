import { isIPv4, type Socket } from 'node:net'
import { holderOf } from './calls/connections'
import { processes, userOf } from './calls/processes'

/** Whether the other end of a connection within this computer belongs to the user we run as. */
export async function isOwnPeer(socket: Socket): Promise<boolean> {
  const { remoteAddress = '', remotePort = 0, localAddress = '', localPort = 0 } = socket
  if (!isIPv4(remoteAddress) || !isIPv4(localAddress)) return false
  const [there, here] = [
    { address: remoteAddress, port: remotePort },
    { address: localAddress, port: localPort },
  ]
  const peer = holderOf(there, here)
  if (!peer) return false // nobody holds it any more
  const user = userOf(peer)
  // A process that has shut itself off, as parts of the browser do, may hide its user too.
  return user === null ? isOurs(peer) : user === userOf(process.pid)
}

/** Whether this program has started it, or one of those that did. */
function isOurs(id: number): boolean {
  const parents = new Map(processes().map(entry => [entry.id, entry.parent]))
  const passed = new Set<number>()
  for (let at: number | undefined = id; at && !passed.has(at); at = parents.get(at)) {
    if (at === process.pid) return true
    passed.add(at) // numbers are used again, so a parent may have come after its child
  }
  return false
}
