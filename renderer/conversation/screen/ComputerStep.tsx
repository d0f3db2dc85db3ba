/*
 * Shows one call that works on the computer as a ScreenStep, with words from computerAction and
 * the picture, its mark and the place from the meta. While a running call is paused, the step also
 * carries a bar to stop or resume it. The bar keeps no state of its own: it goes when the call
 * ends or its meta no longer says paused.
 */
import { memo } from 'react'
import { ellipsize } from '../../../shared/basics/values'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { ComputerMeta } from '../../../shared/tools/tool-cards'
import { parseToolArgs } from '../../content/steps/tool-args'
import { joinFacts } from '../../content/texts/join-facts'
import { Button } from '../../kit/Button'
import { PauseIcon } from '../../kit/icons'
import { ipcClient, useStore } from '../../state'
import { computerAction } from './computer-action'
import { ScreenStep } from './ScreenStep'

/** A step on the user's own computer. When the user takes the mouse, it waits. */
export const ComputerStep = memo(function ComputerStep({ part }: { part: ToolPart }) {
  const meta = toolMeta<ComputerMeta>(part, 'computer')
  const { Icon, verb, detail } = computerAction(part, parseToolArgs(part.args), meta)
  const paused = part.status === 'running' && meta?.paused === true
  // Stands under the large picture. It does not depend on a picture, so a failed call without one
  // still names the place below its error; an empty result leaves the foot out.
  const place = joinFacts(meta?.app, meta?.target && ellipsize(meta.target, 60))
  return (
    <ScreenStep
      part={part}
      className={paused ? 'computer-step held' : 'computer-step'}
      icon={<Icon />}
      verb={verb}
      detail={detail}
      shot={meta?.shot}
      mark={meta?.mark}
      held={paused ? { tag: translate('已暂停'), bar: <PausedBar /> } : undefined}
      foot={place && <span className="ell">{place}</span>}
    />
  )
})

function PausedBar() {
  // Null stays null here, because no other hook needs the id. Without a conversation the text
  // remains, but both buttons are left out, as each has to send the id.
  const convId = useStore(({ currentId }) => currentId)
  return (
    <>
      <PauseIcon />
      <p>{translate('你在用电脑，Tavrin 暂停了。用完了点「继续」，它会先重新看一眼屏幕')}</p>
      {convId !== null && (
        <>
          <Button variant="ghost" size="sm" onClick={() => ipcClient.computerStop(convId)}>
            {translate('停止')}
          </Button>
          <Button variant="primary" size="sm" onClick={() => ipcClient.computerResume(convId)}>
            {translate('继续')}
          </Button>
        </>
      )}
    </>
  )
}
