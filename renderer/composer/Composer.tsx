/*
 * Joins the draft, the text field, its menus, dictation and the send button into one message box.
 * The draft in the store is the source of the text: typing and large pastes change it, and the
 * field shows what comes back. The caret is kept here as state because the slash and mention menus
 * depend on it. Key presses pass through those helpers first, and only what none of them takes can
 * send.
 */
import {
  type ClipboardEvent,
  type FormEvent,
  type KeyboardEvent,
  type MouseEvent,
  useMemo,
  useRef,
  useState,
} from 'react'
import { isVideoModelEntry } from '../../shared/models/model-kinds'
import { AgentPanelSlot } from '../agents'
import { FoldedStart, mostInField } from '../content/texts/FoldedStart'
import { endPastedTable, endsInTable } from '../content/texts/pasted-table'
import { useModelChoice } from '../content/use-model-choice'
import { classNames } from '../kit/class-names'
import { PetStage } from '../pet'
import { useStore, warmLocalModel } from '../state'
import { AttachmentRow } from './attachments/AttachmentRow'
import { addFiles } from './attachments/attachments'
import { useOutsideInput } from './attachments/outside-input'
import { ComposerBar } from './ComposerBar'
import { ComposerWarning } from './ComposerWarning'
import { changeDraft, draftKeyOf, useDraft } from './drafts'
import { useEmptyEscape } from './field/empty-escape'
import { longText, MessageField } from './field/MessageField'
import { placeholderFor } from './field/placeholder'
import { isAllSelected, useTypedText } from './field/typed-text'
import { GoneModelHint } from './models/GoneModelHint'
import { RewoundHint } from './RewoundHint'
import { SendButton } from './SendButton'
import { SteerQueue } from './SteerQueue'
import { isRunning, sendActionOf, sendFromComposer } from './send'
import { MarkedText } from './typed/MarkedText'
import { useMentionMenu } from './typed/mention-menu'
import { numberedMedia } from './typed/mentions'
import { useSlashMenu } from './typed/slash-menu'
import { useUltracode } from './ultracode'
import { useDictation } from './voice/dictation'
import { MicButton } from './voice/MicButton'
import { VoiceStrip } from './voice/VoiceStrip'
import { WorkflowHint } from './WorkflowHint'
import './Composer.css'

/** The message box. While an answer is written, what is sent goes into the running turn. */
export function Composer({ empty }: { empty: boolean }) {
  const field = useRef<HTMLTextAreaElement>(null)
  const key = useStore(draftKeyOf)
  const draft = useDraft(key)
  const { text, chips } = draft
  const running = useStore(isRunning)
  const project = useStore(({ settings, draftProject }) => settings?.projects.find(({ id }) => id === draftProject))
  // Until the settings are there this is false, so plain Enter sends.
  const withModifier = useStore(({ settings }) => settings?.sendKey === 'ctrlEnter')
  // The pet shows unless it is switched off: a missing setting counts as on.
  const withPet = useStore(({ settings }) => settings?.pet !== false)
  const choice = useModelChoice()
  const [focused, setFocused] = useState(false)
  const [caret, setCaret] = useState<number | null>(null)
  // Without focus there is no caret for the menus, though the last one is remembered.
  const typedAt = focused ? caret : null
  const makesVideos = choice !== undefined && isVideoModelEntry(choice.model)
  // Null, unlike an empty list, says that this model can't refer to media at all; it also
  // withholds the caret from the mention menu below.
  const media = useMemo(() => (makesVideos ? numberedMedia(chips) : null), [makesVideos, chips])

  const mentions = useMentionMenu({ field, text, caret: media && typedAt, items: media ?? [] })
  const slash = useSlashMenu({ field, text, caret: typedAt })
  const ultracode = useUltracode(text, choice)
  const emptyEscape = useEmptyEscape(draft)
  const voice = useDictation(field)
  const dictating = voice.state !== 'idle' && voice.isHere
  useOutsideInput(field)

  const send = () => field.current && sendFromComposer(field.current, ultracode.on)
  const takeTyped = useTypedText(field, key)
  const onInput = (event: FormEvent<HTMLTextAreaElement>) => {
    takeTyped(event)
    setCaret(caretOf(event.currentTarget))
    // Starts while the user is still typing, and not for blank text. Nothing waits for it.
    if (choice && event.currentTarget.value.trim()) void warmLocalModel(choice, 4000)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.nativeEvent.isComposing || event.keyCode === 229) return // the key belongs to the input method
    // The order matters: the first that returns true ends the search, so a key taken by a menu
    // neither reaches the later ones nor sends.
    const takers = [emptyEscape, ultracode.onKeyDown, slash.onKeyDown, mentions.onKeyDown]
    if (takers.some(takes => takes(event)) || !isSendKey(event, withModifier)) return
    // Stands before the check for repeats, so that a held Enter doesn't fill the field with line
    // breaks either.
    event.preventDefault()
    if (!event.repeat) void send() // else the key is still held from an answer to something else
  }
  // Attachments on their way out no longer count: a blank text with just those is empty.
  const content = text.trim() !== '' || chips.some(chip => !chip.leaving)
  return (
    <div className={classNames('composer', focused && 'focused')} onMouseDown={keepWriting}>
      {withPet && <PetStage typing={focused && text.trim() !== '' && text.length <= longText} content={content} />}
      <AgentPanelSlot />
      <SteerQueue />
      <RewoundHint />
      <AttachmentRow chips={chips} media={media ?? []} onRefer={mentions.insert} />
      {choice && <ComposerWarning chips={chips} choice={choice} />}
      {choice && <GoneModelHint choice={choice} />}
      {voice.state !== 'idle' && <VoiceStrip voice={voice} />}
      <WorkflowHint asked={ultracode.on ? 'word' : slash.asksWorkflow ? 'command' : null} choice={choice} />
      {slash.menu}
      {mentions.menu}
      <FoldedStart folded={draft.folded ?? ''} onRemove={() => changeDraft(key, () => ({ folded: undefined }))} />
      <MessageField
        key={key}
        field={field}
        text={text}
        stepsAside={dictating}
        backdrop={<MarkedText text={text} media={media} ultracode={ultracode.on} />}
        placeholder={placeholderFor({ running, empty, project: project?.name, choice, chips })}
        onInput={onInput}
        onSelect={({ currentTarget }) => setCaret(caretOf(currentTarget))}
        onKeyDown={onKeyDown}
        onPaste={event => {
          // All three look at the same paste, and each decides for itself whether it is concerned.
          // A paste can bring files and a huge text at once.
          pasteFiles(event)
          pasteHugeText(event, key)
          endPastedTable(event)
        }}
        onFocus={() => setFocused(true)}
        onBlur={() => {
          setFocused(false)
          voice.onBlur()
        }}
      />
      <ComposerBar>
        <MicButton voice={voice} />
        <SendButton action={sendActionOf(draft, running)} locked={dictating} onSend={send} />
      </ComposerBar>
    </div>
  )
}

