/*
 * Drives the Linux desktop code over a message bus and display started just for these tests. Their
 * addresses are stubbed into this process's environment before the shared bus connection opens,
 * which each test then uses. Notices and secrets meet real daemons; for the tray and for staying
 * awake, the test opens a second connection and plays the desktop's side itself. What a started
 * program or the bus does arrives later, so the checks on it wait or poll.
 */
import { once } from 'node:events'
import { defineInterface } from 'dbus-native'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { pictures } from '../system/pictures'
import { createSecrets } from '../system/secrets'
import { Bus, type Remote } from './bus'
import { openKeyring } from './keyring'
import { createNotices } from './notices'
import { keepAwake } from './power'
import { TestSession } from './session.fixture'
import { createTray, hasTray } from './tray'

const program = { name: 'Desk', appId: 'desk', icon: '', root: '', browser: '' }
const session = new TestSession()
let bus: Bus

beforeAll(async () => {
  // Both write their address into session.env, so the loop below may copy it only after the two
  // have finished.
  await Promise.all([session.startBus(), session.startDisplay()])
  for (const [name, value] of Object.entries(session.env)) vi.stubEnv(name, value)
  bus = (await Bus.open()) as Bus
})
afterAll(async () => {
  // The connection goes first, because closing the session kills the bus daemon at its other end.
  bus.close()
  await session.close()
  vi.unstubAllEnvs()
})

it('a notice tells when it was clicked', async () => {
  session.start('dunst', ['-conf', '/dev/null'])
  // start() returns as soon as the process is spawned; only an owned name shows that the daemon
  // can be asked.
  await vi.waitUntil(async () => bus.connection.nameHasOwner('org.freedesktop.Notifications'))
  const notices = await createNotices(bus, program)
  const click = vi.fn()
  expect(await notices?.show({ title: 'Done', body: '3 < 4 & <b>ready</b>', click })).toBe(true)
  // This takes the place of the user's click. The command's exit does not mean that the signal has
  // reached us, hence the wait below.
  await once(session.start('dunstctl', ['action', '0']), 'exit')
  await vi.waitFor(() => expect(click).toHaveBeenCalledOnce())
})

it('what was sealed opens in the next run, and only with its key', async () => {
  session.start('gnome-keyring-daemon', ['--foreground', '--unlock', '--components=secrets'], 'password')
  // Asking earlier would start another keyring, without a password.
  await vi.waitUntil(async () => bus.connection.nameHasOwner('org.freedesktop.secrets'))
  // A new keyring and new secrets on each call stand for another run of the program, so nothing
  // kept in memory can help to open what was sealed.
  const open = async () => {
    const keyring = await openKeyring(bus, program)
    return keyring && createSecrets(keyring, console.error)
  }
  await vi.waitUntil(async () => (await open())?.prepare())
  const sealed = (await open())?.seal('token 令牌') as Uint8Array
  expect(Buffer.from(sealed).includes('token')).toBe(false)
  await vi.waitFor(async () => expect((await open())?.open(sealed)).toBe('token 令牌'))
  // Inverting changes all eight bits: 15 becomes -16, which the array stores as 240. One damaged
  // byte must be enough for a refusal.
  sealed[sealed.length - 1] = ~(sealed.at(-1) ?? 0)
  // Opening inside then() turns an error thrown at once into a rejection, which rejects can see.
  await expect(open().then(secrets => secrets?.open(sealed))).rejects.toThrow()
})

