import { useState } from 'react'
import { classNames } from '../kit/class-names'
import { onFirstUse } from '../kit/on-first-use'
import { useStore } from '../state'

const ArtifactPanel = onFirstUse(() => import('./ArtifactPanel'), 'ArtifactPanel')

/**
 * The page that is shown beside the chat, and behind it those in which the user has typed something: what they wrote there
 * stands in no file. All others end when they are no longer shown, and their sound with them.
 */
export function ArtifactPages({ shown }: { shown: string | null }) {
  const convId = useStore(({ currentId }) => currentId)
  const [state, setState] = useState<{ convId: string | null; typedIn: string[] }>({ convId, typedIn: [] })
  const isLeft = state.convId !== convId
  if (isLeft) setState({ convId, typedIn: [] })
  const typedIn = isLeft ? [] : state.typedIn
  const note = (id: string, isTypedIn: boolean) => {
    if (isTypedIn === typedIn.includes(id)) return
    setState({ convId, typedIn: isTypedIn ? [...typedIn, id] : typedIn.filter(one => one !== id) })
  }
  // A frame that changes its place would load its page anew: all stay in the order in which they came.
  const pages = shown === null || typedIn.includes(shown) ? typedIn : [...typedIn, shown]
  return pages.map(id => (
    <div key={id} className={classNames('artifact-page', id !== shown && 'away')} inert={id !== shown}>
      <ArtifactPanel
        id={id}
        isShown={id === shown}
        isTypedIn={typedIn.includes(id)}
        onTypedIn={isTypedIn => note(id, isTypedIn)}
      />
    </div>
  ))
}
