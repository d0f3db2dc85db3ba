/*
 * Shows notices through the desktop's notification service and passes clicks back to whoever asked
 * for them. The two listeners are in place before the first notice can be shown, and they share a
 * map from the notice's number to its click handler.
 */
import type { Notices } from '../api'
import type { Program } from '../system/system'
import type { Bus, Remote } from './bus'

const remote: Remote = {
  service: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
}

/** Messages in the corner of the desktop. Null where nothing shows them. */
export async function createNotices(bus: Bus, program: Program): Promise<Notices | null> {
  if (!(await bus.offers(remote.service))) return null
  const clicks = new Map<number, () => void>()
  await bus.listen(remote, 'ActionInvoked', (id: number) => clicks.get(id)?.())
  // Closed notices are dropped here, or the map would hold their handlers for good.
  await bus.listen(remote, 'NotificationClosed', (id: number) => clicks.delete(id))
  let abilities: Promise<string[]> | undefined // asking may start the service
  const written = async (text: string) => {
    // The promise itself is kept, so notices shown at the same time share one question. If it
    // fails, the text goes out unescaped.
    abilities ??= bus.call<string[]>(remote, 'GetCapabilities').catch(() => [])
    // Where markup is understood, "a < b" must be sent as "a &lt; b" to appear as written.
    return (await abilities).includes('body-markup') ? text.replace(/[&<>]/g, escaped) : text
  }

  return {
    async show(o) {
      const hints = [
        ['desktop-entry', ['s', program.appId]],
        ['suppress-sound', ['b', o.silent === true]],
      ]
      // "default" is the notice itself, clicked anywhere.
      const actions = o.click ? ['default', ''] : []
      // The 0 replaces no earlier notice, and -1 leaves the time on screen to the service.
      const notice = [program.name, 0, o.icon ?? '', o.title, await written(o.body), actions, hints, -1]
      // The service never gives out 0 as a number, so it can stand for a failed call.
      const id = await bus.call<number>(remote, 'Notify', 'susssasa{sv}i', ...notice).catch(() => 0)
      if (id && o.click) clicks.set(id, o.click)
      return id !== 0
    },
  }
}

const escaped = (sign: string) => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;' })[sign] ?? sign
