/*
 * Heads the panel with the title of a conversation's browser tab, or else its address, and shows a
 * note while there is no address. The tab is read from the store, which an effect fills over IPC
 * for each new convId.
 */
import { useEffect } from 'react'
import { translate } from '../../shared/texts/translate'
import { PanelHead } from '../content/PanelHead'
import { PanelNote } from '../content/PanelNote'
import { WebIcon } from '../kit/icons'
import { ipcClient, setStoreState, useStore } from '../state'

/** The tab in which the model of a conversation looks things up. */
export function BrowserPanel({ convId }: { convId: string }) {
  const tab = useStore(({ browserTabs }) => browserTabs[convId])
  useEffect(() => {
    // An empty answer leaves the store alone. The update spreads the current browserTabs, so the
    // tabs of other conversations are kept.
    ipcClient.browserGet(convId).then(
      state => state && setStoreState(({ browserTabs }) => ({ browserTabs: { ...browserTabs, [convId]: state } })),
      error => console.warn('no browser tab', error),
    )
  }, [convId])
  const title = translate('内置浏览器')
  return (
    <>
      <PanelHead title={<span className="ell">{tab?.title || tab?.url || title}</span>} />
      <div className="panel-body">
        {!tab?.url && (
          <PanelNote icon={WebIcon} title={title}>
            {translate('模型操作网页时会在这里显示，你随时可以接手。登录信息单独保存，和你自己的浏览器分开。')}
          </PanelNote>
        )}
      </div>
    </>
  )
}
