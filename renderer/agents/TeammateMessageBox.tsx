import type { KeyboardEvent, Ref, SyntheticEvent } from 'react'
import { translate } from '../../shared/texts/translate'
import { useAction } from '../content/use-action'
import { TextInput } from '../kit/forms/TextInput'
import { useKeptForm } from '../kit/forms/use-kept-form'
import { IconButton } from '../kit/IconButton'
import { SendIcon } from '../kit/icons'
import { messageAgent, showFailure } from '../state'
import './TeammateMessageBox.css'

interface TeammateMessageBoxProps {
  convId: string
  id: string
  name: string
  field?: Ref<HTMLInputElement>
  /** Where the box can go away: after a message was taken, and on Escape. */
  onClose?(): void
}

const nothing = { typed: '' }

/** Lets the user write to a teammate. What is not sent, or could not be delivered, is there again when it opens next. */
export function TeammateMessageBox({ convId, id, name, field, onClose }: TeammateMessageBoxProps) {
  const place = onClose ? 'panel' : 'card' // both may be open, and each keeps its own words
  const { form, change, fill, drop } = useKeptForm(`message ${id} ${place}`, () => nothing)
  const { typed } = form
  const sending = useAction(showFailure)
  const ready = typed.trim() !== '' && !sending.busy
  const hint = translate('给 {0} 发消息，它会接着做…', name)

  const send = (event: SyntheticEvent) => {
    event.preventDefault()
    if (!ready) return
    void sending.run(async () => {
      if (!(await messageAgent(convId, id, typed.trim()))) return
      drop()
      fill(nothing)
      onClose?.()
    })
  }
  const closeOnEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing || !onClose) return
    event.stopPropagation()
    onClose()
  }
  return (
    <form className="teammate-box" onSubmit={send} onKeyDown={closeOnEscape}>
      <TextInput ref={field} value={typed} placeholder={hint} aria-label={hint} onChange={typed => change({ typed })} />
      <IconButton type="submit" size="sm" tip={translate('发送')} active={ready} disabled={!ready}>
        <SendIcon weight="bold" />
      </IconButton>
    </form>
  )
}
