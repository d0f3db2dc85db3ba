/*
 * Draws a message the user has sent, with its attachments, its text and the buttons below it.
 * UserMessage switches between three bodies: the editor, a card for a timer that has come due, and
 * the text bubble. The text being edited lives in the composer's drafts under a key made of chat
 * and message, so it outlasts this component and the editor opens again when the message is next
 * mounted. Closing the editor empties that draft.
 */
import { memo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { Attachment, MessageTimer, SentMessage } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { changeDraft, draftOf, wholeText } from '../../composer'
import { hasMentions } from '../../content/mentions/mention-words'
import { attachmentMentionLabel, MentionText } from '../../content/mentions/mentions'
import { NearSlot } from '../../content/NearSlot'
import { CopyButton } from '../../content/texts/CopyButton'
import { isFresh } from '../../content/texts/clock'
import { cutText } from '../../content/texts/cut-text'
import { endsInTable } from '../../content/texts/pasted-table'
import { classNames } from '../../kit/class-names'
import { IconButton } from '../../kit/IconButton'
import { EditIcon, UndoIcon } from '../../kit/icons'
import { DueCard, ScheduleTag } from '../../schedule'
import { getStoreState, openRewind, switchVersion } from '../../state'
import { VersionSwitch } from '../VersionSwitch'
import { AttachmentTile } from './AttachmentTile'
import { MessageEditor } from './MessageEditor'
import './UserMessage.css'

interface UserMessageProps {
  msg: SentMessage
  /** Nothing is being written in the conversation. */
  canEdit: boolean
  /** Shown inside an opened fold. */
  folded?: boolean
}

/** Timers that send the user's own words. */
const ownPrompts = new Set<MessageTimer['kind']>(['loop', 'wakeup', 'task'])

export const UserMessage = memo(function UserMessage({ msg, canEdit, folded }: UserMessageProps) {
  // Fixed at mount by the state initializer, so a later change of the current chat doesn't move
  // the draft. Message "a" in chat "trip" gets the key "edit trip a".
  const [draft] = useState(() => `edit ${getStoreState().currentId} ${msg.id}`) // a branch has the same message
  // A draft with text left from before opens the editor as "waits", which doesn't take the focus.
  // Only a press on the edit button gives "begun", which does.
  const [editing, setEditing] = useState(() => (wholeText(draftOf(draft)) ? 'waits' : null))
  const edit = useRef<HTMLButtonElement>(null)
  // The version switch counts `versions.length + 1` places, so two entries in `versions` give
  // three.
  const { attachments = [], scheduled, versions = [], version = 0 } = msg
  // Timers of other kinds replace the bubble with a card. Those that send the user's own words
  // keep the bubble and get a tag above it.
  const due = scheduled && !ownPrompts.has(scheduled.kind) ? scheduled : undefined
  const startEditing = () => {
    // The editor puts the caret at the end of the text, so after a closing table the extra line
    // break lets writing go on below it and not in its last row.
    changeDraft(draft, () => ({ text: endsInTable(msg.text) ? `${msg.text}\n` : msg.text }))
    setEditing('begun')
  }
  // Runs on cancelling as well as after a successful resend, since the editor calls `onClose` for
  // both. The draft must be emptied, or the next mount would find its text and open the editor
  // again.
  const endEditing = () => {
    changeDraft(draft, () => ({ text: '', folded: undefined }))
    // The footer with the edit button isn't drawn while editing. The synchronous flush puts it
    // back first; otherwise the ref would still be null on the next line.
    flushSync(() => setEditing(null))
    edit.current?.focus() // the field had it
  }
  return (
    <article
      className={classNames('msg msg-user', isFresh(msg.createdAt) && 'fresh', folded && 'folded', due && 'due')}
      data-msg={msg.id}
    >
      {scheduled && !due && <ScheduleTag timer={scheduled} />}
      {attachments.length > 0 && <Attachments attachments={attachments} numbered={hasMentions(msg.text)} />}
      {editing ? (
        <MessageEditor msg={msg} draft={draft} begun={editing === 'begun'} canSend={canEdit} onClose={endEditing} />
      ) : due ? (
        <DueCard timer={due} told={msg.text} at={msg.createdAt} />
      ) : (
        msg.text && <Bubble text={msg.text} attachments={attachments} />
      )}
      {!editing && (
        <footer className="msg-foot user-foot">
          <CopyButton text={() => msg.text} />
          <IconButton ref={edit} tip={translate('编辑')} size="sm" disabled={!canEdit} onClick={startEditing}>
            <EditIcon />
          </IconButton>
          <IconButton
            tip={translate('回到这里…')}
            size="sm"
            className="rewind-here"
            disabled={!canEdit}
            onClick={() => openRewind(msg.id)}
          >
            <UndoIcon />
          </IconButton>
          {versions.length > 0 && (
            <VersionSwitch
              place={version}
              count={versions.length + 1}
              disabled={!canEdit}
              onSwitch={place => switchVersion(msg.id, place)}
            />
          )}
        </footer>
      )}
    </article>
  )
})

/** Pictures in one row, everything else in the next. */
function Attachments({ attachments, numbered }: { attachments: Attachment[]; numbered: boolean }) {
  // One pass for pictures and videos, one for the rest, each keeping the given order. A PDF, an
  // image and a video give a row of image and video, then a row with the PDF. An empty group draws
  // no row.
  return [true, false].map(pictures => {
    const group = attachments.filter(({ kind }) => (kind === 'image' || kind === 'video') === pictures)
    if (group.length === 0) return null
    return (
      <div key={String(pictures)} className="user-atts">
        {group.map(attachment => {
          // The label is worked out from the whole list and not from this row, so splitting into
          // rows doesn't affect it. Without mentions in the text it is false and the plain tile is
          // drawn.
          const label = numbered && attachmentMentionLabel(attachments, attachment)
          return label ? (
            <span key={attachment.id} className={`att-numbered ${attachment.kind}`}>
              <AttachmentTile a={attachment} />
              <span className="att-badge att-label">{label}</span>
            </span>
          ) : (
            <AttachmentTile key={attachment.id} a={attachment} />
          )
        })}
      </div>
    )
  })
}

/**
 * The first piece is drawn at once and the others only after expanding, each in a slot with an
 * estimated height: a piece of 8000 characters counts as 160 lines of 50, or 4000 pixels.
 */
function Bubble({ text, attachments }: { text: string; attachments: Attachment[] }) {
  const [expanded, setExpanded] = useState(false)
  // Text long enough to be cut at 8000 characters is also past the limit of 800, so the button
  // that reveals the other pieces is there.
  const long = isLongText(text)
  const [first = '', ...others] = cutText(text, 8000) // a pasted log may have millions of characters
  return (
    <div className="user-bubble">
      <div className={classNames('user-text', long && !expanded && 'clamped')}>
        <MentionText text={first} atts={attachments} />
        {expanded &&
          others.map((piece, i) => (
            <NearSlot
              key={i}
              className="user-piece"
              start={false}
              guessHeight={() => Math.ceil(piece.length / 50) * 25}
            >
              <MentionText text={piece} atts={attachments} />
            </NearSlot>
          ))}
      </div>
      {long && (
        <button type="button" className="user-more" aria-expanded={expanded} onClick={() => setExpanded(!expanded)}>
          {translate(expanded ? '收起' : '展开全部')}
        </button>
      )}
    </div>
  )
}

function isLongText(text: string): boolean {
  // Both limits are exclusive: 800 characters or 16 lines still show in full, while 17 very short
  // lines are already long.
  return text.length > 800 || text.split('\n').length > 16
}
