import type { Point } from '../../api'
import type { UiaElement } from '../../hands/protocol'
import { answered, create, method, release, takeString } from './com'
import { type Handle, type Out, packed } from './library'

/** UI Automation: what the controls inside windows are, as their programs tell. */

const kind = 'ff48dba4-60ef-4201-aa87-54103eef594e'
const face = '30cbe57d-d9d0-452a-ab13-7ac5ac4825ee'
const elementFromPoint = method<[point: bigint, element: Out<Handle>]>(7, 'int64 point, _Out_ intptr *element')
const getFocusedElement = method<[element: Out<Handle>]>(8, '_Out_ intptr *element')
const getControlWalker = method<[walker: Out<Handle>]>(14, '_Out_ intptr *walker')
const getParentElement = method<[element: Handle, parent: Out<Handle>]>(3, 'intptr element, _Out_ intptr *parent')
const getType = method<[type: Out<number>]>(21, '_Out_ int32 *type')
const getLocalizedType = method<[text: Out<Handle>]>(22, '_Out_ intptr *text')
const getName = method<[text: Out<Handle>]>(23, '_Out_ intptr *text')
const getIsPassword = method<[password: Out<number>]>(35, '_Out_ int32 *password')

const firstType = 50_000
const types =
  'Button Calendar CheckBox ComboBox Edit Hyperlink Image ListItem List Menu MenuBar MenuItem ProgressBar RadioButton ScrollBar Slider Spinner StatusBar Tab TabItem Text ToolBar ToolTip Tree TreeItem Custom Group Thumb DataGrid DataItem Document SplitButton Window Pane Header HeaderItem Table TitleBar Separator'.split(
    ' ',
  )

/** Throws where Windows lacks it. */
export function openAutomation() {
  const automation = create(kind, face)
  const walker = answered(out => getControlWalker(automation, out))

  /** An element, then what it lies in. */
  function* upFrom(first: Handle): Generator<UiaElement> {
    for (let element = first, parent = 0; element; element = parent) {
      try {
        yield read(element)
        parent = answered(out => getParentElement(walker, element, out))
      } finally {
        release(element)
      }
    }
  }
  return {
    at: (point: Point) => upFrom(answered(out => elementFromPoint(automation, packed(point), out))),
    focused: () => upFrom(answered(out => getFocusedElement(automation, out))),
  }
}

const read = (element: Handle): UiaElement => ({
  name: takeString(answered(out => getName(element, out))),
  type: types[answered<number>(out => getType(element, out)) - firstType] ?? 'Custom',
  kind: takeString(answered(out => getLocalizedType(element, out))),
  pw: answered<number>(out => getIsPassword(element, out)) !== 0,
})
