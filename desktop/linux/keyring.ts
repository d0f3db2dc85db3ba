/*
 * Keeps one key for the program in the desktop's secret service, reached over the message bus.
 * Opening finds the default collection and starts a session, whose path then goes along with each
 * secret read or written. Both finding and keeping may have to wait for the user to answer a
 * prompt, and they reject when it is dismissed or takes too long.
 */
import type { KeyStore } from '../system/secrets'
import type { Program } from '../system/system'
import type { Bus, Remote } from './bus'

const at = (path: string, part: string): Remote => ({
  service: 'org.freedesktop.secrets',
  path,
  interface: `org.freedesktop.Secret.${part}`,
})
const service = at('/org/freedesktop/secrets', 'Service')
const nothing = '/' // how the keyring writes "no object"
const passwordWithin = 60_000

/** The desktop's keyring, GNOME's or KDE's. Null without one that is ready to use. */
export async function openKeyring(bus: Bus, program: Program): Promise<KeyStore | null> {
  if (!(await bus.offers(service.service))) return null
  const collection = await bus.call<string>(service, 'ReadAlias', 's', 'default')
  if (collection === nothing) return null
  const marks = [['application', program.appId]]
  const [, session] = await bus.call<[unknown, string]>(service, 'OpenSession', 'sv', 'plain', ['s', ''])

  /** Asks the user for the keyring's password when it is locked. */
  async function unlock(path: string): Promise<void> {
    // An object that needs no password comes back with "/" as its prompt, so unlocking what is
    // already open ends at once.
    const [, prompt] = await bus.call<[string[], string]>(service, 'Unlock', 'ao', [path])
    await answer(prompt)
  }

  async function answer(prompt: string): Promise<void> {
    if (prompt === nothing) return
    const remote = at(prompt, 'Prompt')
    // The listener is set up before the prompt is shown, since the answer comes as a signal and
    // not as the result of the call. Its first argument tells whether the user dismissed the
    // prompt. After 60 seconds the timer counts as a dismissal; whichever comes second changes
    // nothing.
    const dismissed = new Promise<boolean>(resolve => {
      void bus.listen(remote, 'Completed', resolve)
      setTimeout(() => resolve(true), passwordWithin).unref()
    })
    await bus.call(remote, 'Prompt', 's', '')
    if (await dismissed) throw new Error('The keyring stayed locked')
  }

  return {
    async find() {
      const [open, locked] = await bus.call<[string[], string[]]>(service, 'SearchItems', 'a{ss}', marks)
      const item = open[0] ?? locked[0]
      if (!item) return null
      // An unlocked item is preferred, so the user is asked only when every match is locked.
      if (!open[0]) await unlock(item)
      const [, , key] = await bus.call<[string, Buffer, Buffer, string]>(at(item, 'Item'), 'GetSecret', 'o', session)
      return key
    },

    async keep(key) {
      await unlock(collection)
      const about = [
        ['org.freedesktop.Secret.Item.Label', ['s', program.name]],
        ['org.freedesktop.Secret.Item.Attributes', ['a{ss}', marks]],
      ]
      // The order is fixed by the signature (oayays): session, parameters, value, content type.
      // GetSecret answers in the same order, which is why find takes the third part.
      const secret = [session, Buffer.alloc(0), Buffer.from(key), 'application/octet-stream']
      // The final true replaces an item with the same attributes, so keeping a second key leaves
      // no duplicate for find to choose from.
      const [, prompt] = await bus.call<[string, string]>(
        at(collection, 'Collection'),
        'CreateItem',
        'a{sv}(oayays)b',
        about,
        secret,
        true,
      )
      await answer(prompt)
    },
  }
}
