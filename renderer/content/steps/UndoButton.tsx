import { translate } from '../../../shared/texts/translate'
import { UndoIcon } from '../../kit/icons'
import { getStoreState } from '../../state'
import { ActionButton } from '../ActionButton'

/**
 * Takes back what a call did. `undo` also marks the call, in the conversation that it gets: the user may open another one
 * meanwhile.
 */
export function UndoButton({ undo }: { undo(convId: string): Promise<void> }) {
  const action = async () => {
    const { currentId } = getStoreState()
    if (currentId !== null) await undo(currentId)
  }
  return (
    <ActionButton variant="ghost" className="step-undo" icon={<UndoIcon />} action={action}>
      {translate('撤销')}
    </ActionButton>
  )
}
