import { useEffect, useRef } from 'react'
import { getStoreState, toggleSidebar, useStore } from '../state'

/** A sidebar that floats over the chat goes away once a chat was chosen in it. */
export function useQuietSidebar(): void {
  const currentId = useStore(state => state.currentId)
  const shownId = useRef(currentId)
  useEffect(() => {
    if (shownId.current === currentId) return
    shownId.current = currentId
    if (getStoreState().narrowPanel) toggleSidebar(false, false)
  }, [currentId])
}
