import { gdi, type Handle, sure, user } from './library'

const GetDC = user<(window: Handle) => Handle>('intptr GetDC(intptr window)')
const ReleaseDC = user<(window: Handle, dc: Handle) => number>('int ReleaseDC(intptr window, intptr dc)')
const GetDIBits = gdi<
  (dc: Handle, bitmap: Handle, first: number, lines: number, bits: Buffer, head: Buffer, colours: number) => number
>(
  'int GetDIBits(intptr dc, intptr bitmap, uint32 first, uint32 lines, _Out_ uint8 *bits, _Inout_ uint8 *head, uint32 colours)',
)

const CreateCompatibleDC = gdi<(dc: Handle) => Handle>('intptr CreateCompatibleDC(intptr dc)')
const SelectObject = gdi<(dc: Handle, object: Handle) => Handle>('intptr SelectObject(intptr dc, intptr object)')
const DeleteDC = gdi<(dc: Handle) => boolean>('bool DeleteDC(intptr dc)')

/** Lends what Windows draws with, set on a bitmap. Its pixels can't be read meanwhile. */
export function withBrush<T>(bitmap: Handle, use: (brush: Handle) => T): T {
  const brush = CreateCompatibleDC(0)
  const before = SelectObject(brush, bitmap)
  try {
    return use(brush)
  } finally {
    SelectObject(brush, before)
    DeleteDC(brush)
  }
}

/** Lends the picture of the whole screen, over all monitors. */
export function withScreen<T>(use: (screen: Handle) => T): T {
  const screen = sure(GetDC(0), 'GetDC')
  try {
    return use(screen)
  } finally {
    ReleaseDC(0, screen)
  }
}

/** Blue, green, red and alpha for each pixel, from the top. Not while the bitmap is being drawn on. */
export function pixelsOf(bitmap: Handle, width: number, height: number): Buffer {
  const pixels = Buffer.alloc(width * height * 4)
  const head = bitmapHead(width, -height) // below zero: the top line first
  withScreen(screen => sure(GetDIBits(screen, bitmap, 0, height, pixels, head, 0), 'GetDIBits'))
  return pixels
}

/** A BITMAPINFOHEADER for four bytes a pixel. */
export function bitmapHead(width: number, height: number): Buffer {
  const head = Buffer.alloc(40)
  head.writeUInt32LE(head.length, 0)
  head.writeInt32LE(width, 4)
  head.writeInt32LE(height, 8)
  head.writeUInt16LE(1, 12)
  head.writeUInt16LE(32, 14)
  return head
}
