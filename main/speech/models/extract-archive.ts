import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import { runToEnd } from '../../shell'

/** With the system's tar, which knows the compression by itself. */
export async function extractArchive(archive: string, folder: string): Promise<void> {
  // On Windows, the tar of other tools may come first on the path, and takes "C:" for a host.
  const tar = process.platform === 'win32' ? join(process.env.SystemRoot ?? 'C:\\Windows', 'System32/tar.exe') : 'tar'
  const { code, signal, failure, errors } = await runToEnd(tar, ['-xf', archive, '-C', folder])
  if (code !== 0) {
    throw new Error(
      translate('解压失败：{0}', failure ?? (String(errors).trim().slice(0, 200) || String(code ?? signal))),
    )
  }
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
