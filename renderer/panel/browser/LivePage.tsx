import { useEffect, useRef, useState } from 'react'
import type { BrowserTabState } from '../../../shared/browser'
import { translate } from '../../../shared/texts/translate'
import { ipcClient } from '../../state'
import { useCovered } from './use-covered'

/** The last picture of each conversation's page: what a panel shows while it slides open. */
const browserShotCache = new Map<string, { pageId: string; src: string }>()

/** The page itself, to look at and to work in. While it rests, its last picture stays. */
export function LivePage({ tab: { convId, pageId }, live }: { tab: BrowserTabState; live: boolean }) {
  const view = useRef<HTMLDivElement>(null)
  const covered = useCovered(view)
  const [still] = useState(() => browserShotCache.get(convId))

  useEffect(() => {
    const end = view.current && ipcClient.live(view.current, pageId)
    return () => {
      end?.()
      ipcClient.browserShot(convId).then(src => src && browserShotCache.set(convId, { pageId, src }), warn)
    }
  }, [convId, pageId])

  useEffect(() => {
    const box = view.current
    if (!box || !live || covered) return
    const place = () => {
      const { x, y, width, height } = box.getBoundingClientRect()
      ipcClient.browserPlace(convId, { x, y, width, height }).catch(warn)
    }
    const observer = new ResizeObserver(place) // also tells the size that it has now
    observer.observe(box)
    return () => {
      observer.disconnect()
      ipcClient.browserPlace(null, null).catch(warn)
    }
  }, [convId, live, covered])

  return (
    <div ref={view} className="browser-view" role="application" aria-label={translate('网页（按 F6 离开）')}>
      {still?.pageId === pageId && <img src={still.src} alt="" draggable={false} />}
    </div>
  )
}

function warn(error: unknown): void {
  console.warn('no picture of the browser tab', error)
}
