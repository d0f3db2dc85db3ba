import { useEffect, useRef, useState } from 'react'
import type { RewindEntry, RewindPlanItem } from '../../shared/workspace'
import { cleanIpcError, ipcClient } from '../state'

/** What a rewind would do to the user's files, or why nobody can say. */
export type RewindPlan = { files: RewindPlanItem[] } | { error: string }

/** Asked anew for every list of changes. Undefined while it is on its way; `arrived` waits for it. */
export function useRewindPlan(changes: RewindEntry[] | undefined) {
  const [plan, setPlan] = useState<{ of: RewindEntry[]; plan: RewindPlan }>()
  const asked = useRef<Promise<RewindPlan>>(undefined)
  useEffect(() => {
    if (!changes?.length) return
    const answer = ipcClient.rewindPlan(changes).then(
      ({ files }) => ({ files }),
      error => ({ error: cleanIpcError(error) }),
    )
    asked.current = answer
    void answer.then(result => asked.current === answer && setPlan({ of: changes, plan: result }))
  }, [changes])
  return { plan: plan && plan.of === changes ? plan.plan : undefined, arrived: () => asked.current }
}
