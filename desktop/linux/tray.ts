import { defineInterface } from 'dbus-native'
import type { Picture, Tray, TrayIcon } from '../api'
import type { Program } from '../system/system'
import { Bus, type Remote } from './bus'
import { TrayMenu } from './tray-menu'

const watcher: Remote = {
  service: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
}
const names: Remote = {
  service: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
}
let icons = 0

/** Whether the desktop has a panel that shows icons of programs. */
export const hasTray = (bus: Bus): Promise<boolean> => bus.offers(watcher.service)

/** Icons in the desktop's panel. One that is made before the panel has started appears with it. */
export const createTray = (program: Program): Tray => ({
  create: o => new PanelIcon(o, program),
})

/** An icon has a line to the bus of its own: when that ends, every panel takes the icon away. */
class PanelIcon implements TrayIcon {
  private readonly menu: TrayMenu
  private tooltip: string
  private bus: Bus | null = null
  private destroyed = false
  private readonly remote

  constructor(o: Parameters<Tray['create']>[0], program: Program) {
    this.menu = new TrayMenu(o.menu)
    this.tooltip = o.tooltip
    const fixed = (type: string, value: unknown) => ({ type, access: 'read', value }) as const
    this.remote = defineInterface({
      name: 'org.kde.StatusNotifierItem',
      methods: {
        Activate: { in: { x: 'i', y: 'i' }, handler: () => o.click() },
        SecondaryActivate: { in: { x: 'i', y: 'i' }, handler: () => {} },
        ContextMenu: { in: { x: 'i', y: 'i' }, handler: () => {} }, // the panel draws the menu itself
        Scroll: { in: { delta: 'i', orientation: 's' }, handler: () => {} },
      },
      properties: {
        Category: fixed('s', 'ApplicationStatus'),
        Id: fixed('s', program.appId),
        Title: fixed('s', program.name),
        Status: fixed('s', 'Active'),
        IconName: fixed('s', ''),
        IconPixmap: fixed('a(iiay)', [[o.icon.width, o.icon.height, argb(o.icon)]]),
        ToolTip: { type: '(sa(iiay)ss)', access: 'read', get: () => ['', [], this.tooltip, ''] },
        ItemIsMenu: fixed('b', false),
        Menu: fixed('o', '/MenuBar'),
      },
      signals: { NewToolTip: {} },
    })
    void this.start()
  }

  set(o: Parameters<TrayIcon['set']>[0]): void {
    if (o.menu) this.menu.set(o.menu)
    if (o.tooltip === undefined || o.tooltip === this.tooltip) return
    this.tooltip = o.tooltip
    if (this.bus) this.remote.emit.NewToolTip?.()
  }

  destroy(): void {
    this.destroyed = true
    this.bus?.close()
  }

  private async start(): Promise<void> {
    const bus = await Bus.open()
    if (!bus || this.destroyed) return bus?.close()
    const name = `org.kde.StatusNotifierItem-${process.pid}-${++icons}`
    const register = () => bus.call(watcher, 'RegisterStatusNotifierItem', 's', name).catch(() => {}) // no panel yet
    await bus.connection.export('/StatusNotifierItem', this.remote)
    await bus.connection.export('/MenuBar', this.menu.remote)
    this.menu.exported = true
    this.bus = bus
    await bus.connection.requestName(name, 0)
    await bus.listen(names, 'NameOwnerChanged', (service: string, _before: string, owner: string) => {
      if (service === watcher.service && owner) void register() // the panel started, perhaps again
    })
    await register()
  }
}

/** The panel's order of colours. */
function argb({ bgra }: Picture): Buffer {
  const bytes = Buffer.from(bgra)
  return bytes.swap32()
}
