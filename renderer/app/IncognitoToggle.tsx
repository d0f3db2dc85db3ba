/*
 * Switches memory off and on for the current chat, and shows a sign while something is being
 * learned from it. With memory disabled in the settings it draws nothing.
 */
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { IncognitoIcon, MemoryIcon } from '../kit/icons'
import { isIncognito, setNoMemory, useStore } from '../state'

/** Keeps memory out of the chat. */
export function IncognitoToggle() {
  // Settings that are not there yet count as enabled.
  const withMemory = useStore(({ settings }) => settings?.memory.enabled !== false)
  const on = useStore(isIncognito)
  // The key alone counts here, whatever value is stored under it.
  const learning = useStore(({ currentId, learning }) => currentId !== null && currentId in learning)
  if (!withMemory) return null
  return (
    <span className="incognito">
      {learning && !on && <MemoryIcon className="learning" data-tip={translate('正在根据这段对话整理记忆')} />}
      <button
        type="button"
        className={classNames('incognito-btn', on && 'on')}
        aria-pressed={on}
        data-tip={translate(on ? '无痕对话：不读取、也不更新记忆。点击恢复' : '无痕对话：这个对话不读取、也不更新记忆')}
        onClick={() => setNoMemory(!on)}
      >
        <IncognitoIcon />
        {translate('无痕')}
      </button>
    </span>
  )
}
