import type { Point } from '../../api'
import type { HelperWindow, UiaAnswer, UiaElement, UiaShown } from '../../hands/protocol'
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

/** Their places in what programs tell of the state of things. */
const states = { focused: 12, severalLines: 17, showing: 25, chosen: 39 }
const most = 150
const patienceMs = 800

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
  menu: 'MenuItem',
  text: 'Edit',
  entry: 'Edit',
  'password text': 'Edit',
  terminal: 'Document',
  paragraph: 'Document',
  'document text': 'Document',
  'document web': 'Document',
  'combo box': 'ComboBox',
  'spin button': 'Spinner',
  slider: 'Slider',
  list: 'List',
  tree: 'Tree',
  table: 'Table',
  'tree table': 'Table',
  'progress bar': 'ProgressBar',
  label: 'Text',
  frame: 'Window',
  dialog: 'Window',
  alert: 'Window',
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
      async focused() {
        const win = await windows.front()
        return (win && (await tree?.focusedIn(win))) ?? {}
      },
      async shown(hwnd) {
        const win = (await windows.list()).find(win => win.hwnd === Number(hwnd))
        return (win && (await tree?.shownIn(win))) ?? {}
      },
    },
    async () => {},
  )
}

/** What programs tell screen readers of their windows. */
export class AccessibleTree {
  /** What took the keyboard last, as its program has told. */
  private focus: Accessible | undefined

  private constructor(private readonly bus: Bus) {}

  /** Null where no desktop looks after screen readers. */
  static async open(): Promise<AccessibleTree | null> {
    const session = await Bus.open()
    const launcher = { service: 'org.a11y.Bus', path: '/org/a11y/bus', interface: 'org.a11y.Bus' }
    const address = await session?.call<string>(launcher, 'GetAddress').catch(() => undefined)
    session?.close()
    const bus = address ? await Bus.open(address) : null
    const tree = bus && new AccessibleTree(bus)
    await tree?.hearOfFocus()
    return tree
  }

  /** Programs only tell when somebody wants to know. */
  private async hearOfFocus(): Promise<void> {
    const { connection } = this.bus
    connection.connection.on('message', ({ member, sender, path, body }) => {
      if (member !== 'StateChanged' || body?.[0] !== 'focused' || body[1] !== 1) return
      if (sender && path) this.focus = [sender, path]
    })
    await connection.addMatch(
      "type='signal',interface='org.a11y.atspi.Event.Object',member='StateChanged',arg0='focused'",
    )
    const registrar: Accessible = [registry[0], '/org/a11y/atspi/registry']
    await this.ask(registrar, 'Registry', 'RegisterEvent', 's', 'object:state-changed:focused')
  }

  /** What has the keyboard there, then what it lies in. */
  async focusedIn(win: HelperWindow): Promise<UiaAnswer> {
    const known = this.focus && (await this.is(this.focus, states.focused)) && (await this.belongsTo(this.focus, win))
    const focus = known ? this.focus : await this.find(win, thing => this.is(thing, states.focused))
    if (!focus) return {}
    this.focus = focus
    const parent = await this.parentOf(focus)
    return { el: await this.describe(focus), up: parent ? [await this.describe(parent)] : [] }
  }

  /** All that a window shows, or the menu that has the keyboard. */
  async shownIn(win: HelperWindow): Promise<UiaShown> {
    const { el } = await this.focusedIn(win)
    const menu = el?.type === 'MenuItem' && this.focus && (await this.parentOf(this.focus))
    const controls: UiaElement[] = []
    const end = Date.now() + patienceMs
    for await (const thing of this.within(menu || (await this.windowFor(win)))) {
      if (controls.length >= most || Date.now() > end) return { controls, more: true }
      const control = await this.describe(thing)
      if (!control.name && !types[control.kind ?? '']) continue // it only puts others in their places
      const [key, chosen] = await Promise.all([this.keyOf(thing), this.is(thing, states.chosen)])
      controls.push({ ...control, key, chosen })
    }
    return { controls }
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
    return { ...(el && { el }), up: up.slice(0, 6) }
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

  /** Outer things first, without what is not to be seen. */
  private async *within(outer: Accessible | undefined): AsyncGenerator<Accessible> {
    const found = outer ? [outer] : []
    for (const thing of found) {
      if (!(await this.is(thing, states.showing))) continue
      yield thing
      found.push(...(await this.childrenOf(thing)))
    }
  }

  private async find(win: HelperWindow, isMeant: (thing: Accessible) => Promise<boolean>) {
    const end = Date.now() + patienceMs
    for await (const thing of this.within(await this.windowFor(win))) {
      if (await isMeant(thing)) return thing
      if (Date.now() > end) return undefined
    }
    return undefined
  }

  private async is(thing: Accessible, state: number): Promise<boolean> {
    const words = (await this.ask<number[]>(thing, 'Accessible', 'GetState')) ?? []
    return (((words[state >> 5] ?? 0) >> (state & 31)) & 1) === 1
  }

  private async belongsTo([program]: Accessible, { pid }: HelperWindow): Promise<boolean> {
    return (await this.bus.connection.getConnectionUnixProcessId(program).catch(() => 0)) === pid
  }

  /** Told as "y;<Alt>y;": without any other key, with all menus before, and from everywhere. */
  private async keyOf(thing: Accessible): Promise<string> {
    const keys = (await this.ask<string>(thing, 'Action', 'GetKeyBinding', 'i', 0)) ?? ''
    return /^(?:<Alt>)?(.)(;|$)/i.exec(keys)?.[1] ?? ''
  }

  private async parentOf(thing: Accessible): Promise<Accessible | undefined> {
    return this.property<Accessible>(thing, 'Parent')
  }

  private async describe(thing: Accessible): Promise<UiaElement> {
    const kind = (await this.ask<string>(thing, 'Accessible', 'GetRoleName')) ?? ''
    const name = (await this.property<string>(thing, 'Name')) ?? ''
    const type = types[kind] ?? kind
    const isLong = type === 'Edit' && (await this.is(thing, states.severalLines))
    return { name, type: isLong ? 'Document' : type, kind, ...(kind === 'password text' && { pw: true }) }
  }

  private property<T>([service, path]: Accessible, name: string): Promise<T | undefined> {
    const properties = { service, path, interface: 'org.freedesktop.DBus.Properties' }
    return this.bus.call<T>(properties, 'Get', 'ss', 'org.a11y.atspi.Accessible', name).catch(() => undefined)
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
