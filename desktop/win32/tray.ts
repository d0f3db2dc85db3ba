/*
 * Shows an icon beside the clock through the listener's thread, and turns what that thread hears
 * into clicks and menu choices. Showing takes time, so renaming and hiding wait for `shown`. The
 * menu stays on this side until the user asks for it.
 */
import type { MenuItem, Picture, Tray, TrayIcon } from '../api'
import { iconSize } from './calls/icons'
import { listener } from './listener'

/** The icon beside the clock. */
export const tray: Tray = { create: o => (o.icon.empty ? null : new ClockIcon(o)) }

class ClockIcon implements TrayIcon {
  private menu: MenuItem[]
  private tooltip: string
  private readonly offs
  private readonly shown: Promise<unknown>

  constructor({ icon, tooltip, menu, click }: Parameters<Tray['create']>[0]) {
    this.menu = menu
    this.tooltip = tooltip
    this.offs = [listener().on('iconClicked', click), listener().on('menuWanted', () => void this.openMenu())]
    this.shown = this.show(icon)
  }

  set({ tooltip = this.tooltip, menu = this.menu }: Parameters<TrayIcon['set']>[0]): void {
    this.menu = menu
    if (tooltip === this.tooltip) return
    this.tooltip = tooltip
    // The thread ignores a new name while it has no icon, so this waits until there is one.
    void this.shown.then(() => listener().call('renameIcon', tooltip))
  }

  destroy(): void {
    // The listeners go at once, though the icon itself may stay a little longer.
    for (const off of this.offs) off()
    void this.shown.then(() => listener().call('hideIcon'))
  }

  private async show(icon: Picture): Promise<void> {
    const size = iconSize('small')
    const { width, height, bgra } = await icon.resize({ width: size, height: size })
    await listener().call('showIcon', { width, height, bgra }, this.tooltip)
  }

  /** As it is now: while it is open, the program may already have another. */
  private async openMenu(): Promise<void> {
    const { menu } = this
    // A separator keeps its place as an empty line, so the index that comes back fits `menu`.
    const lines = menu.map(({ label, separator, enabled }) => (separator ? {} : { label, enabled }))
    // An index without an item does nothing.
    menu[await listener().call('chooseFromMenu', lines)]?.click?.()
  }
}
