import koffi from 'koffi'
import type { Point } from '../../api'
import type { UiaElement } from '../../hands/protocol'
import { answered, attempt, faceOf, guid, method, release, takeString } from './com'
import { type Handle, library, type Out, packed, succeeded, written } from './library'
import { frontWindow, keyboardOf, threadOf } from './windows'

/** Active Accessibility: what older programs tell of the controls inside their windows. */

koffi.struct('VARIANT', { type: 'uint16', a: 'uint16', b: 'uint16', c: 'uint16', value: 'int64', d: 'int64' })
interface Variant {
  type: number
  a: 0
  b: 0
  c: 0
  value: number
  d: 0
}
const oleacc = library('oleacc.dll')
const AccessibleObjectFromPoint = oleacc<(point: bigint, object: Out<Handle>, child: Variant) => number>(
  'int32 AccessibleObjectFromPoint(int64 point, _Out_ intptr *object, _Out_ VARIANT *child)',
)
const AccessibleObjectFromWindow = oleacc<(window: Handle, part: number, face: Buffer, object: Out<Handle>) => number>(
  'int32 AccessibleObjectFromWindow(intptr window, int32 part, uint8 *face, _Out_ intptr *object)',
)
const GetRoleTextW = oleacc<(role: number, text: Buffer, size: number) => number>(
  'uint32 GetRoleTextW(uint32 role, _Out_ uint8 *text, uint32 size)',
)
const WindowFromAccessibleObject = oleacc<(object: Handle, window: Out<Handle>) => number>(
  'int32 WindowFromAccessibleObject(intptr object, _Out_ intptr *window)',
)
const AccessibleChildren = oleacc<
  (object: Handle, first: number, count: number, parts: Buffer, found: Out<number>) => number
>('int32 AccessibleChildren(intptr object, int32 first, int32 count, _Out_ uint8 *parts, _Out_ int32 *found)')
const accessible = '618736e0-3c3d-11cf-810c-00aa00389b71'
const getParent = method<[parent: Out<Handle>]>(7, '_Out_ intptr *parent')
const getName = method<[part: Variant, name: Out<Handle>]>(10, 'VARIANT part, _Out_ intptr *name')
const getRole = method<[part: Variant, role: Variant]>(13, 'VARIANT part, _Out_ VARIANT *role')
const getState = method<[part: Variant, state: Variant]>(14, 'VARIANT part, _Out_ VARIANT *state')
const getShortcut = method<[part: Variant, keys: Out<Handle>]>(17, 'VARIANT part, _Out_ intptr *keys')
const getFocus = method<[focus: Variant]>(18, '_Out_ VARIANT *focus')

const [number, object] = [3, 9]
const itself: Variant = { type: number, a: 0, b: 0, c: 0, value: 0, d: 0 }
const client = -4
const states = { secret: 0x20000000, unseen: 0x8000, chosen: 0x100 }
const aWindow = 9
const mostParts = 200
/** As UI Automation calls them. */
const types = new Map([
  [1, 'TitleBar'],
  [2, 'MenuBar'],
  [12, 'MenuItem'],
  [15, 'Document'],
  [24, 'Table'],
  [29, 'DataItem'],
  [30, 'Hyperlink'],
  [33, 'List'],
  [34, 'ListItem'],
  [35, 'Tree'],
  [36, 'TreeItem'],
  [37, 'TabItem'],
  [41, 'Text'],
  [42, 'Edit'],
  [43, 'Button'],
  [44, 'CheckBox'],
  [45, 'RadioButton'],
  [46, 'ComboBox'],
  [48, 'ProgressBar'],
  [51, 'Slider'],
  [52, 'Spinner'],
  [60, 'Tab'],
  [62, 'SplitButton'],
])

/** The control there, then what it lies in. */
export function controlAt(point: Point): Generator<UiaElement> {
  const part = { ...itself }
  const found = answered(out => succeeded(AccessibleObjectFromPoint(packed(point), out, part)))
  return upFrom(found, part)
}

/** The control that has the keyboard, then what it lies in. */
export function focusedControl(): Generator<UiaElement> {
  return focusWithin(keyboardOf(threadOf(frontWindow())).focus)
}

/** The part of a window that has the keyboard, then what it lies in. */
export function focusWithin(window: Handle): Generator<UiaElement> {
  const found = insideOf(window)
  const focus = { ...itself }
  attempt(() => getFocus(found, focus))
  if (focus.type !== object) return upFrom(found, focus.type === number ? focus : itself)
  release(found)
  return upFrom(accessibleFaceOf(focus.value), itself)
}

/** Something within a window: an object, or a numbered part of one. */
export interface Part {
  control: Handle
  part: Variant
}

export const insideOf = (window: Handle): Handle =>
  answered(out => succeeded(AccessibleObjectFromWindow(window, client, guid(accessible), out)))

/** What lies in an object. Each has to be released, but for those that are parts of the object itself. */
export function partsOf(outer: Handle): Part[] {
  const parts = Buffer.alloc(24 * mostParts) // VARIANT
  const count = attempt(() => answered<number>(out => succeeded(AccessibleChildren(outer, 0, mostParts, parts, out))))
  return Array.from({ length: count ?? 0 }, (_, place) => {
    const value = Number(parts.readBigInt64LE(place * 24 + 8))
    if (parts.readUInt16LE(place * 24) !== object) return { control: outer, part: { ...itself, value } }
    return { control: attempt(() => accessibleFaceOf(value)) ?? 0, part: itself }
  })
}

function* upFrom(first: Handle, part: Variant): Generator<UiaElement> {
  for (let control = first, parent = 0; control; control = parent) {
    try {
      if (control === first && part.value !== 0) yield read(control, part) // it has no object of its own
      yield read(control, itself)
      parent = attempt(() => accessibleFaceOf(answered(out => getParent(control, out)))) ?? 0
    } finally {
      release(control)
    }
  }
}

function accessibleFaceOf(other: Handle): Handle {
  if (!other) return 0
  try {
    return faceOf(other, accessible)
  } finally {
    release(other)
  }
}

function told(get: typeof getRole, { control, part }: Part): number {
  const value = { ...itself }
  attempt(() => get(control, part, value))
  return value.value
}

/** The window that an object stands for, with frame and all; 0 when it is something within one. */
export function windowBehind(part: Part): Handle {
  const role = told(getRole, part)
  return role === aWindow || role === 0 ? answered(out => WindowFromAccessibleObject(part.control, out)) : 0
}

/** Undefined when it isn't to be seen. */
export function readShown(shown: Part): UiaElement | undefined {
  const state = told(getState, shown)
  if (state & states.unseen) return undefined
  const keys = attempt(() => takeString(answered(out => getShortcut(shown.control, shown.part, out)))) ?? ''
  return { ...read(shown.control, shown.part), key: keys.slice(-1), chosen: (state & states.chosen) > 0 }
}

function read(control: Handle, part: Variant): UiaElement {
  const role = told(getRole, { control, part })
  return {
    name: attempt(() => takeString(answered(out => getName(control, part, out)))) ?? '',
    type: types.get(role) ?? 'Custom',
    kind: role ? written((text, size) => GetRoleTextW(role, text, size), 100) : '',
    pw: (told(getState, { control, part }) & states.secret) > 0,
  }
}
