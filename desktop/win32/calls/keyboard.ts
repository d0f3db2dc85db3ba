import { type Handle, user } from './library'
import { frontWindow, threadOf } from './windows'

const GetKeyboardLayout = user<(thread: number) => Handle>('intptr GetKeyboardLayout(uint32 thread)')
const VkKeyScanExW = user<(unit: number, layout: Handle) => number>('int16 VkKeyScanExW(uint16 unit, intptr layout)')
const MapVirtualKeyW = user<(key: number, how: number) => number>('uint32 MapVirtualKeyW(uint32 key, uint32 how)')
const GetAsyncKeyState = user<(key: number) => number>('int16 GetAsyncKeyState(int key)')
const GetKeyState = user<(key: number) => number>('int16 GetKeyState(int key)')

/** The place of a key on the keyboard, which some programs go by. */
export const placeOfKey = (key: number): number => MapVirtualKeyW(key, 0)

export const isDown = (key: number): boolean => GetAsyncKeyState(key) < 0

/** The key for a character in the window in front, where each may have a layout of its own. Null where none has it. */
export function keyOf(character: string): { key: number; held: string[] } | null {
  const found = VkKeyScanExW(character.charCodeAt(0), GetKeyboardLayout(threadOf(frontWindow())))
  if (found === -1 || character.length !== 1) return null
  const held = ['shift', 'ctrl', 'ralt'].filter((_, bit) => (found >> 8) & (1 << bit))
  return { key: found & 0xff, held }
}

export const isLocked = (key: number): boolean => (GetKeyState(key) & 1) > 0
