import { mkdir, rmdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { isThere } from '../../shell/disk/is-there'

/** Makes the folders above a path for what is to be put there. When that fails, they go again. Answers the outermost of them. */
export async function withFoldersFor(path: string, put: () => Promise<void>): Promise<{ newFolder?: string }> {
  const missing: string[] = []
  for (let above = dirname(path); above !== dirname(above) && !(await isThere(above)); above = dirname(above)) {
    missing.push(above)
  }
  try {
    const newFolder = await mkdir(dirname(path), { recursive: true })
    await put()
    return newFolder === undefined ? {} : { newFolder }
  } catch (error) {
    for (const folder of missing) await rmdir(folder).catch(() => {}) // never made, or no longer empty
    throw error
  }
}
