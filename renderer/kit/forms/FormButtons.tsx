import { translate } from '../../../shared/texts/translate'
import { Button } from '../Button'

interface FormButtonsProps {
  size?: 'md' | 'sm'
  saveText?: string
  /** All that saving takes has been filled in. */
  valid?: boolean
  saving?: boolean
  /** Absent: the form is only there to be read. */
  onSave?(): void
  onCancel(): void
}

/** The two ways out of a form, in a dialog or in a list. */
export function FormButtons({
  size,
  saveText = translate('保存'),
  valid = true,
  saving,
  onSave,
  onCancel,
}: FormButtonsProps) {
  return (
    <>
      <Button size={size} variant="ghost" onClick={() => onCancel()}>
        {translate(onSave ? '取消' : '收起')}
      </Button>
      {onSave && (
        <Button size={size} variant="primary" disabled={!valid} loading={saving} onClick={() => onSave()}>
          {saveText}
        </Button>
      )}
    </>
  )
}
