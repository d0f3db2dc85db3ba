import { useState } from 'react'
import { getStoreState, useStore } from '../../state'

/** The chat that a card stands in, whatever the user opens later, and whether it is being answered. */
export function useChat(): { convId: string | null; busy: boolean } {
  const [convId] = useState(() => getStoreState().currentId)
  const busy = useStore(({ streaming }) => convId !== null && convId in streaming)
  return { convId, busy }
}
