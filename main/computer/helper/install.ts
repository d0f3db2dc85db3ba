import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs'
import { join, parse } from 'node:path'
import type { Facts } from '../../../desktop'
import { deleteFile } from '../../shell'

type System = Pick<Facts, 'platform' | 'arch'>

/** The helper program that we ship for this system, if any. */
export function helperPath(appDir: string, { platform, arch }: System): string | null {
  const name = platform === 'win32' ? 'tavrin-hands-win32' : `tavrin-hands-${platform}-${arch}`
  const path = join(appDir, 'bin', name)
  return existsSync(path) ? path : null
}

/** Answers the path of a copy that can be run: our own folder may be an archive, or be replaced by an update. */
export function installHelper(appDir: string, dataRoot: string, system: System): string {
  const shipped = helperPath(appDir, system)
  if (!shipped) throw new Error('unsupported')
  if (system.platform === 'win32') return shipped // away from our packages it could not call Windows
  const bytes = readFileSync(shipped)
  const { name, ext } = parse(shipped)
  const folder = join(dataRoot, 'bin')
  const copy = `${name}-${createHash('sha256').update(bytes).digest('hex').slice(0, 10)}${ext}`
  const path = join(folder, copy)
  if (statSync(path, { throwIfNoEntry: false })?.size === bytes.length) return path

  mkdirSync(folder, { recursive: true })
  const temporary = `${path}.${process.pid}.tmp`
  writeFileSync(temporary, bytes, { mode: 0o755 })
  renameSync(temporary, path)
  for (const other of readdirSync(folder)) {
    if (other === copy || !other.startsWith(name) || other.endsWith('.tmp')) continue
    try {
      deleteFile(join(folder, other))
    } catch {
      // Windows holds a program that still runs. It goes with the next version.
    }
  }
  return path
}
