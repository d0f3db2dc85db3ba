import { Dirent } from 'node:fs'
import { onTestFinished, vi } from 'vitest'

/** Until the test ends, Windows tells of links wherever it lists a folder, as it does of what OneDrive keeps. */
export function listAsInOneDrive(): void {
  const { platform } = process
  onTestFinished(() => {
    Object.defineProperty(process, 'platform', { value: platform })
    vi.restoreAllMocks()
  })
  Object.defineProperty(process, 'platform', { value: 'win32' })
  vi.spyOn(Dirent.prototype, 'isSymbolicLink').mockReturnValue(true)
  vi.spyOn(Dirent.prototype, 'isDirectory').mockReturnValue(false)
  vi.spyOn(Dirent.prototype, 'isFile').mockReturnValue(false)
}
