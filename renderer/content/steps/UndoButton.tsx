import { translate } from '../../../shared/texts/translate'
import { UndoIcon } from '../../kit/icons'
import { getStoreState } from '../../state'
import { ActionButton } from '../ActionButton'

interface UndoButtonProps {
  /** Answers whether it was taken back. */
  undo(): Promise<boolean>
  /** Marks the call in its conversation. */
  onUndone(convId: string): void
}

/** Takes back what a call did. */
export function UndoButton({ undo, onUndone }: UndoButtonProps) {
  const action = async () => {
    const { currentId } = getStoreState() // the user may open another chat meanwhile
    if ((await undo()) && currentId !== null) onUndone(currentId)
  }
  return (
    <ActionButton variant="ghost" className="step-undo" icon={<UndoIcon />} action={action}>
      {translate('撤销')}
    </ActionButton>
  )
}
