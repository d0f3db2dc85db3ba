/*
 * Chooses what fills the main area: the guide, a start page with the message box, or the thread
 * with the message box. The choice follows from the current id, the cached conversation and
 * whether the guide was finished. `Dock` keeps its place in the tree between start page and
 * thread, so it is not mounted anew with the first message and can glide.
 */
import { useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { Thread } from '../conversation'
import { Guide } from '../guide'
import { classNames } from '../kit/class-names'
import { ProjectHome } from '../projects'
import { useStore } from '../state'
import { Dock } from './Dock'
import { Welcome } from './Welcome'
import './Stage.css'

/** What the window is about now: a chat, or the start of one. */
export function Stage() {
  const currentId = useStore(state => state.currentId)
  // Also undefined for a chat that is not in the cache; it then counts as empty below.
  const conversation = useStore(({ currentId, cache }) => (currentId === null ? undefined : cache[currentId]))
  // Only a chat not yet begun has a project here; an id that is not found leads to the general
  // welcome.
  const project = useStore(({ currentId, draftProject, settings }) =>
    currentId === null ? settings?.projects.find(({ id }) => id === draftProject) : undefined,
  )
  const withPet = useStore(({ settings }) => settings?.pet !== false)
  const onboarded = useStore(({ settings }) => settings?.onboarded === true)
  // Holds the value from mounting, so `from-guide` is set only if the guide was finished while
  // this component was there.
  const [fromGuide] = useState(!onboarded)
  const empty = !conversation || conversation.messages.length === 0
  // An open chat goes before the guide, even when that is unfinished.
  if (!onboarded && currentId === null) {
    return (
      <div className="stage onboarding">
        <Guide />
      </div>
    )
  }
  return (
    <div
      className={classNames(
        'stage',
        empty && 'empty',
        project && 'in-project',
        fromGuide && onboarded && 'from-guide',
        withPet && 'with-pet',
      )}
    >
      {/* A screen reader may not notice that another message box has the focus. */}
      <p className="only-spoken" role="status">
        {currentId === null && translate('新对话')}
      </p>
      {empty && (project ? <ProjectHome key={project.id} project={project} /> : <Welcome />)}
      {!empty && <Thread conv={conversation} />}
      <Dock empty={empty} project={project} />
    </div>
  )
}
