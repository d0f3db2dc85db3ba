import koffi from 'koffi'
import type { Point } from '../../api'
import type { UiaElement } from '../../hands/protocol'
import { answered, attempt, faceOf, guid, method, release, takeString } from './com'
import { type Handle, library, type Out, packed, succeeded, user, written } from './library'
import { frontWindow, threadOf } from './windows'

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
const GetGUIThreadInfo = user<(thread: number, info: Buffer) => boolean>(
  'bool GetGUIThreadInfo(uint32 thread, _Inout_ uint8 *info)',
)
const accessible = '618736e0-3c3d-11cf-810c-00aa00389b71'
const getParent = method<[parent: Out<Handle>]>(7, '_Out_ intptr *parent')
const getName = method<[part: Variant, name: Out<Handle>]>(10, 'VARIANT part, _Out_ intptr *name')
const getRole = method<[part: Variant, role: Variant]>(13, 'VARIANT part, _Out_ VARIANT *role')
const getState = method<[part: Variant, state: Variant]>(14, 'VARIANT part, _Out_ VARIANT *state')
const getFocus = method<[focus: Variant]>(18, '_Out_ VARIANT *focus')

const [number, object] = [3, 9]
const itself: Variant = { type: number, a: 0, b: 0, c: 0, value: 0, d: 0 }
const client = -4
const secret = 0x20000000
/** As UI Automation calls those that can be clicked, and their texts. */
const types = new Map([
  [12, 'MenuItem'],
  [29, 'DataItem'],
  [30, 'Hyperlink'],
  [34, 'ListItem'],
  [36, 'TreeItem'],
  [37, 'TabItem'],
  [41, 'Text'],
  [42, 'Edit'],
  [43, 'Button'],
  [44, 'CheckBox'],
  [45, 'RadioButton'],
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
  const info = Buffer.alloc(72) // GUITHREADINFO
  info.writeUInt32LE(info.length)
  GetGUIThreadInfo(threadOf(frontWindow()), info)
  const window = Number(info.readBigUInt64LE(16))
  const found = answered(out => succeeded(AccessibleObjectFromWindow(window, client, guid(accessible), out)))
  const focus = { ...itself }
  attempt(() => getFocus(found, focus))
  if (focus.type !== object) return upFrom(found, focus.type === number ? focus : itself)
  release(found)
  return upFrom(accessibleFaceOf(focus.value), itself)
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

function read(control: Handle, part: Variant): UiaElement {
  const told = (get: typeof getRole) => {
    const value = { ...itself }
    attempt(() => get(control, part, value))
    return value.value
  }
  const role = told(getRole)
  return {
    name: attempt(() => takeString(answered(out => getName(control, part, out)))) ?? '',
    type: types.get(role) ?? 'Custom',
    kind: role ? written((text, size) => GetRoleTextW(role, text, size), 100) : '',
    pw: (told(getState) & secret) > 0,
  }
}
