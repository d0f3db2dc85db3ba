/*
 * Draws the button that sends or stops, with its label, tip, icon and classes all derived from the
 * one action passed in. A press aborts the chat for "stop" and otherwise calls onSend, while
 * "none" disables the button. For "steer" the main button sends, so stopping needs the small extra
 * one.
 */
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { IconButton } from '../kit/IconButton'
import { SendIcon, StopIcon } from '../kit/icons'
import { IconSwap } from '../kit/motion/IconSwap'
import { byOnePress } from '../kit/one-press'
import { abortChat, modKeyLabel, useStore } from '../state'
import type { SendAction } from './send'
import './SendButton.css'

interface SendButtonProps {
  action: SendAction
  /** While the message is being spoken. */
  locked: boolean
  onSend(): void
}

/** Sends what is written or stops the task. While it adds to the task, a small button beside it stops. */
export function SendButton({ action, locked, onSend }: SendButtonProps) {
  // Undefined as long as there are no settings. The tip then speaks of plain Enter.
  const sendKey = useStore(({ settings }) => settings?.sendKey)
  const stops = action === 'stop'
  // "stop" brings no tip of its own, so its label serves as both.
  const { label, tip = label } = labelsOf(action, sendKey === 'ctrlEnter')
  return (
    <>
      {action === 'steer' && (
        <IconButton className="stop-mini" tip={translate('停止生成')} onClick={() => abortChat()}>
          <StopIcon weight="fill" />
        </IconButton>
      )}
      <button
        type="button"
        className={classNames('send-btn', stops && 'stop', isReady(action) && 'ready', action === 'steer' && 'steer')}
        aria-label={label}
        data-tip={tip}
        disabled={locked || action === 'none'}
        onClick={byOnePress(() => (stops ? abortChat() : onSend()))}
      >
        <IconSwap on={stops} a={<SendIcon weight="bold" />} b={<StopIcon weight="fill" />} />
      </button>
    </>
  )
}

const isReady = (action: SendAction) => action === 'send' || action === 'steer'

/**
 * "none" falls through to the last return, so the disabled button still reads as the one for
 * sending.
 */
function labelsOf(action: SendAction, withModifier: boolean): { label: string; tip?: string } {
  if (action === 'stop') return { label: translate('停止生成') }
  if (action === 'steer') {
    return { label: translate('补充'), tip: translate('补充给正在进行的任务（在它下一步时交给模型）') }
  }
  const tip = withModifier ? translate('{0} + Enter 发送', modKeyLabel()) : translate('Enter 发送，Shift + Enter 换行')
  return { label: translate('发送'), tip }
}
