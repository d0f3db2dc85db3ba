import { translate } from '../../shared/texts/translate'
import { Collapse } from '../kit/motion/Collapse'
import { useLingerValue } from '../kit/motion/use-linger'
import { composerTextBus, undoRewind, useStore } from '../state'

/** Lets a rewind be undone for as long as that can be done, which is much longer than its notice is shown. */
export function RewoundHint() {
  const note = useStore(({ lastRewind, currentId, toasts }) =>
    lastRewind?.convId === currentId && !toasts.some(({ action }) => action?.run === undoRewind)
      ? lastRewind.note
      : null,
  )
  const shown = useLingerValue(note)
  return (
    <Collapse open={note !== null}>
      {shown && (
        <p className="composer-hint">
          {shown}
          <button
            type="button"
            className="link-button"
            onClick={() => {
              void undoRewind()
              composerTextBus.emit() // the button goes, and the writing goes on
            }}
          >
            {translate('撤销')}
          </button>
        </p>
      )}
    </Collapse>
  )
}
