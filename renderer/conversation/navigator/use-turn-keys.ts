import { useRef } from 'react'
import { clamp } from '../../../shared/basics/values'
import { useWindowKeys } from '../../kit/use-window-keys'
import { getStoreState, isMac } from '../../state'

/** Presses that follow each other this fast go on from where the last one led, not from what is on the screen. */
const seriesMs = 900

interface TurnKeysOptions {
  count: number
  current: number
  /** How far the beginning of a turn lies above the visible part. */
  scrolledPast(index: number): number
  onJump(index: number): void
}

/** Alt with an arrow steps through the questions, wherever the focus is. */
export function useTurnKeys({ count, current, scrolledPast, onJump }: TurnKeysOptions): void {
  const last = useRef({ index: 0, at: 0 })
  useWindowKeys(event => {
    const { key, altKey, ctrlKey, metaKey, shiftKey } = event
    if (!altKey || ctrlKey || metaKey || shiftKey || (key !== 'ArrowUp' && key !== 'ArrowDown')) return
    const { settingsTab, paletteOpen, confirm } = getStoreState()
    if (settingsTab !== null || paletteOpen || confirm || movesCaret()) return
    event.preventDefault()
    const inSeries = Date.now() - last.current.at < seriesMs
    const from = inSeries ? last.current.index : current
    const back = inSeries || scrolledPast(from) <= 24 ? from - 1 : from // first back to the start of what is read
    const index = clamp(key === 'ArrowUp' ? back : from + 1, 0, count - 1)
    last.current = { index, at: Date.now() }
    onJump(index)
  })
}

/** On a Mac these keys move through the text of a field. */
function movesCaret(): boolean {
  const field = document.activeElement
  return isMac() && (field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement) && field.value !== ''
}