/** Null while something is selected. */
function caretOf({ selectionStart, selectionEnd }: HTMLTextAreaElement): number | null {
  // Both ends are equal when nothing is selected, so either is the caret.
  return selectionStart === selectionEnd ? selectionEnd : null
}

/**
 * With the modifier setting, Ctrl or Cmd must be held and bare Enter breaks the line. Otherwise
 * only bare Enter sends, and Shift+Enter breaks the line.
 */
function isSendKey({ key, shiftKey, ctrlKey, metaKey }: KeyboardEvent, withModifier: boolean): boolean {
  if (key !== 'Enter') return false
  return withModifier ? ctrlKey || metaKey : !shiftKey && !ctrlKey && !metaKey
}

/** A press beside the text means the text. */
function keepWriting(event: MouseEvent<HTMLElement>): void {
  // Presses on children bubble up to here too, and buttons must keep their own.
  if (event.target !== event.currentTarget) return
  // Keeps the browser from taking the focus out of the field before it is set again.
  event.preventDefault()
  event.currentTarget.querySelector('textarea')?.focus()
}

/** A picture copied from a web page comes with text, which is pasted as well. */
function pasteFiles(event: ClipboardEvent): void {
  const files = [...event.clipboardData.files]
  if (files.length === 0 || onlyDrawsText(event.clipboardData)) return
  // With text present the browser's own paste goes on, so the text lands in the field beside the
  // attached files.
  if (!event.clipboardData.getData('text/plain')) event.preventDefault()
  addFiles(files)
}

/** Spreadsheets put cells on the clipboard as text, and once more as a picture. */
function onlyDrawsText(clipboard: DataTransfer): boolean {
  // All three must hold: some text, some HTML, and no image tag in it. A picture copied from a
  // page has the tag, so its file is kept.
  const html = clipboard.getData('text/html')
  return clipboard.getData('text/plain').trim() !== '' && html !== '' && !/<img\b/i.test(html)
}

/** Goes to the draft, which folds most of it away, without ever standing in the field. */
function pasteHugeText(event: ClipboardEvent<HTMLTextAreaElement>, key: string): void {
  const pasted = event.clipboardData.getData('text/plain')
  // Shorter texts are left to the browser or to the handler after this one.
  if (pasted.length <= mostInField) return
  event.preventDefault()
  const field = event.currentTarget
  const { value, selectionStart, selectionEnd } = field
  // Without the line break, what is typed next would join the table's last row.
  const end = endsInTable(pasted) ? '\n' : ''
  // Does by hand what the prevented paste would have done: in "abcd" with "bc" selected, the
  // pasted text replaces those two letters. Windows line ends become single breaks.
  const text = value.slice(0, selectionStart) + pasted.replace(/\r\n?/g, '\n') + end + value.slice(selectionEnd)
  // Replacing everything also drops the part folded away earlier; any other paste keeps it.
  changeDraft(key, ({ folded }) => ({ text, folded: isAllSelected(field) ? undefined : folded }))
  // A frame later the new text has been rendered, and the height measured is no longer that of the
  // old one.
  requestAnimationFrame(() => field.scrollTo(0, field.scrollHeight)) // where the caret is
}
