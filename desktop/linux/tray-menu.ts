/*
 * Turns the program's menu items into a numbered tree and serves it over the bus. Setting a menu
 * rebuilds the tree and, if its content differs, raises the revision and signals the panel, which
 * then reads the layout again. Clicks come back as numbers and are looked up in the same list that
 * the layout was built from.
 */
import { defineInterface } from 'dbus-native'
import type { MenuItem } from '../api'

interface Entry {
  id: number
  item: MenuItem
  entries: Entry[]
}

/** A menu that the desktop's panel draws: it reads the entries from us and tells which one was chosen. */
export class TrayMenu {
  /** What the panel talks to. */
  readonly remote = defineInterface({
    name: 'com.canonical.dbusmenu',
    methods: {
      GetLayout: {
        in: { parent: 'i', depth: 'i', names: 'as' },
        out: { revision: 'u', layout: '(ia{sv}av)' },
        // An unknown parent gets the whole menu. Depth and names are ignored: the answer always
        // holds all levels and properties.
        handler: ({ parent }) => ({ revision: this.revision, layout: layoutOf(this.known[parent] ?? this.root) }),
      },
      GetGroupProperties: {
        in: { ids: 'ai', names: 'as' },
        out: { properties: 'a(ia{sv})' },
        handler: ({ ids }: { ids: number[] }) => {
          // An empty list asks for all entries, the root included; unknown numbers are left out of
          // the answer.
          const entries = ids.length === 0 ? this.known : ids.flatMap(id => this.known[id] ?? [])
          return entries.map(entry => [entry.id, propertiesOf(entry)])
        },
      },
      AboutToShow: { in: { id: 'i' }, out: { changed: 'b' }, handler: () => false },
      AboutToShowGroup: {
        in: { ids: 'ai' },
        out: { changed: 'ai', unknown: 'ai' },
        handler: () => ({ changed: [], unknown: [] }),
      },
      Event: {
        in: { id: 'i', event: 's', data: 'v', time: 'u' },
        handler: ({ id, event }) => this.hear(id, event),
      },
      // Some panels send what happened in bundles.
      EventGroup: {
        in: { events: 'a(isvu)' },
        out: { unknown: 'ai' },
        handler: ({ events }: { events: [number, string][] }) => {
          for (const [id, event] of events) this.hear(id, event)
          return []
        },
      },
    },
    properties: {
      Version: { type: 'u', access: 'read', value: 3 },
      Status: { type: 's', access: 'read', value: 'normal' },
    },
    signals: { LayoutUpdated: { args: { revision: 'u', parent: 'i' } } },
  })
  private readonly root: Entry = { id: 0, item: {}, entries: [] }
  private known: Entry[] = [this.root] // by id
  private revision = 0
  /**
   * The last announced menu as JSON, for comparison in set().
   */
  private shown = ''
  /**
   * Set from outside once the menu is on the bus; until then changes raise the revision without a
   * signal.
   */
  exported = false

  constructor(items: MenuItem[]) {
    this.set(items)
  }

  set(items: MenuItem[]): void {
    // Done even when nothing visible changed: JSON leaves functions out, so a new click handler
    // counts as no change but must still take effect.
    this.known = [this.root]
    this.root.entries = items.map(item => this.number(item))
    const shown = JSON.stringify(items)
    if (shown === this.shown) return // an open menu would close
    this.shown = shown
    this.revision++
    if (this.exported) this.remote.emit.LayoutUpdated?.(this.revision, 0)
  }

  private hear(id: number, event: string): void {
    // Unknown numbers, and entries without a click, do nothing.
    if (event === 'clicked') this.known[id]?.item.click?.()
  }

  private number(item: MenuItem): Entry {
    // The number is the entry's index in known, so it must be pushed before its inner entries are
    // numbered. Open with Recent inside, then Quit, become 1, 2 and 3.
    const entry: Entry = { id: this.known.length, item, entries: [] }
    this.known.push(entry)
    entry.entries = (item.items ?? []).map(inner => this.number(inner))
    return entry
  }
}

/**
 * Inner entries travel as variants, so each is paired with its own type signature.
 */
const layoutOf = (entry: Entry): unknown[] => [
  entry.id,
  propertiesOf(entry),
  entry.entries.map(inner => ['(ia{sv}av)', layoutOf(inner)]),
]

function propertiesOf({ id, item, entries }: Entry): [string, unknown][] {
  // A separator has neither label nor state.
  if (item.separator) return [['type', ['s', 'separator']]]
  return [
    ['label', ['s', (item.label ?? '').replaceAll('_', '__')]], // one underscore marks a key
    ['enabled', ['b', item.enabled !== false]],
    ...(id === 0 || entries.length > 0 ? [['children-display', ['s', 'submenu']] as [string, unknown]] : []),
  ]
}
