import { readFile } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import type { Event } from 'x11'
import type { HelperWindow } from '../../hands/protocol'
import { call, numbersOf, type X11 } from '../x11'

const patienceMs = 1500
let pings = 0

/** Waits until a window's program has worked off the input that it was sent. */
export async function caughtUp(x11: X11, win: HelperWindow | undefined): Promise<void> {
  const protocols = win ? await numbersOf(x11, win.hwnd, x11.atom.WM_PROTOCOLS) : []
  if (win && protocols.includes(x11.atom._NET_WM_PING)) await ping(x11, win.hwnd)
  else await comeToRest(x11, [win?.pid ?? 0])
}

/** Programs answer in the order of their events. */
async function ping({ client, atom }: X11, window: number): Promise<void> {
  const number = ++pings
  let listener = (_: Event) => {}
  const answer = new Promise<void>(resolve => {
    listener = ({ name, data }) => name === 'ClientMessage' && data?.[1] === number && data[2] === window && resolve()
  })
  client.on('event', listener)
  client.SendClientMessage(window, window, atom.WM_PROTOCOLS, 32, [atom._NET_WM_PING, number, window], 0)
  await Promise.race([answer, wait(2 * patienceMs)])
  client.off('event', listener)
  await wait(20) // some answer ahead of the keys that they have queued
}

/** Programs that can't be asked have nothing left to do when they all sleep through a round of ours to the server. */
export async function comeToRest({ client }: X11, programs: number[]): Promise<void> {
  const doings = async () => (await Promise.all(programs.map(doingOf))).filter(Boolean)
  for (const end = Date.now() + patienceMs; Date.now() < end; ) {
    const before = await doings()
    if (before.length === 0) return wait(300) // on another computer
    await call(done => client.GetInputFocus(done))
    await wait(40)
    if (before.every(doing => doing.includes('sleeping')) && before.join() === (await doings()).join()) return
  }
}

async function doingOf(program: number): Promise<string> {
  const status = await readFile(`/proc/${program}/status`, 'utf8').catch(() => '')
  return status.match(/^(State|\w+_ctxt_switches):.*/gm)?.join() ?? ''
}
