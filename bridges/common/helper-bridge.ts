/*
 * Turns a table of channels into a frozen object of functions on `window`. Rows under `asks`,
 * `says` and `hears` become functions over the port's `invoke`, `send` and `on`. Each has its
 * row's channel filled in beforehand, so the page passes only arguments or a listener.
 */
import type { HelperBridge, HelperTable } from '../../shared/helper-pages/table'
import type { PagePort } from '../../shared/page-port'

/** Puts the bridge of a helper page on `window`, as `name`. It reaches the channels of its table and no others. */
export function openHelperBridge(port: PagePort, name: string, table: HelperTable): void {
  Object.defineProperty(window, name, { value: Object.freeze(helperBridge(port, table)), enumerable: true })
}

function helperBridge<Table extends HelperTable>(port: PagePort, table: Table): HelperBridge<Table> {
  return {
    ...methods(table.asks, (channel, ...args) => port.invoke(channel, ...args)),
    ...methods(table.says, (channel, ...args) => port.send(channel, ...args)),
    ...methods(table.hears, (channel, listener: Listener) => port.on(channel, (...args) => listener(...args))),
    loadable: port.loadable,
    stored: port.stored,
  } as HelperBridge<Table>
}

type Listener = (...args: unknown[]) => void

/**
 * A row `save: { channel: 'x' }` becomes `save`, and `save(1)` runs `call('x', 1)`.
 */
function methods<Args extends unknown[]>(
  rows: Record<string, { channel: string }>,
  call: (channel: string, ...args: Args) => unknown,
) {
  return Object.fromEntries(
    Object.entries(rows).map(([name, { channel }]) => [name, (...args: Args) => call(channel, ...args)]),
  )
}