it('an icon in the panel has a menu that follows the program', async () => {
  // The panel's side of the protocol.
  const panel = (await Bus.open()) as Bus
  const registered: string[] = []
  const watcher = defineInterface({
    name: 'org.kde.StatusNotifierWatcher',
    methods: {
      RegisterStatusNotifierItem: { in: { service: 's' }, handler: ({ service }) => registered.push(service) },
    },
  })
  await panel.connection.export('/StatusNotifierWatcher', watcher)
  // The watcher is exported, but its name is not owned yet, and that is what counts as having a
  // panel.
  expect(await hasTray(bus)).toBe(false)
  const [click, quit] = [vi.fn(), vi.fn()]
  // Entries are numbered from 1, inner ones right after their parent: Open 1, Recent 2, the
  // separator 3, Quit_now 4. The events below rely on that 4.
  const menu = [
    { label: 'Open', items: [{ label: 'Recent' }] },
    { separator: true },
    { label: 'Quit_now', click: quit },
  ]
  // Four different bytes make the order visible: the panel must read them back as 4, 3, 2, 1.
  const icon = pictures.fromPixels(Uint8Array.of(1, 2, 3, 4), { width: 1, height: 1 })
  const shown = createTray(program).create({ icon, tooltip: 'Desk', menu, click })
  await panel.connection.requestName('org.kde.StatusNotifierWatcher', 0) // the panel starts late
  await vi.waitFor(() => expect(registered).toHaveLength(1))
  expect(await hasTray(bus)).toBe(true)

  const service = registered[0] ?? ''
  const item: Remote = { service, path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' }
  const list: Remote = { service, path: '/MenuBar', interface: 'com.canonical.dbusmenu' }
  const read = (name: string) =>
    panel.call({ ...item, interface: 'org.freedesktop.DBus.Properties' }, 'Get', 'ss', item.interface, name)
  expect(await read('IconPixmap')).toEqual([[1, 1, Buffer.of(4, 3, 2, 1)]])
  await panel.call(item, 'Activate', 'ii', 0, 0)
  expect(click).toHaveBeenCalledOnce()

  const changed = vi.fn()
  await panel.listen(list, 'LayoutUpdated', changed)
  // As text, the nested layout can be matched by one pattern that also checks the order of the
  // entries. Parent 0 is the root.
  const layout = async () => JSON.stringify(await panel.call(list, 'GetLayout', 'iias', 0, -1, []))
  expect(await layout()).toMatch(/Open.*submenu.*Recent.*separator.*Quit__now/)
  await panel.call(list, 'Event', 'isvu', 4, 'clicked', ['s', ''], 0)
  expect(quit).toHaveBeenCalledOnce()
  await panel.call(list, 'EventGroup', 'a(isvu)', [[4, 'clicked', ['s', ''], 0]])
  expect(quit).toHaveBeenCalledTimes(2)
  const properties = await panel.call(list, 'GetGroupProperties', 'aias', [4], [])
  expect(properties).toEqual([[4, { label: 'Quit__now', enabled: true }]])
  expect(await panel.call(list, 'AboutToShow', 'i', 0)).toBe(false)
  expect(await panel.call(list, 'AboutToShowGroup', 'ai', [0])).toEqual([[], []])
  // The same menu again must not be announced, only the different one after it, so exactly one
  // LayoutUpdated is expected from the two calls.
  shown?.set({ menu, tooltip: 'Desk: 2 tasks' })
  shown?.set({ menu: [{ label: '2 tasks', enabled: false }] })
  await vi.waitFor(() => expect(changed).toHaveBeenCalledOnce())
  expect(await layout()).toMatch(/2 tasks.*false/)
  expect(await read('ToolTip')).toEqual(['', [], 'Desk: 2 tasks', ''])

  // Closing the icon's own connection makes the bus release its name, which the shared connection
  // can observe.
  shown?.destroy()
  await vi.waitUntil(async () => !(await bus.connection.nameHasOwner(service)))
  panel.close()
})

it('the computer stays awake for as long as somebody needs it', async () => {
  const desktop = (await Bus.open()) as Bus
  // One mock hears both methods, so its list of calls also proves their order.
  const asked = vi.fn()
  const manager = defineInterface({
    name: 'org.gnome.SessionManager',
    methods: {
      Inhibit: {
        in: { app: 's', window: 'u', reason: 's', what: 'u' },
        out: { ticket: 'u' },
        // The mock returns undefined, so the ticket is 7, and the same 7 must come back in
        // Uninhibit.
        handler: args => asked('stay awake', args) ?? 7,
      },
      Uninhibit: { in: { ticket: 'u' }, handler: args => asked('sleep', args) },
    },
  })
  await desktop.connection.export('/org/gnome/SessionManager', manager)
  await desktop.connection.requestName('org.gnome.SessionManager', 0)
  const sleep = keepAwake(bus, program.name, 'a task runs')
  // Called before the answer to Inhibit can have arrived, so the release has to wait for its
  // ticket.
  sleep()
  await vi.waitFor(() => expect(asked).toHaveBeenLastCalledWith('sleep', { ticket: 7 }))
  const wish = { app: 'Desk', window: 0, reason: 'a task runs', what: 4 }
  expect(asked.mock.calls[0]).toEqual(['stay awake', wish])
  desktop.close()
})
