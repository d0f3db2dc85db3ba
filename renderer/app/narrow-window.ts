import { useEffect, useState } from 'react'
import { getStoreState, setNarrowPanel, toggleSidebar, useStore } from '../state'

/** Up to this width the sidebar would leave too little room for the text. */
const narrowQuery = '(width <= 820px)'

/** In a narrow window the sidebar floats over the chat. It hides by itself, and is back when there is room again. */
export function useNarrowWindow(): void {
  useEffect(() => {
    const query = matchMedia(narrowQuery)
    let hidden = false
    const adapt = () => {
      const { sidebarOpen } = getStoreState()
      setNarrowPanel(query.matches)
      if (query.matches && sidebarOpen) toggleSidebar(false, false)
      if (!query.matches && hidden) toggleSidebar(true, false)
      hidden = query.matches && (sidebarOpen || hidden)
    }
    adapt()
    query.addEventListener('change', adapt)
    return () => query.removeEventListener('change', adapt)
  }, [])
}

/** A floating sidebar goes away once a chat was chosen in it. */
export function useQuietSidebar(): void {
  const currentId = useStore(state => state.currentId)
  const [shownId, setShownId] = useState(currentId)
  const covers = useStore(({ narrowPanel, sidebarOpen }) => narrowPanel && sidebarOpen)
  useEffect(() => {
    if (shownId === currentId) return
    setShownId(currentId)
    if (covers) toggleSidebar(false, false)
  }, [currentId, shownId, covers])
}
