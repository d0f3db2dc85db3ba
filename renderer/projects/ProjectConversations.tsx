/*
 * Lists the chats of one project as buttons that open them, or a short invitation when it has
 * none. Conversations come from the store, are filtered by project id and keep the store's order.
 * The heading counts them all, but at most twelve are drawn: with 15 chats it says 15 and shows
 * 12.
 */
import { useMemo } from 'react'
import type { Project } from '../../shared/project'
import { translate } from '../../shared/texts/translate'
import { dateGroupLabel } from '../content/texts/time-labels'
import { ChatIcon } from '../kit/icons'
import { openConversation, useStore } from '../state'
import './ProjectConversations.css'

/** The last chats of a project, under the box for the next one. */
export function ProjectConversations({ project }: { project: Project }) {
  const convs = useStore(state => state.convs)
  // Memoised, so a render that changes neither input doesn't walk all the conversations again.
  const inside = useMemo(() => convs.filter(({ projectId }) => projectId === project.id), [convs, project.id])
  if (inside.length === 0) {
    return (
      <p className="project-chats-empty">
        <ChatIcon />
        {translate('在上面开始这个项目的第一个对话')}
      </p>
    )
  }
  return (
    <section className="project-chats">
      <h2>{translate('项目里的对话 · {0}', inside.length)}</h2>
      {inside.slice(0, 12).map(({ id, title, updatedAt }, i) => (
        <button key={id} type="button" style={{ '--i': i }} onClick={() => void openConversation(id)}>
          <span className="ell title">{title}</span>
          <small>{dateGroupLabel(updatedAt)}</small>
        </button>
      ))}
    </section>
  )
}
