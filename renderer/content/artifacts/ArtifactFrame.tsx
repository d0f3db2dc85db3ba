import { type ReactNode, useEffect, useRef, useState } from 'react'
import { previewSandbox, siteOf } from '../../../shared/basics/addresses'
import { fnvHash } from '../../../shared/basics/hash'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { WebIcon } from '../../kit/icons'
import { allowFromWeb, ipcClient, useStore } from '../../state'
import type { Artifact } from './artifact'
import { artifactPageHtml, guardedPage } from './artifact-page'
import { keepFocus } from './keep-focus'

interface ArtifactFrameProps {
  artifact: Artifact
  dark: boolean
  /** Another key loads the page again. */
  reloadKey: number
  /** Lies over a diagram until it is drawn: that takes seconds on a slow machine. */
  waiting: ReactNode
}

/** Shows an artifact as the page, picture or diagram that it is. */
export function ArtifactFrame({ artifact, dark, reloadKey, waiting }: ArtifactFrameProps) {
  const { id, kind, code, title } = artifact
  const [address, setAddress] = useState<string>()
  const [drawn, setDrawn] = useState<string>()
  const [thief, setThief] = useState<string>()
  const [blocked, setBlocked] = useState<string[]>([])
  const frame = useRef<HTMLIFrameElement>(null)
  const key = `${fnvHash(id)}-${fnvHash(code)}-${dark ? 'd' : 'l'}`
  const online = useStore(({ fromWeb }) => fromWeb.has(code))

  useEffect(() => {
    setBlocked([])
    const listener = ({ source, data }: MessageEvent) => {
      if (source !== frame.current?.contentWindow) return
      if (data === 'drawn') setDrawn(address)
      if (/^(?:https|wss):/.test(data?.blocked))
        setBlocked(sites => [...new Set([...sites, siteOf(data.blocked)])].slice(0, 6))
    }
    window.addEventListener('message', listener)
    return () => window.removeEventListener('message', listener)
  }, [address])

  useEffect(() => {
    if (frame.current) return keepFocus(frame.current, () => setThief(address))
  }, [address])

  useEffect(() => {
    let shown = true
    const host = online ? 'online-artifact' : 'artifact'
    ipcClient.setArtifact(key, guardedPage(artifactPageHtml({ kind, code }, dark)), online).then(
      () => shown && setAddress(`zivel-preview://${host}/${key}?r=${reloadKey}`),
      error => console.error('preview failed', error),
    )
    return () => {
      shown = false
    }
  }, [key, kind, code, dark, online, reloadKey])

  if (address && thief === address) {
    return (
      <p className="preview-stopped" role="status">
        {translate('这个页面自己抢走了键盘输入，已经停下。点「刷新预览」可以重新打开。')}
      </p>
    )
  }
  return (
    <>
      {!online && blocked.length > 0 && (
        <p className="artifact-web" role="status">
          <WebIcon />
          <span>{translate('这个页面想从网上加载内容：{0}', blocked.join(' · '))}</span>
          <Button size="sm" onClick={() => allowFromWeb(code)}>
            {translate('加载')}
          </Button>
        </p>
      )}
      {address && (
        <iframe
          key={address}
          ref={frame}
          className="preview-frame"
          title={title}
          src={ipcClient.loadable(address)}
          sandbox={previewSandbox}
          // Its buttons that copy could do so in the old way anyhow.
          allow="clipboard-write; focus-without-user-activation 'none'"
        />
      )}
      {kind === 'mermaid' && (!address || drawn !== address) && waiting}
    </>
  )
}
