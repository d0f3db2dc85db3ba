/*
 * Turns key presses in the window into calls of the editor's controls: letters choose a tool,
 * brackets change the brush, and Ctrl or Cmd with Z or Y undoes and redoes. Sliders don't count as
 * writing, so the letters work while one has the focus.
 */
import { letterOf } from '../kit/letter-of'
import { useWindowKeys } from '../kit/use-window-keys'
import { isMac } from '../state'
import type { MarkTool } from './mark-layer'

export interface EditorControls {
  tool: MarkTool
  setTool(tool: MarkTool): void
  brush: number
  setBrush(size: number): void
  change(action: 'undo' | 'redo' | 'clear'): void
}

export const brushSizes = { min: 8, max: 160, step: 2 }
const keyStep = 8

const tools: Record<string, MarkTool> = { b: 'brush', r: 'box', e: 'eraser' }

/** Every tool has its key, except while the user writes. */
export function useEditorKeys({ setTool, brush, setBrush, change }: EditorControls): void {
  useWindowKeys(event => {
    if (event.target instanceof Element && event.target.matches('textarea, input:not([type="range"])')) return
    const key = letterOf(event)
    const tool = tools[key]
    // This comes before the tools so that Ctrl+B or Ctrl+R doesn't choose one; shortcuts other
    // than Z and Y are left to the browser.
    if (isMac() ? event.metaKey : event.ctrlKey) {
      if (key !== 'z' && key !== 'y') return
      event.preventDefault()
      // Y redoes, and so does Z with Shift.
      change(key === 'y' || event.shiftKey ? 'redo' : 'undo')
    } else if (tool) setTool(tool)
    else if (key === '[') setBrush(Math.max(brushSizes.min, brush - keyStep))
    else if (key === ']') setBrush(Math.min(brushSizes.max, brush + keyStep))
  })
}
