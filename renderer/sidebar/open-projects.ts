import { useEffect, useState } from 'react'
import { jsonIn, listOf } from '../../shared/values'
import { currentConversation, useStore } from '../state'

const storageKey = 'zivel.projects.open'

/** Ids of the projects whose conversations are shown. Remembered; the project of the open conversation joins them. */
export function useOpenProjects() {
  const [open, setOpen] = useState(readOpenProjects)
  const current = useStore(state => currentConversation(state)?.projectId)

  const toggle = (id: string, shown: boolean) => {
    if (open.includes(id) === shown) return
    const next = shown ? [...open, id] : open.filter(other => other !== id)
    setOpen(next)
    localStorage.setItem(storageKey, JSON.stringify(next))
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only on arrival: the user may close it again
  useEffect(() => {
    if (current) toggle(current, true)
  }, [current])
  return { open, toggle }
}

function readOpenProjects(): string[] {
  return listOf(jsonIn(localStorage.getItem(storageKey) ?? '')).filter(id => typeof id === 'string')
}
