import { basename, extname, join, relative, resolve, sep } from 'node:path'
import { plainName } from '../../../../shared/basics/file-types'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { holdsKeys } from '../../../safety'
import { realPlaceOf, samePath } from '../../../shell'
import { entriesIn } from '../../../shell/disk/look'
import { contentHashOf } from '../../disk/content-hash'
import { demandLeave, largestCopy, readGuarded } from '../../disk/guarded-file'
import type { FileToolContext } from '../../file-tool'
import { resolveToolPath } from '../../tool-path'

/** Whether "a.pdf#2 + b.pdf" names the file. */
export function isOf(path: string, asked: string, [first = '']: readonly string[]): boolean {
  return asked.split(/\s\+\s/).some(part => samePath(resolve(first, part.trim().replace(/#[\d,-]+$/, '')), path))
}

export type Read = FileToolContext['fileOfChat']

/** "bill.pdf#2" as a picture; without a number, the only page. */
export async function pictureOfPage(asked: string, read: Read, { drawPdfPage, signal }: FileToolContext) {
  const [, name = asked, number] = /^(.*)#(\d+)$/.exec(asked) ?? []
  const file = await read(name)
  if (file?.ext !== 'pdf' || !drawPdfPage) return null
  const { png, pages } = await drawPdfPage(
    { key: contentHashOf(file.bytes), bytes: file.bytes },
    Number(number ?? 1),
    signal,
  )
  if (!number && pages > 1)
    throw new ToolInputError(translate('{0} 有 {1} 页：每页做一张图，写成 {0}#1、{0}#2 …', name, pages))
  return png
}

/** "a.jpg + photos": files, and folders with all that is in them. */
export async function* filesOf(asked: string, read: Read, context: FileToolContext) {
  for (const part of (await read(asked)) ? [asked] : asked.split(/\s\+\s/).map(name => name.trim())) {
    const file = await read(part)
    if (file) yield { name: nameOf(part, file), bytes: file.bytes }
    else yield* filesIn(await resolveToolPath(part, context.roots), context)
  }
}

/** What the user calls it. The title of a deck may hold any sign, and a photo may be stored as another kind. */
function nameOf(asked: string, { name, ext }: { name?: string | undefined; ext: string }): string {
  if (!name && extname(asked)) return basename(asked)
  const own = plainName(name || asked).replace(/(?!^)\.[a-z][a-z\d]{1,3}$/i, '')
  return ext ? `${own}.${ext}` : own
}

async function* filesIn(folder: string, context: FileToolContext) {
  const top = await realPlaceOf(folder)
  const waiting = [top]
  let count = 0
  for (let place = waiting.shift(); place !== undefined; place = waiting.shift()) {
    for (const entry of entriesIn(place)) {
      const path = join(place, entry.name)
      if (entry.isDirectory()) waiting.push(path)
      if (!entry.isFile()) continue
      count++
      const name = join(basename(folder), relative(top, path)).split(sep).join('/')
      const bytes = await readGuarded(path, context.roots, largestCopy)
      // Asked for when it is read from the archive, if it can still be told there.
      if (holdsKeys(path, bytes) && !holdsKeys(name, bytes)) demandLeave(path, context)
      yield { name, bytes }
    }
  }
  if (count === 0) throw new ToolInputError(translate('不存在：{0}', folder))
}
