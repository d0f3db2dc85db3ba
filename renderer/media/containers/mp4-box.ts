import { asciiOf, viewOf } from '../../../shared/basics/bytes'

/**
 * A box of an MP4 file, or the file itself. Places count from the start of its body. Reading beyond its end throws, so
 * a count that lies leads no further than the box.
 */
export class Mp4BoxReader {
  private readonly view: DataView

  constructor(
    readonly body: Uint8Array,
    readonly type = '',
    /** Where the box's header lies in the box around it. */
    readonly start = 0,
  ) {
    this.view = viewOf(body)
  }

  get version(): number {
    return this.u8(0)
  }

  get flags(): number {
    return this.u32(0) & 0xffffff
  }

  u8(at: number): number {
    return this.view.getUint8(at)
  }

  u16(at: number): number {
    return this.view.getUint16(at)
  }

  u32(at: number): number {
    return this.view.getUint32(at)
  }

  i32(at: number): number {
    return this.view.getInt32(at)
  }

  u64(at: number): number {
    return this.u32(at) * 2 ** 32 + this.u32(at + 4)
  }

  f64(at: number): number {
    return this.view.getFloat64(at)
  }

  str(at: number, length: number): string {
    return asciiOf(this.body.subarray(at, at + length))
  }

  /** The boxes in it, up to the first one of an impossible size. */
  boxes(from = 0): Mp4BoxReader[] {
    const found: Mp4BoxReader[] = []
    const limit = this.body.length
    for (let at = from; at + 8 <= limit; ) {
      const told = this.u32(at)
      const header = told === 1 ? 16 : 8
      if (at + header > limit) break
      const size = told === 1 ? this.u64(at + 8) : told || limit - at
      if (size < header || at + size > limit) break
      found.push(new Mp4BoxReader(this.body.subarray(at + header, at + size), this.str(at + 4, 4), at))
      at += size
    }
    return found
  }

  children(type: string): Mp4BoxReader[] {
    return this.boxes().filter(box => box.type === type)
  }

  /** The first box of each type, one inside the other. */
  find(...path: string[]): Mp4BoxReader | undefined {
    return path.reduce<Mp4BoxReader | undefined>((box, type) => box?.children(type)[0], this)
  }

  /** The entries of a table that begins with their count. `read` gets the place of each. */
  entries<Entry>(size: number, read: (at: number) => Entry): Entry[] {
    const count = Math.min(this.u32(4), Math.floor((this.body.length - 8) / size))
    return Array.from({ length: count }, (_, i) => read(8 + i * size))
  }
}
