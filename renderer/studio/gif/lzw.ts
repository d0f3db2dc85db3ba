const codeSize = 8
const clearCode = 1 << codeSize
const endCode = clearCode + 1
const codeLimit = 4096
const slotBits = 14

/** The image data of a GIF frame. */
export function lzwEncode(indices: Uint8Array): Uint8Array {
  const out = new CodeWriter(indices.length)
  // A hash table. Each slot holds a prefix, the index that follows it, and the code of both, in 12, 8 and 12 bits.
  const slots = new Int32Array(1 << slotBits)
  let [next, width] = [endCode + 1, codeSize + 1]
  let prefix = indices[0] ?? 0
  out.write(clearCode, width)
  for (let i = 1; i < indices.length; i++) {
    const index = indices[i] ?? 0
    const pair = (prefix << 8) | index
    let slot = Math.imul(pair, 0x9e3779b1) >>> (32 - slotBits)
    let held = slots[slot] ?? 0
    while (held !== 0 && held >>> 12 !== pair) {
      slot = (slot + 1) % slots.length
      held = slots[slot] ?? 0
    }
    if (held !== 0) {
      prefix = held & 0xfff
      continue
    }
    out.write(prefix, width)
    prefix = index
    if (next < codeLimit) {
      slots[slot] = (pair << 12) | next++
      if (next > 1 << width) width++
    } else {
      out.write(clearCode, width)
      slots.fill(0)
      next = endCode + 1
      width = codeSize + 1
    }
  }
  out.write(prefix, width)
  // A decoder makes an entry for that last code too, and may widen because of it.
  out.write(endCode, next >= 1 << width && next < codeLimit ? width + 1 : width)
  return inBlocks(out.finish())
}

/** Packs codes into bytes, the lowest bit first. */
class CodeWriter {
  private readonly bytes: Uint8Array
  private length = 0
  private waiting = 0
  private waitingBits = 0

  /** No pixel takes more than a code of 12 bits, and clear codes are rare. */
  constructor(pixels: number) {
    this.bytes = new Uint8Array(2 * pixels + 8)
  }

  write(code: number, width: number): void {
    this.waiting |= code << this.waitingBits
    for (this.waitingBits += width; this.waitingBits >= 8; this.waitingBits -= 8) {
      this.bytes[this.length++] = this.waiting
      this.waiting >>= 8
    }
  }

  finish(): Uint8Array {
    if (this.waitingBits > 0) this.bytes[this.length++] = this.waiting
    return this.bytes.subarray(0, this.length)
  }
}

/** The code size, blocks of at most 255 bytes that each begin with their length, and an empty one. */
function inBlocks(data: Uint8Array): Uint8Array {
  const count = Math.ceil(data.length / 255)
  const blocks = new Uint8Array(1 + count + data.length + 1)
  blocks[0] = codeSize
  for (let i = 0; i < count; i++) {
    const block = data.subarray(255 * i, 255 * (i + 1))
    blocks[1 + 256 * i] = block.length
    blocks.set(block, 2 + 256 * i)
  }
  return blocks
}
