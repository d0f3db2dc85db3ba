import { bytesOfFile, statsOf } from './look'
import { decodeTextBytes } from './text-encoding'

/** What files say that are looked at all the time: each is read again only after a change. */
export class ParsedFiles<Parsed> {
  private readonly known = new Map<string, { stamp: string; parsed: Parsed | null }>()

  constructor(
    private readonly mostBytes: number,
    private readonly parse: (text: string, path: string) => Parsed | null,
  ) {}

  /** Null for what is no file, is too large, can't be read, or makes `parse` throw. */
  read(path: string): Parsed | null {
    const stats = statsOf(path)
    if (!stats?.isFile() || stats.size > this.mostBytes) return null
    const stamp = `${stats.mtimeMs} ${stats.size}`
    const known = this.known.get(path)
    if (known?.stamp === stamp) return known.parsed
    const bytes = bytesOfFile(path)
    const parsed = bytes && this.tryParse(decodeTextBytes(bytes), path)
    if (bytes) this.known.set(path, { stamp, parsed }) // rights change without a new stamp
    return parsed
  }

  private tryParse(text: string, path: string): Parsed | null {
    try {
      return this.parse(text, path)
    } catch {
      return null
    }
  }
}
