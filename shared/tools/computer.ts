/** What the model can do with screen, mouse and keyboard. A service's own computer tools are called by these names. */
export const nativeComputerActions = [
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
] as const

/** Whether a call by this name is for the service's own computer tools. */
export function isNativeComputerAction(name: string): boolean {
  return nativeComputerActions.some(action => action === name)
}

/** What the check on the settings page has found. One that failed keeps what it had found until then. */
export interface ComputerCheckResult {
  ok: boolean
  dpi?: number
  /** We run with an administrator's rights. */
  admin?: boolean
  /** How many are on the screen. */
  windows?: number
  /** Names of the running apps. */
  apps?: string[]
  /** The one under the pointer. */
  control?: { name: string; kind: string }
  /** Windows only: controls can be told by their names. */
  uia?: boolean
  /** A data URL of what the model would see, made smaller. */
  shot?: string
  /** The size in which the model would get it. */
  size?: { width: number; height: number }
  /** Names of the apps that are painted over. */
  hidden?: string[]
  error?: string
}

export type OverlayPhase = 'acting' | 'paused' | 'asking' | 'stopped' | 'hidden'

/** What the user is shown while the model has the computer. */
export interface OverlayState {
  phase: OverlayPhase
  /** What the model is doing. */
  text: string
  labels: Record<'stop' | 'resume' | 'esc' | 'paused' | 'asking' | 'stopped' | 'brand', string>
  /** The id of the user's accent colour. */
  accent: string
  dark: boolean
  lang: string
  reducedMotion: boolean
}
