import { type ComponentProps, useState } from 'react'
import { Button } from '../../../kit/Button'
import { askConfirm, type ConfirmQuestion } from '../../../state'
import { tellFailure } from './actions'

interface ActionButtonProps extends Omit<ComponentProps<typeof Button>, 'onClick'> {
  /** Asked first. */
  question?: ConfirmQuestion
  /** The button spins until it is done. */
  action(): Promise<unknown>
}

/** Asks the engine for something that takes a while. */
export function ActionButton({ question, action, loading, ...button }: ActionButtonProps) {
  const [running, setRunning] = useState(false)
  const run = async () => {
    if (question && !(await askConfirm(question))) return
    setRunning(true)
    await action().catch(tellFailure)
    setRunning(false)
  }
  return <Button size="sm" {...button} loading={loading || running} onClick={run} />
}
