import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { ErrorLine } from '../parts/Notes'
import { useAction } from '../parts/use-action'

interface EditorFootProps {
  valid: boolean
  saveText?: string
  onSave(): Promise<void>
  /** Absent: there is nothing to delete yet. */
  onDelete?(): Promise<void>
  onClose(): void
}

/** The buttons of an editor, under the line that says why the service refused. It stays in view while the form scrolls. */
export function EditorFoot({ valid, saveText = translate('保存'), onSave, onDelete, onClose }: EditorFootProps) {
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
        <Button variant="ghost" onClick={onClose}>
          {translate('取消')}
        </Button>
        <Button
          variant="primary"
          disabled={!valid || deleting.busy}
          loading={saving.busy}
          onClick={() => saving.run(onSave)}
        >
          {saveText}
        </Button>
      </div>
    </div>
  )
}
