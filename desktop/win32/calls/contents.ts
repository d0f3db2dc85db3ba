import type { UiaElement, UiaShown } from '../../hands/protocol'
import { insideOf, partsOf, readShown, windowBehind } from './accessibility'
import { attempt, release } from './com'
import type { Handle } from './library'
import { enteredIn, isVisible, keyboardOf, partOf, realClassOf, styleOf, threadOf, titleOf } from './windows'

/** A dialog has less, and a window to work in takes long to read. */
const most = 150
const patienceMs = 900

/** All that a window shows, outer things first. */
export function shownIn(window: Handle): UiaShown {
  const controls: UiaElement[] = [{ name: titleOf(window), type: 'Window' }]
  const end = Date.now() + patienceMs
  const held = [insideOf(window)]
  const outer = [...held]
  try {
    for (const around of outer) {
      const parts = partsOf(around)
      held.push(...parts.flatMap(({ control }) => (control === around ? [] : control)))
      for (const found of parts) {
        if (controls.length >= most || Date.now() > end) return { controls, more: true }
        const own = windowBehind(found)
        if (own && !isVisible(own)) continue
        const shown = own ? readNative(own) : readShown(found)
        if (shown) controls.push(shown)
        if (own && !shown) {
          const inside = attempt(() => insideOf(own)) ?? 0
          held.push(inside)
          outer.push(inside)
        } else if (!own && shown && found.control !== around) outer.push(found.control)
      }
    }
    return { controls }
  } finally {
    for (const control of held) release(control)
  }
}

/** Windows' own controls, as UI Automation calls them. */
const types: Record<string, string> = {
  ComboBox: 'ComboBox',
  Edit: 'Edit',
  ListBox: 'List',
  Static: 'Text',
  SysListView32: 'List',
  SysTreeView32: 'Tree',
  msctls_progress32: 'ProgressBar',
  msctls_trackbar32: 'Slider',
  msctls_updown32: 'Spinner',
}
/** What a "Button" is by its style, and whether Enter presses it. */
const buttons = ['Button', 'Button', 'CheckBox', 'CheckBox', 'RadioButton', 'CheckBox', 'CheckBox', 'Group']
const chosen = [1, 13, 15]
const keepsEnter = 0x1000

/** Their windows tell all there is to know, even while their program is busy. Undefined for those of others. */
function readNative(window: Handle): UiaElement | undefined {
  const kind = realClassOf(window)
  const style = styleOf(window)
  const look = style & 0xf
  const type = kind === 'Button' ? (buttons[look] ?? (look === 9 ? 'RadioButton' : 'Button')) : types[kind]
  if (!type) return undefined
  const text = titleOf(window)
  const name = text.replace(/&(.)/g, '$1')
  const value = enteredIn(kind === 'ComboBox' ? partOf(window, 'Edit') : window)
  if (kind !== 'Button') return { name, type, ...(value && { value }) }
  const { focus } = keyboardOf(threadOf(window))
  const isChosen = chosen.includes(look) && !(realClassOf(focus) === 'Edit' && styleOf(focus) & keepsEnter)
  return { name, type, key: /(?<!&)(?:&&)*&([^&])/.exec(text)?.[1] ?? '', chosen: isChosen }
}
