/*
 * Draws the ways to rewind as numbered buttons and, under the one that waits for it, a field for a
 * note. It keeps no state of its own: the dialog passes in what is running and what is asked, and
 * gets presses, typed text and pointer moves back through callbacks. The button and the note field
 * both call onRun with the same action, and the dialog decides whether that asks for a note or
 * starts the work.
 */
import { useEffect, useRef } from 'react'
import { translate } from '../../shared/texts/translate'
import { Button } from '../kit/Button'
import { classNames } from '../kit/class-names'
import { TextInput } from '../kit/forms/TextInput'
import { byOnePress } from '../kit/one-press'
import type { RewindAction, RewindActionId } from './rewind-actions'

interface RewindActionListProps {
  actions: RewindAction[]
  disabled: boolean
  working: RewindActionId | undefined
  /** The action that waits for its note. */
  asking: RewindActionId | undefined
  note: string
  onNote(note: string): void
  onRun(action: RewindAction): void
  /** The note isn't wanted any more. */
  onAsked(): void
  /**
   * Gets undefined when the pointer leaves, so the dialog knows that no action is pointed at.
   */
  onPoint(action: RewindAction | undefined): void
}

/** What can be done, each with its key. */
export function RewindActionList({
  actions,
  disabled,
  working,
  asking,
  onRun,
  onPoint,
  ...note
}: RewindActionListProps) {
  // The order matters beyond the looks: the number shown is the index plus one, and the dialog
  // turns a digit key back into the same index.
  return actions.map((action, i) => {
    // When set, off is the reason why the action can't be used. It replaces the description, and
    // the button is marked with aria-disabled rather than disabled, so the refusal itself is left
    // to the dialog's run.
    const { id, title, desc, off, files } = action
    const busy = working === id
    return (
      <div key={id} onPointerEnter={() => onPoint(action)} onPointerLeave={() => onPoint(undefined)}>
        <button
          type="button"
          className={classNames('rewind-act', off && 'off', busy && 'working', files && 'files')}
          data-act={id}
          data-tip={off}
          disabled={disabled}
          aria-disabled={off !== undefined}
          onClick={byOnePress(() => onRun(action))} // a second press no longer waits for the note
        >
          {busy ? <span className="spin" /> : <kbd>{i + 1}</kbd>}
          <span>
            <b>{busy && action.note ? translate('正在总结…') : title}</b>
            <small>{off ?? desc}</small>
          </span>
        </button>
        {asking === id && <NoteField {...note} disabled={disabled} busy={busy} onRun={() => onRun(action)} />}
      </div>
    )
  })
}

interface NoteFieldProps extends Pick<RewindActionListProps, 'note' | 'onNote' | 'onAsked' | 'disabled'> {
  busy: boolean
  onRun(): void
}

function NoteField({ note, onNote, onAsked, disabled, busy, onRun }: NoteFieldProps) {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    // Waits one frame before taking the focus, and the cleanup cancels that if the field is gone
    // by then.
    const frame = requestAnimationFrame(() => field.current?.focus())
    return () => cancelAnimationFrame(frame)
  }, [])
  return (
    <div className="rewind-note">
      <TextInput
        ref={field}
        value={note}
        readOnly={disabled} // disabled, it would lose the focus, and digits typed into it would be taken for actions
        aria-label={translate('想让摘要特别留下什么（可以不填）')}
        placeholder={translate('想让摘要特别留下什么（可以不填）')}
        onChange={onNote}
        onKeyDown={event => {
          // While an input method is composing, Enter and Escape belong to it and must not start
          // or close anything.
          if (event.nativeEvent.isComposing || disabled) return
          if (event.key === 'Enter') onRun()
          if (event.key !== 'Escape') return
          event.preventDefault() // only the field closes
          onAsked()
        }}
      />
      <Button variant="primary" loading={busy} onClick={onRun}>
        {translate('开始总结')}
      </Button>
    </div>
  )
}
