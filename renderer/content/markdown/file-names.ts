import { translate } from '../../../shared/texts/translate'
import { getStoreState, ipcClient, togglePreview } from '../../state'
import { baseName, workspaceFolders } from '../steps/paths'

/** With an ending, in a folder, or one word such as Makefile; and perhaps the number of a line. */
const fileName = /^(.{0,400}[^\s\\/.]\.\w{1,8}|.{0,300}[\\/].{1,100}?|[\w.-]{2,200})(?::(\d+)(?:-\d+)?)?$/

/** Makes buttons of the files that a text names as code or links to, if they are there. */
export async function openFileNames(block: HTMLElement): Promise<void> {
  const folders = workspaceFolders(getStoreState())
  const named = [...block.querySelectorAll<HTMLElement>(':not(pre) > code, [data-path]')].flatMap(part => {
    const [, name, line] = fileName.exec(part.dataset.path ?? part.textContent ?? '') ?? []
    return name && !part.parentElement?.closest('a, [data-path]') ? { part, name, line } : []
  })
  if (named.length === 0 || folders.length === 0) return
  const places = await ipcClient.findFiles(
    named.map(({ name }) => name),
    folders,
  )
  for (const [i, { part, line }] of named.entries()) {
    const path = places[i]
    if (!path) continue
    Object.assign(part.dataset, { file: path, tip: translate('{0} · 点击预览', path) })
    if (line) part.dataset.line = line
    part.role = 'button'
    part.tabIndex = 0
  }
}

/** False when the click was on no such name. */
export function handleFileClick(target: Element): boolean {
  const { file: path, line } = target.closest<HTMLElement>('[data-file]')?.dataset ?? {}
  if (path) togglePreview({ path, name: baseName(path), ...(line && { line: Number(line) }) })
  return Boolean(path)
}
