/*
 * Draws news from background work in two shapes: a list with one line per note, and a single chip
 * that sums up the notes of a message. Both take their wording from note-texts and choose an icon
 * here, by task first and by kind or sender after that.
 */
import { memo } from 'react'
import type { AgentNoteView } from '../../../shared/agents'
import type { NotePart, SentMessage } from '../../../shared/chat/conversation'
import { isFresh } from '../../content/texts/clock'
import { classNames } from '../../kit/class-names'
import {
  BotIcon,
  ChatIcon,
  CheckIcon,
  CommandIcon,
  ErrorIcon,
  type Icon,
  PlanIcon,
  SignOutIcon,
  TeammateIcon,
  WatchIcon,
} from '../../kit/icons'
import { agentNoteText, noticeText } from './note-texts'
import './AgentNotes.css'

/** News from background work that reached a model while it worked. */
export const AgentNotes = memo(function AgentNotes({ part }: { part: NotePart }) {
  return (
    <ul className="agent-notes">
      {part.items.map((note, i) => {
        // The task's icon wins, even for a command that failed. A workflow has none in taskIcons
        // and falls through to its kind: done gives the check mark, but done with partial set
        // skips that table and ends at ErrorIcon, as do kinds the table lacks.
        const NoteIcon =
          (note.task && taskIcons[note.task]) ?? (note.partial ? undefined : kindIcons[note.kind]) ?? ErrorIcon
        return (
          <li key={i} className="agent-note">
            <NoteIcon />
            {agentNoteText(note)}
          </li>
        )
      })}
    </ul>
  )
})

/** Stands in the user's place where such news began a turn. */
export function AgentsNoticeChip({ msg }: { msg: SentMessage }) {
  const notes = msg.notice?.items ?? []
  const NoticeIcon = noticeIcon(notes)
  return (
    <article className={classNames('msg agent-notice', isFresh(msg.createdAt) && 'fresh')} data-msg={msg.id}>
      <p className="agent-note">
        <NoticeIcon />
        {noticeText(notes)}
      </p>
    </article>
  )
}

const taskIcons: Partial<Record<NonNullable<AgentNoteView['task']>, Icon>> = {
  monitor: WatchIcon,
  command: CommandIcon,
}

const kindIcons: Partial<Record<AgentNoteView['kind'], Icon>> = {
  message: ChatIcon,
  idle: TeammateIcon,
  plan: PlanIcon,
  shutdown: SignOutIcon,
  done: CheckIcon,
}

function noticeIcon(notes: AgentNoteView[]): Icon {
  const task = notes[0]?.task
  // One icon can speak for several notes only if they share a task. Two monitors give WatchIcon; a
  // monitor and a command give undefined and go on to the choice by sender.
  const shared = task && notes.every(note => note.task === task) ? taskIcons[task] : undefined
  return shared ?? (notes.every(({ teammate }) => teammate) ? TeammateIcon : BotIcon)
}
