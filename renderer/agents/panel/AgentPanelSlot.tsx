import { memo, useState } from 'react'
import { onFirstUse } from '../../kit/on-first-use'
import { type RendererState, useStore } from '../../state'

const AgentPanel = onFirstUse(() => import('./AgentPanel'), 'AgentPanel')

/** The panel's place in the message box. Its code comes with the first work in the background. */
export const AgentPanelSlot = memo(function AgentPanelSlot() {
  const needed = useStore(hasBackgroundWork)
  const [used, setUsed] = useState(false)
  if (needed && !used) setUsed(true)
  return used && <AgentPanel />
})

function hasBackgroundWork({ currentId: id, agentsLive, teamTasks, crons, workflows }: RendererState): boolean {
  if (id === null) return false
  const own = agentsLive[id]?.length || teamTasks[id]?.length || crons[id]?.loop || crons[id]?.crons.length
  return Boolean(own) || Object.keys(workflows).length > 0
}
