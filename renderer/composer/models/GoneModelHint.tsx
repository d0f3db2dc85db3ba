/*
 * Warns that the chosen model is offline and, where a successor is found, offers a button that
 * switches to it. Two things decide whether it shows: the model itself must be gone, and the last
 * answer in the store must not have failed for that kind of reason already.
 */
import { activeVariant } from '../../../shared/chat/conversation'
import { isGone } from '../../../shared/models/model-end'
import { modelLabel } from '../../../shared/models/model-labels'
import type { ModelChoice } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { useSuccessor } from '../../content/use-successor'
import { WarningIcon } from '../../kit/icons'
import { composerTextBus, currentConversation, goOnWith, useStore } from '../../state'

/** Offers another model before a question to one that has gone. After such a question, its answer's card does that. */
export function GoneModelHint({ choice }: { choice: ModelChoice }) {
  const isRefused = useStore(state => {
    const last = currentConversation(state)?.messages.at(-1)
    // Only the variant on display counts. With no conversation, or a last message from the user,
    // this is false and the hint may show.
    return last?.role === 'assistant' && activeVariant(last)?.errorKind === 'model'
  })
  const { provider, model } = choice
  const isShown = isGone(model) && !isRefused
  // A hook has to run at every render, so it stands before the early return and gets undefined
  // when there is nothing to look up.
  const successor = useSuccessor(isShown ? choice : undefined)
  if (!isShown) return null
  return (
    <p className="composer-warn" role="status">
      <WarningIcon />
      {translate('「{0}」已经下线', modelLabel(model.id, provider.id))}
      {successor && (
        <button
          type="button"
          className="link-button"
          onClick={() => {
            goOnWith(provider, successor)
            composerTextBus.emit() // the button goes, and the writing goes on
          }}
        >
          {translate('改用 {0}', successor.id)}
        </button>
      )}
    </p>
  )
}
