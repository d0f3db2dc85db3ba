import { type KeyboardEvent, useEffect, useId, useRef } from 'react'
import { translate } from '../../shared/texts/translate'
import { Button } from '../kit/Button'
import { Modal } from '../kit/layers/Modal'
import { useLingerValue } from '../kit/motion/use-linger'
import { byOnePress } from '../kit/one-press'
import { useStore } from '../state'
import './ConfirmDialog.css'

/** Nobody has read a question so soon: the key that led to it was pressed twice, or bounces. */
const unreadMs = 400

const isPress = ({ key }: KeyboardEvent) => key === 'Enter' || key === ' '

/** Puts the question of `askConfirm` to the user. */
export function ConfirmDialog() {
  const asked = useStore(state => state.confirm)
  const shown = useLingerValue(asked, 220)
  const yes = useRef<HTMLButtonElement>(null)
  const askedAt = useRef(0)
  const messageId = useId()

  // Not by autofocus: a question may follow so soon that the dialog of the last one is still there.
  useEffect(() => {
    if (!asked) return
    yes.current?.focus()
    askedAt.current = performance.now()
  }, [asked])

  const answer = (sure: boolean) => byOnePress(() => asked?.resolve(sure))
  return (
    <Modal className="confirm" open={asked !== null} onClose={() => asked?.resolve(false)}>
      <h2>{shown?.title}</h2>
      {shown?.message && <p id={messageId}>{shown.message}</p>}
      <footer
        onKeyDown={event => isPress(event) && event.timeStamp - askedAt.current < unreadMs && event.preventDefault()}
      >
        <Button variant="ghost" onClick={answer(false)}>
          {shown?.cancelText ?? translate('取消')}
        </Button>
        {/* A screen reader goes right to this button, past what it will do. */}
        <Button
          ref={yes}
          variant={shown?.danger ? 'danger' : 'primary'}
          aria-describedby={messageId}
          onClick={answer(true)}
        >
          {shown?.okText ?? translate('确定')}
        </Button>
      </footer>
    </Modal>
  )
}
