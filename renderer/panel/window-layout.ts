import { useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import { useJustChanged } from '../kit/motion/use-just-changed'
import { isNarrowWindow, setNarrowPanel, useStore } from '../state'

export const leastPanel = 320
const leastThread = 480
/** So long the columns of the window take to slide into place. */
export const slideMs = 600

/** Whether the sidebar has to float over the chat instead of standing beside it. */
export function isNarrow(windowWidth: number, sidebar: number, panelOpen: boolean): boolean {
  return isNarrowWindow(windowWidth) || (panelOpen && windowWidth - sidebar - leastPanel < leastThread)
}

/** The panel as wide as the user wants it, as long as it and the chat beside it stay usable. */
export function panelWidth(wanted: number, room: number): number {
  return Math.max(leastPanel, Math.min(wanted, room - leastThread))
}

interface WindowLayout {
  /** The width of the panel, or of the last one. */
  width: number
  /** What the panel shares with the chat. */
  room: number
  /** The columns are sliding to new places. */
  sliding: boolean
}

/** Shares out the width of the window between sidebar, chat and panel. `wanted`: the panel's width, by default 46 %. */
export function useWindowLayout(open: boolean, wanted: number | null): WindowLayout {
  const windowWidth = useSyncExternalStore(onResize, () => window.innerWidth)
  const [sidebar] = useState(sidebarWidth)
  const narrow = isNarrow(windowWidth, sidebar, open)
  const docked = useStore(state => state.sidebarOpen) && !narrow ? sidebar : 0
  const room = windowWidth - docked
  const last = useRef(0)
  const width = open ? panelWidth(wanted ?? Math.round(windowWidth * 0.46), room) : last.current
  const thread = open ? room - width : room
  const sliding = useJustChanged(`${open} ${docked}`, slideMs)

  useLayoutEffect(() => {
    last.current = width
    setNarrowPanel(narrow)
  }, [width, narrow])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a width that the user drags is followed at once
  useEffect(() => {
    if (sliding) freezeThreadColumn(thread)
  }, [sliding, open, docked])
  return { width, room, sliding }
}

function onResize(listener: () => void): () => void {
  window.addEventListener('resize', listener)
  return () => window.removeEventListener('resize', listener)
}

function sidebarWidth(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--sidebar-w')) || 268
}

let freezeTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Gives the thread's column its coming width while the layout around it moves, so that its text does not wrap anew on
 * every frame. `width`: what the thread will have afterwards.
 */
function freezeThreadColumn(width: number): void {
  const app = document.querySelector<HTMLElement>('.app')
  const column = document.querySelector('.thread-inner')
  if (!app || !column) return
  const widest = Number.parseFloat(getComputedStyle(column).maxWidth) || 808
  const frozen = Math.max(300, Math.min(widest, width))
  app.style.setProperty('--freeze-col', `${Math.round(frozen)}px`)
  clearTimeout(freezeTimer)
  freezeTimer = setTimeout(() => app.style.removeProperty('--freeze-col'), 640)
}
