import type { Point } from '../../api'
import type { HelperWindow, UiaAnswer, UiaElement } from '../../hands/protocol'
import { serve } from '../../hands/serve'
import { Bus } from '../bus'
import type { X11 } from '../x11'
import { TopLevels } from './top-levels'

/** Something that a program tells screen readers of: the program's name on their bus, and the thing's own. */
type Accessible = [program: string, path: string]

const registry: Accessible = ['org.a11y.atspi.Registry', '/org/a11y/atspi/accessible/root']
const onScreen = 0
const deepest = 40
/** Frames of a window manager, in pixels of all four sides. Some programs count from elsewhere, and would name a wrong thing. */
const farthest = 120

/** By the names that Windows has for them. */
const types: Record<string, string> = {
  'push button': 'Button',
  'toggle button': 'Button',
  button: 'Button',
  'menu item': 'MenuItem',
  'check menu item': 'MenuItem',
  'radio menu item': 'MenuItem',
  'check box': 'CheckBox',
  'radio button': 'RadioButton',
  link: 'Hyperlink',
  icon: 'ListItem',
  'list item': 'ListItem',
  'page tab': 'TabItem',
  'tree item': 'TreeItem',
  'table cell': 'DataItem',
}

/** Tells what the controls inside windows are, until the program that asks goes. */
export async function serveControls(x11: X11): Promise<void> {
  const windows = await TopLevels.open(x11)
  const tree = await AccessibleTree.open()
  serve(
    {
      async uia(x, y) {
        const point = { x: Number(x), y: Number(y) }
        const win = await windows.at(point)
        return (win && (await tree?.controlAt(win, point))) ?? {}
      },
      focused: async () => ({}), // which would take a look at every control of an app
    },
    async () => {},
  )
}

/** What programs tell screen readers of their windows. */
export class AccessibleTree {
  private constructor(private readonly bus: Bus) {}

  /** Null where no desktop looks after screen readers. */
  static async open(): Promise<AccessibleTree | null> {
    const session = await Bus.open()
    const launcher = { service: 'org.a11y.Bus', path: '/org/a11y/bus', interface: 'org.a11y.Bus' }
    const address = await session?.call<string>(launcher, 'GetAddress').catch(() => undefined)
    session?.close()
    const bus = address ? await Bus.open(address) : null
    return bus && new AccessibleTree(bus)
  }

  async controlAt(win: HelperWindow, point: Point): Promise<UiaAnswer> {
    const chain: UiaElement[] = []
    let at = await this.windowFor(win)
    while (at && chain.length < deepest) {
      const next = await this.ask<Accessible>(
        at,
        'Component',
        'GetAccessibleAtPoint',
        'iiu',
        point.x,
        point.y,
        onScreen,
      )
      if (!next || next[1] === at[1] || next[1].endsWith('/null')) break
      chain.unshift(await this.describe(next))
      at = next
    }
    const [el, ...up] = chain
    return { ...(el && { el }), up: up.slice(0, 2) }
  }

  /** Of all windows of its program, the one in the same place. */
  private async windowFor({ pid, x, y, w, h }: HelperWindow): Promise<Accessible | undefined> {
    let best: { window: Accessible; distance: number } | undefined
    for (const program of await this.childrenOf(registry)) {
      const owner = await this.bus.connection.getConnectionUnixProcessId(program[0])
      if (owner !== pid) continue
      for (const window of await this.childrenOf(program)) {
        const box = await this.ask<[number, number, number, number]>(window, 'Component', 'GetExtents', 'u', onScreen)
        if (!box) continue
        const distance = [x, y, w, h].reduce((sum, side, i) => sum + Math.abs(side - (box[i] ?? 0)), 0)
        if (distance < (best?.distance ?? farthest)) best = { window, distance }
      }
    }
    return best?.window
  }

  private async describe(thing: Accessible): Promise<UiaElement> {
    const kind = (await this.ask<string>(thing, 'Accessible', 'GetRoleName')) ?? ''
    const [service, path] = thing
    const properties = { service, path, interface: 'org.freedesktop.DBus.Properties' }
    const name = await this.bus
      .call<string>(properties, 'Get', 'ss', 'org.a11y.atspi.Accessible', 'Name')
      .catch(() => '')
    return { name, type: types[kind] ?? kind, kind }
  }

  private async childrenOf(thing: Accessible): Promise<Accessible[]> {
    return (await this.ask<Accessible[]>(thing, 'Accessible', 'GetChildren')) ?? []
  }

  /** Undefined when the program doesn't tell, or has gone. */
  private ask<T>([service, path]: Accessible, part: string, member: string, signature = '', ...values: unknown[]) {
    const remote = { service, path, interface: `org.a11y.atspi.${part}` }
    return this.bus.call<T>(remote, member, signature, ...values).catch(() => undefined)
  }
}
