import { once } from 'node:events'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import { spawnGuarded } from '../../shell'

/** With the system's tar, which knows the compression by itself. */
export async function extractArchive(archive: string, folder: string): Promise<void> {
  // On Windows, the tar of other tools may come first on the path, and takes "C:" for a host.
  const tar = process.platform === 'win32' ? join(process.env.SystemRoot ?? 'C:\\Windows', 'System32/tar.exe') : 'tar'
  const child = spawnGuarded(tar, ['-xf', archive, '-C', folder], { stdio: ['ignore', 'ignore', 'pipe'] })
  let said = ''
  child.stderr?.setEncoding('utf8').on('data', text => (said = (said + text).slice(0, 2000)))
  const trouble = await once(child, 'close').then(
    ([code, signal]) => code !== 0 && (said.trim().slice(0, 200) || String(code ?? signal)),
    (error: Error) => error.message,
  )
  if (trouble) throw new Error(translate('解压失败：{0}', trouble))
  await keepPlainFiles(folder)
}

/** A link may lead anywhere, and what it leads to would be read, and moved away, as part of the model. */
async function keepPlainFiles(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) await keepPlainFiles(path)
    else if (!entry.isFile()) await rm(path)
  }
}
