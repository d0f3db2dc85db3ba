import { type ClipboardEvent, type KeyboardEvent, type MouseEvent, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { Collapse } from '../kit/Collapse'
import { classNames } from '../kit/class-names'
import { animateUnlessReduced } from '../kit/motion'
import { useStore, warmLocalModel } from '../state'
import { AttachmentChip } from './AttachmentChip'
import { addFiles, removeAttachment } from './attachments'
import { ComposerBar } from './ComposerBar'
import { ComposerWarning } from './ComposerWarning'
import { changeDraft, draftKeyOf, useDraft } from './drafts'
import { useEmptyEscape } from './empty-escape'
import { liftSentText } from './lift-sent-text'
import { MessageField } from './MessageField'
import { useOutsideInput } from './outside-input'
import { placeholderFor } from './placeholder'
import { SendButton } from './SendButton'
import { SteerQueue } from './SteerQueue'
import { isRunning, sendActionOf, sendFromComposer } from './send'
import { useUltracode } from './ultracode'
import { useModelChoice } from './use-model-choice'
import './Composer.css'

/** The message box. While an answer is written, what is sent goes into the running turn. */
export function Composer({ empty }: { empty: boolean }) {
  const field = useRef<HTMLTextAreaElement>(null)
  const arrow = useRef<SVGSVGElement>(null)
  const key = useStore(draftKeyOf)
  const draft = useDraft(key)
  const running = useStore(isRunning)
  const sendKey = useStore(({ settings }) => settings?.sendKey)
  const project = useStore(({ settings, draftProject }) => settings?.projects.find(({ id }) => id === draftProject))
  const choice = useModelChoice()
  const [focused, setFocused] = useState(false)
  const ultracode = useUltracode(draft.text, choice)
  const emptyEscape = useEmptyEscape(draft)
  useOutsideInput(field)

  const send = () => {
    const onLeave = () => {
      launchArrow(arrow.current)
      liftSentText(field.current)
    }
    void sendFromComposer({ ultracode: ultracode.on, onLeave })
  }
  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.nativeEvent.isComposing || event.keyCode === 229) return // the key belongs to the input method
    if (emptyEscape(event) || ultracode.onKeyDown(event)) return
    if (event.key !== 'Enter' || !sends(event, sendKey === 'ctrlEnter')) return
    event.preventDefault()
    send()
  }
  const live = draft.chips.some(chip => !chip.leaving)
  return (
    <div
      className={classNames('composer', focused && 'focused')}
      onMouseDown={event => keepWriting(event, field.current)}
    >
      <SteerQueue />
      <Collapse open={live}>
        <div className="composer-chips">
          {draft.chips.map(chip => (
            <AttachmentChip key={chip.id} chip={chip} onRemove={() => removeAttachment(chip.id)} onRefer={() => {}} />
          ))}
        </div>
      </Collapse>
      {choice && <ComposerWarning chips={draft.chips} model={choice.model} />}
      <Collapse open={ultracode.on}>
        <p className="ultracode-hint">
          <b>ultracode</b>
          {translate('这个任务交给工作流：派出许多子智能体一起做')}
          <kbd>{translate('Alt+W 取消')}</kbd>
        </p>
      </Collapse>
      <MessageField
        key={key}
        field={field}
        text={draft.text}
        placeholder={placeholderFor({ running, empty, project: project?.name, choice, chips: draft.chips })}
        onInput={({ currentTarget: { value } }) => {
          changeDraft(key, () => ({ text: value }))
          if (choice && value.trim()) void warmLocalModel(choice, 4000)
        }}
        onKeyDown={onKeyDown}
        onPaste={pasteFiles}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
      />
      <ComposerBar>
        <SendButton action={sendActionOf(draft, running)} arrow={arrow} onSend={send} />
      </ComposerBar>
    </div>
  )
}

function sends({ shiftKey, ctrlKey, metaKey }: KeyboardEvent, withModifier: boolean): boolean {
  return withModifier ? ctrlKey || metaKey : !shiftKey && !ctrlKey && !metaKey
}

/** A press beside the text means the text. */
function keepWriting(event: MouseEvent, field: HTMLTextAreaElement | null): void {
  if (event.target !== event.currentTarget) return
  event.preventDefault()
  field?.focus()
}

/** A picture copied from a web page comes with text, which is pasted as well. */
function pasteFiles(event: ClipboardEvent): void {
  const files = [...event.clipboardData.files]
  if (files.length === 0) return
  if (!event.clipboardData.getData('text/plain')) event.preventDefault()
  addFiles(files)
}

function launchArrow(arrow: SVGSVGElement | null): void {
  const at = (offset: number, y: number, opacity: number) => ({ offset, transform: `translateY(${y}px)`, opacity })
  animateUnlessReduced(arrow, [at(0, 0, 1), at(0.4, -20, 0), at(0.41, 14, 0), at(1, 0, 1)], {
    duration: 620,
    easing: 'cubic-bezier(0.3, 0.7, 0.2, 1)',
  })
}
