import { useEffect } from 'react'
import type { BrowserTabState } from '../../shared/browser'
import { ipcClient, setStoreState, useStore } from '../state'

/** Changes arrive by themselves; a page that was loaded anew has missed them. */
export function useBrowserTab(convId: string): BrowserTabState | undefined {
  useEffect(() => {
    ipcClient.browserGet(convId).then(
      state => state && setStoreState(({ browserTabs }) => ({ browserTabs: { ...browserTabs, [convId]: state } })),
      error => console.warn('no browser tab', error),
    )
  }, [convId])
  return useStore(({ browserTabs }) => browserTabs[convId])
}
