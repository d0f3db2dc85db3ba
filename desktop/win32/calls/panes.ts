import koffi from 'koffi'
import type { Rect, Size } from '../../api'
import { bitmapHead, withBrush } from './bitmaps'
import { forgetDrawing, gdi, type Handle, kernel, type Out, sure, user } from './library'
import { makeWindow } from './messages'
import { display, moreStyles, raise } from './windows'

koffi.struct('BLENDFUNCTION', { how: 'uint8', flags: 'uint8', opacity: 'uint8', format: 'uint8' })
const UpdateLayeredWindow = user<
  (
    window: Handle,
    screen: Handle,
    place: object | null,
    size: Size | null,
    brush: Handle,
    start: object | null,
    key: number,
    blend: object,
    how: number,
  ) => boolean
>(
  'bool UpdateLayeredWindow(intptr window, intptr screen, POINT *place, SIZE *size, intptr brush, POINT *start, uint32 key, BLENDFUNCTION *blend, uint32 how)',
)
const CreateDIBSection = gdi<
  (brush: Handle, head: Buffer, colours: number, pixels: Out<Handle>, file: Handle, offset: number) => Handle
>(
  'intptr CreateDIBSection(intptr brush, uint8 *head, uint32 colours, _Out_ intptr *pixels, intptr file, uint32 offset)',
)
const RtlMoveMemory = kernel<(to: Handle, from: Buffer, size: number) => void>(
  'void RtlMoveMemory(intptr to, uint8 *from, size_t size)',
)
const SetWindowDisplayAffinity = user<(window: Handle, how: number) => boolean>(
  'bool SetWindowDisplayAffinity(intptr window, uint32 how)',
)

const inNoPicture = 0x11
const byEachPixel = 2

/** A window that is nothing but a picture, above all others. The mouse doesn't meet it. */
export function openPane(): Handle {
  const { topmost, clickThrough, tool, layered, noActivate } = moreStyles
  const pane = makeWindow('Static', topmost | clickThrough | tool | layered | noActivate)
  SetWindowDisplayAffinity(pane, inNoPicture)
  return pane
}

/** `pixels`: blue, green, red and alpha, the colours as dark as alpha makes them. */
export function paintPane(pane: Handle, { x, y, width, height }: Rect, pixels: Buffer, opacity = 1): void {
  const place: Out<Handle> = [0]
  const bitmap = sure(CreateDIBSection(0, bitmapHead(width, -height), 0, place, 0, 0), 'CreateDIBSection')
  RtlMoveMemory(place[0], pixels, pixels.length)
  withBrush(bitmap, brush =>
    UpdateLayeredWindow(pane, 0, { x, y }, { width, height }, brush, { x: 0, y: 0 }, 0, blend(opacity), byEachPixel),
  )
  forgetDrawing(bitmap)
  display(pane, 'showQuietly')
  raise(pane, true)
}

export const fadePane = (pane: Handle, opacity: number): boolean =>
  UpdateLayeredWindow(pane, 0, null, null, 0, null, 0, blend(opacity), byEachPixel)

const blend = (opacity: number) => ({ how: 0, flags: 0, opacity: Math.round(255 * opacity), format: 1 })
