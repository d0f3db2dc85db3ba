import type { ComponentProps, ReactNode } from 'react'
import { Button } from '../kit/Button'
import { askConfirm, type ConfirmQuestion, showFailure } from '../state'
import { useAction } from './use-action'

interface ActionButtonProps extends Omit<ComponentProps<typeof Button>, 'onClick'> {
  /** The icon gives way to the spinner. */
  icon?: ReactNode
  /** Asked first. */
  question?: ConfirmQuestion
  action(): Promise<unknown>
}

/** A small button for something that takes a while. It spins until that is done; a failure is told in a toast. */
export function ActionButton({ icon, question, action, loading, children, ...button }: ActionButtonProps) {
  const { busy, run } = useAction(showFailure)
  const press = async () => {
    if (!question || (await askConfirm(question))) await run(action)
  }
  const spins = loading || busy
  return (
    <Button size="sm" {...button} loading={spins} onClick={press}>
      {!spins && icon}
      {children}
    </Button>
  )
}
