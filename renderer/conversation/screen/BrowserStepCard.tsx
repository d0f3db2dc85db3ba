/*
 * Shows one browser call as a ScreenStep, with icon and words from browserAction and the picture
 * and caption from the call's meta. While the call runs and is marked as held, it also passes a
 * bar with the ways to go on. That bar looks at the state of the browser tab itself, so its
 * hand-back button can be missing while the card still counts as held.
 */
import { memo } from 'react'
import { ellipsize } from '../../../shared/basics/values'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { BrowserToolMeta } from '../../../shared/tools/tool-cards'
import { parseToolArgs } from '../../content/steps/tool-args'
import { useBrowserTab } from '../../content/use-browser-tab'
import { Button } from '../../kit/Button'
import { ipcClient, openBrowserPanel, useStore } from '../../state'
import { browserAction } from './browser-action'
import { ScreenStep } from './ScreenStep'

/** A step in the built-in browser. While the user has the page, it offers to hand it back. */
export const BrowserStepCard = memo(function BrowserStepCard({ part }: { part: ToolPart }) {
  const meta = toolMeta<BrowserToolMeta>(part, 'browser')
  const running = part.status === 'running'
  const { Icon, verb, detail } = browserAction(parseToolArgs(part.args), meta, running)
  // Both are needed: a held mark that stays in the meta of an ended call no longer brings up the
  // bar.
  const held = running && meta?.held === true
  return (
    <ScreenStep
      part={part}
      className={held ? 'browser-step held' : 'browser-step'}
      icon={<Icon />}
      verb={verb}
      detail={detail}
      shot={meta?.shot}
      held={held ? { tag: translate('等你交还'), bar: <HandBack ask={meta.ask} /> } : undefined}
      foot={
        meta?.shot && (
          <>
            <span className="ell">{ellipsize(meta.title ?? '', 60)}</span>
            <span className="ell screen-address">{ellipsize(meta.url ?? '', 80)}</span>
            <button type="button" className="link-button screen-link" onClick={openBrowserPanel}>
              {translate('查看浏览器')}
            </button>
          </>
        )
      }
    />
  )
})

function HandBack({ ask }: { ask?: string }) {
  // The hook below must run on every draw, so a missing conversation becomes an empty string
  // instead of an early return.
  const convId = useStore(({ currentId }) => currentId ?? '')
  // Read from the tab, not from the call. The hand-back button is there only while the tab is
  // held, and pressing it sends false for this conversation.
  const held = useBrowserTab(convId)?.held
  return (
    <>
      {ask ? (
        // The step's title says so too, but to nobody who only listens.
        <p className="only-spoken" role="alert" aria-live="polite">
          {translate('等你操作')} {ask}
        </p>
      ) : (
        <p>{translate('你接手了浏览器，模型在等你交还')}</p>
      )}
      <Button variant="ghost" size="sm" onClick={openBrowserPanel}>
        {translate('查看浏览器')}
      </Button>
      {held && (
        <Button variant="primary" size="sm" onClick={() => ipcClient.browserHold(convId, false)}>
          {translate(ask ? '完成了，交还' : '交还')}
        </Button>
      )}
    </>
  )
}
