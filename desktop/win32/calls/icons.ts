import koffi from 'koffi'
import { bitmapHead, pixelsOf } from './bitmaps'
import { forgetDrawing, type Handle, metric, shell, user } from './library'

/** Blue, green, red and alpha for each pixel. */
export interface Pixels {
  width: number
  height: number
  bgra: Uint8Array
}

koffi.struct('ICONINFO', { isIcon: 'int32', x: 'uint32', y: 'uint32', mask: 'intptr', colours: 'intptr' })
interface IconInfo {
  mask: Handle
  colours: Handle
}
koffi.struct('SHFILEINFOW', {
  icon: 'intptr',
  index: 'int',
  attributes: 'uint32',
  name: koffi.array('char16', 260),
  type: koffi.array('char16', 80),
})
const CreateIconFromResourceEx = user<
  (bytes: Buffer, size: number, icon: boolean, version: number, width: number, height: number, flags: number) => Handle
>(
  'intptr CreateIconFromResourceEx(uint8 *bytes, uint32 size, bool icon, uint32 version, int width, int height, uint32 flags)',
)
const DestroyIcon = user<(icon: Handle) => boolean>('bool DestroyIcon(intptr icon)')
const GetIconInfo = user<(icon: Handle, info: Partial<IconInfo>) => boolean>(
  'bool GetIconInfo(intptr icon, _Out_ ICONINFO *info)',
)
const SHGetFileInfoW = shell<
  (path: string, attributes: number, info: { icon?: Handle }, size: number, what: number) => number
>('uintptr SHGetFileInfoW(str16 path, uint32 attributes, _Out_ SHFILEINFOW *info, uint32 size, uint32 what)')

const iconVersion = 0x30000
const wantIcon = 0x100

/** In pixels, as wide as high. */
export const iconSize = (kind: 'usual' | 'small'): number => metric(kind === 'small' ? 49 : 11)

/** To be given back with `forgetIcon`. */
export function makeIcon({ width, height, bgra }: Pixels): Handle {
  // As in a file of icons: the lines from the bottom up, then a mask with one bit a pixel, which counts for nothing here.
  const head = bitmapHead(width, 2 * height)
  const lines = Array.from({ length: height }, (_, y) =>
    bgra.subarray((height - 1 - y) * width * 4).subarray(0, width * 4),
  )
  const mask = Buffer.alloc(Math.ceil(width / 32) * 4 * height)
  const bytes = Buffer.concat([head, ...lines, mask])
  return CreateIconFromResourceEx(bytes, bytes.length, true, iconVersion, width, height, 0)
}

export const forgetIcon = (icon: Handle): boolean => DestroyIcon(icon)

/** What the file manager shows for a file. */
export function iconOfFile(path: string): Pixels | null {
  const info: { icon?: Handle } = {}
  if (!SHGetFileInfoW(path, 0, info, koffi.sizeof('SHFILEINFOW'), wantIcon) || !info.icon) return null
  const parts: Partial<IconInfo> = {}
  const known = GetIconInfo(info.icon, parts)
  DestroyIcon(info.icon)
  if (!known) return null
  const { mask = 0, colours = 0 } = parts
  const size = iconSize('usual')
  try {
    const bgra = pixelsOf(colours, size, size)
    // Icons of the old kind have no alpha. Their mask is black where they are to be seen.
    if (!bgra.some((value, at) => at % 4 === 3 && value > 0)) {
      const hidden = pixelsOf(mask, size, size)
      for (let at = 0; at < bgra.length; at += 4) bgra[at + 3] = hidden[at] ? 0 : 255
    }
    return { width: size, height: size, bgra }
  } finally {
    forgetDrawing(colours)
    forgetDrawing(mask)
  }
}
