import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Channels, Page } from '../../../desktop'
import type { ArgsOf, HelperTable, Message } from '../../../shared/helper-pages/table'
import type { Handlers } from './requests'

/** One function for everything that the page asks or says. It gets that page, then what it sent. */
export type HelperHandlers<Table extends HelperTable> = Handlers<Table['asks']> & {
  [Name in keyof Table['says']]: (from: Page, ...args: ArgsOf<Table['says'][Name]>) => void
}

type Handler = (from: Page, ...args: never[]) => unknown

/** Answers all pages of the table's kind, and no others. Whoever has several of them tells them apart by `from`. */
export function answerHelperPage<Table extends HelperTable>(
  channels: Channels,
  { kind, asks, says }: Table,
  handlers: NoInfer<HelperHandlers<Table>>,
): void {
  for (const [name, { channel }] of Object.entries(asks)) channels.handle(channel, handlers[name] as Handler, [kind])
  for (const [name, { channel }] of Object.entries(says)) channels.on(channel, handlers[name] as Handler, [kind])
}

/** False when the page is gone or between two loads: then nothing was sent. */
export function tellHelperPage<Args extends unknown[]>(
  page: Page,
  { channel }: Message<Args>,
  ...args: NoInfer<Args>
): boolean {
  return page.send(channel, ...args)
}

/** What a window or a hidden page is opened with to be that helper page: `renderer/<kind>.html`, and its bridge. */
export function helperPageOptions(appDir: string, { kind }: HelperTable) {
  const bridge = readFileSync(join(appDir, `bridges/${kind}.js`), 'utf8')
  return { kind, address: `app://zivel/${kind}.html`, bridge }
}
