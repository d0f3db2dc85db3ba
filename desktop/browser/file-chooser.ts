import type { Protocol } from 'devtools-protocol'
import type { Filter } from '../api'
import type { Session } from './devtools'

/** Answers the chosen paths; none when the user cancelled. */
export type ChooseFiles = (wish: { several: boolean; folder: boolean; filters: Filter[] }) => Promise<string[]>

/** Types whose files end otherwise than the type is called. */
const endings: Record<string, string[]> = {
  'image/jpeg': ['jpg', 'jpeg'],
  'image/svg+xml': ['svg'],
  'image/*': ['png', 'jpg', 'jpeg', 'webp', 'gif', 'bmp', 'avif', 'svg', 'heic', 'tif', 'tiff', 'ico'],
  'application/pdf': ['pdf'],
}

/** Answers the file fields of a page in place of the browser, whose own chooser takes no double click on Linux. */
export async function answerFileFields(session: Session, choose: ChooseFiles): Promise<void> {
  session.on('Page.fileChooserOpened', opened => void answer(session, opened, choose).catch(() => {})) // the page has gone
  await session.send('Page.setInterceptFileChooserDialog', { enabled: true })
}

async function answer(
  session: Session,
  { backendNodeId, mode }: Protocol.Page.FileChooserOpenedEvent,
  choose: ChooseFiles,
): Promise<void> {
  if (backendNodeId === undefined) return
  // A field that stands in no document would be collected while the user chooses, unless it is held.
  const { objectId } = (await session.send('DOM.resolveNode', { backendNodeId })).object
  const call = (functionDeclaration: string) =>
    session.send('Runtime.callFunctionOn', { objectId, functionDeclaration, returnByValue: true })
  const [accept, folder] = (await call('function () { return [this.accept, this.webkitdirectory] }')).result.value
  const files = await choose({ several: mode === 'selectMultiple', folder, filters: filtersFor(String(accept)) })
  if (files.length > 0) await session.send('DOM.setFileInputFiles', { objectId, files })
  else await call('function () { this.dispatchEvent(new Event("cancel", { bubbles: true })) }')
  if (objectId) session.tell('Runtime.releaseObject', { objectId })
}

/** With a type whose endings we do not know, all files are offered: none that the field takes may be out of reach. */
function filtersFor(accept: string): Filter[] {
  const kinds = accept.toLowerCase().match(/[^\s,]+/g) ?? []
  const known = kinds.map(kind => endings[kind] ?? /^(?:\.|image\/)(\w+)$/.exec(kind)?.slice(1))
  if (kinds.length === 0 || known.includes(undefined)) return []
  const extensions = [...new Set(known.flatMap(ends => ends ?? []))]
  return [{ name: extensions.join(', ').toUpperCase(), extensions }]
}
