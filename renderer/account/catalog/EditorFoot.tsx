import { translate } from '../../../shared/texts/translate'
import { useAction } from '../../content/use-action'
import { Button } from '../../kit/Button'
import { FormButtons } from '../../kit/forms/FormButtons'
import { ErrorLine } from '../parts/Notes'

interface EditorFootProps {
  valid: boolean
  saveText?: string
  onSave(): Promise<void>
  /** Absent: there is nothing to delete yet. */
  onDelete?(): Promise<void>
  onClose(): void
}

/** The buttons of an editor, under the line that says why the service refused. It stays in view while the form scrolls. */
export function EditorFoot({ valid, saveText, onSave, onDelete, onClose }: EditorFootProps) {
  const saving = useAction()
  const deleting = useAction(saving.setError)
  return (
    <div className="catalog-foot">
      <ErrorLine error={saving.error} />
      <div className="modal-foot">
        {onDelete && (
          <Button
            variant="ghost"
            className="modal-delete"
            disabled={saving.busy}
            onClick={() => deleting.run(onDelete)}
          >
            {translate('删除')}
          </Button>
        )}
        <FormButtons
          saveText={saveText}
          valid={valid && !deleting.busy}
          saving={saving.busy}
          onSave={() => saving.run(onSave)}
          onCancel={onClose}
        />
      </div>
    </div>
  )
}
