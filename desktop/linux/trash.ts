import { existsSync } from 'node:fs'
import { lstat, mkdir, rename, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, extname, join, relative, resolve } from 'node:path'

/** Moves a file or folder to the desktop's trash, laid out as freedesktop.org's trash specification says. */
export async function moveToTrash(path: string): Promise<void> {
  const from = resolve(path)
  const { dev: disk } = await lstat(from)
  const { trash, written } = await trashFor(from, disk)
  await mkdir(join(trash, 'files'), { recursive: true, mode: 0o700 })
  await mkdir(join(trash, 'info'), { recursive: true, mode: 0o700 })
  const { name, note } = await takeName(trash, basename(from), noteText(written))
  try {
    await rename(from, join(trash, 'files', name))
  } catch (error) {
    await rm(note)
    throw error
  }
}

/** Every disk has a trash of its own, as moving must not become copying. The home's notes full paths, others their own. */
async function trashFor(path: string, disk: number): Promise<{ trash: string; written: string }> {
  const data = process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share')
  await mkdir(data, { recursive: true, mode: 0o700 })
  if ((await lstat(data)).dev === disk) return { trash: join(data, 'Trash'), written: path }
  let top = dirname(path)
  while (dirname(top) !== top && (await lstat(dirname(top))).dev === disk) top = dirname(top)
  const user = process.getuid?.() ?? 0
  const shared = await lstat(join(top, '.Trash')).catch(() => null)
  // A shared trash counts only when its owner alone can remove things from it: the sticky bit.
  const trash =
    shared?.isDirectory() && shared.mode & 0o1000 ? join(top, '.Trash', `${user}`) : join(top, `.Trash-${user}`)
  return { trash, written: relative(top, path) }
}

function noteText(path: string): string {
  const now = new Date()
  const local = new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 19)
  return `[Trash Info]\nPath=${path.split('/').map(encodeURIComponent).join('/')}\nDeletionDate=${local}\n`
}

/** Writing the note takes the name. */
async function takeName(trash: string, wanted: string, text: string): Promise<{ name: string; note: string }> {
  const end = extname(wanted)
  for (let count = 1; ; count++) {
    const name = count === 1 ? wanted : `${basename(wanted, end)}.${count}${end}`
    if (existsSync(join(trash, 'files', name))) continue // left without a note: moving there would replace it
    const note = join(trash, 'info', `${name}.trashinfo`)
    try {
      await writeFile(note, text, { flag: 'wx', mode: 0o600 })
      return { name, note }
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
  }
}
