import { type KeyboardEvent, useRef } from 'react'
import type { BrowserTabState } from '../../../shared/browser'
import { translate } from '../../../shared/texts/translate'
import { PanelHead } from '../../content/panel/PanelHead'
import { PanelNote } from '../../content/panel/PanelNote'
import { useBrowserTab } from '../../content/use-browser-tab'
import { Button } from '../../kit/Button'
import { WebIcon, YourTurnIcon } from '../../kit/icons'
import { Collapse } from '../../kit/motion/Collapse'
import { useLingerValue } from '../../kit/motion/use-linger'
import { ipcClient, useStore } from '../../state'
import { AddressBar } from './AddressBar'
import { LivePage } from './LivePage'
import { PageQuestion } from './PageQuestion'
import './BrowserPanel.css'

interface BrowserPanelProps {
  convId: string
  /** False while the panel slides or is dragged wider: the page would be laid out anew for every step. */
  live: boolean
}

/** The tab in which the model of a conversation works. The user watches, and can take it over. */
export function BrowserPanel({ convId, live }: BrowserPanelProps) {
  const tab = useBrowserTab(convId)
  const answering = useStore(({ streaming }) => convId in streaming)
  const address = useRef<HTMLInputElement>(null)
  const blank = !tab?.url || tab.url.toLowerCase() === 'about:blank'
  // The page keeps Tab and Escape for itself. As in any browser, F6 leads out of it.
  const leavePage = ({ key }: KeyboardEvent) => key === 'F6' && address.current?.focus()
  return (
    <section className="browser-panel" aria-label={translate('内置浏览器')} onKeyDown={leavePage}>
      <PanelHead
        title={<span className="ell">{translate('内置浏览器')}</span>}
        tools={<AddressBar ref={address} tab={tab} blank={blank} go={what => ipcClient.browserGo(convId, what)} />}
      >
        {answering && !tab?.held && (
          <Button size="sm" onClick={() => ipcClient.browserHold(convId, true)}>
            <YourTurnIcon />
            {translate('接手')}
          </Button>
        )}
      </PanelHead>
      <HoldNote held={tab?.held ? tab : null} />
      {tab?.question && <PageQuestion key={JSON.stringify(tab.question)} tab={tab} question={tab.question} />}
      <div className="panel-body">
        {blank ? (
          <PanelNote icon={WebIcon} title={translate('内置浏览器')}>
            {translate('模型操作网页时会在这里显示，你随时可以接手。登录信息单独保存，和你自己的浏览器分开。')}
          </PanelNote>
        ) : (
          <LivePage key={tab.pageId} tab={tab} live={live} />
        )}
      </div>
    </section>
  )
}

function HoldNote({ held }: { held: BrowserTabState | null }) {
  const tab = useLingerValue(held, 420) // it slides shut with its words
  return (
    <Collapse open={held !== null}>
      <div className="browser-hold" role="status">
        {tab && (
          <>
            <YourTurnIcon />
            <p>{tab.ask ?? translate('你在操作这个网页，模型会等你交还')}</p>
            <Button variant="primary" size="sm" onClick={() => ipcClient.browserHold(tab.convId, false)}>
              {translate(tab.ask ? '完成了，交还' : '交还')}
            </Button>
          </>
        )}
      </div>
    </Collapse>
  )
}
