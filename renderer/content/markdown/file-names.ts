import { fileExt, pictureTypes } from '../../../shared/basics/file-types'
import { lookUp } from '../../../shared/basics/look-up'
import { translate } from '../../../shared/texts/translate'
import { byOnePress } from '../../kit/one-press'
import { getStoreState, ipcClient, togglePreview } from '../../state'
import { baseName, workspaceFolders } from '../steps/paths'

/** With an ending, in a folder, or one word such as Makefile; and perhaps the number of a line. */
const fileName = /^(.{0,400}[^\s\\/.]\.\w{1,8}|.{0,300}[\\/].{1,100}?|[\w.-]{2,200})(?::(\d+)(?:-\d+)?)?$/

/** Makes buttons of the files that a text names as code or links to, if they are there, and shows its pictures. */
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
    if ('picture' in part.dataset) void showPicture(part, path)
  }
}

/** In place of its name, which stays where the page can't show the file. */
async function showPicture(part: HTMLElement, path: string): Promise<void> {
  const type = lookUp(pictureTypes, fileExt(path))
  const bytes = type && (await ipcClient.readFile(path).catch(() => null))
  if (!bytes) return
  const image = new Image()
  const name = part.textContent ?? ''
  Object.assign(image, { className: 'md-img', alt: name, draggable: false })
  image.onload = () => URL.revokeObjectURL(image.src)
  image.onerror = () => image.replaceWith(name)
  image.src = URL.createObjectURL(new Blob([bytes as BlobPart], { type }))
  part.replaceChildren(image)
}

/** False when the click was on no such name. */
export function handleFileClick(target: Element, click: { detail: number }): boolean {
  const { file: path, line } = target.closest<HTMLElement>('[data-file]')?.dataset ?? {}
  if (!path) return false
  byOnePress(() => togglePreview({ path, name: baseName(path), ...(line && { line: Number(line) }) }))(click)
  return true
}
