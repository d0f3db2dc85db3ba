import { useEffect, useRef, useState } from 'react'
import type { PutBackResult } from '../../shared/workspace'
import { cleanIpcError, type FileJournal, ipcClient } from '../state'

/** What a rewind would do to the user's files, or why nobody can say. */
export type RewindPlan = Pick<PutBackResult, 'changedSince' | 'skipped'> | { error: string }

/** Asked anew when there are other changes. Undefined while it is on its way; `arrived` waits for it. */
export function useRewindPlan(journal: FileJournal) {
  const { changes } = journal
  const keys = journal.keys.map(({ key }) => key).join()
  const [plan, setPlan] = useState<{ of: string; plan: RewindPlan }>()
  const asked = useRef<Promise<RewindPlan>>(undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a list of the same changes says the same
  useEffect(() => {
    if (changes.length === 0) return
    const answer: Promise<RewindPlan> = ipcClient
      .putBack(changes, { look: true })
      .catch(error => ({ error: cleanIpcError(error) }))
    asked.current = answer
    void answer.then(result => asked.current === answer && setPlan({ of: keys, plan: result }))
  }, [keys])
  return { plan: plan?.of === keys ? plan.plan : undefined, arrived: () => asked.current }
}
