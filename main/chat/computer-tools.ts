/** Actions of the computer tools that some services bring themselves. They are called by their own names. */
const nativeActions = new Set([
  'screenshot',
  'zoom',
  'left_click',
  'right_click',
  'middle_click',
  'double_click',
  'triple_click',
  'left_click_drag',
  'mouse_move',
  'left_mouse_down',
  'left_mouse_up',
  'cursor_position',
  'scroll',
  'type',
  'key',
  'hold_key',
  'wait',
])

export function isComputerTool(name: string): boolean {
  return name === 'computer' || name === 'computer_apps' || nativeActions.has(name)
}
