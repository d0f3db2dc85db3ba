import { type ReactNode, useEffect, useRef, useState } from 'react'
import { previewSandbox } from '../../../shared/basics/addresses'
import { fnvHash } from '../../../shared/basics/hash'
import { translate } from '../../../shared/texts/translate'
import { ipcClient } from '../../state'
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
  const frame = useRef<HTMLIFrameElement>(null)

  useEffect(() => {
    const listener = ({ source, data }: MessageEvent) => {
      if (data === 'drawn' && source === frame.current?.contentWindow) setDrawn(address)
    }
    window.addEventListener('message', listener)
    return () => window.removeEventListener('message', listener)
  }, [address])

  useEffect(() => {
    if (frame.current) return keepFocus(frame.current, () => setThief(address))
  }, [address])

  useEffect(() => {
    let shown = true
    const key = `${fnvHash(id)}-${fnvHash(code)}-${dark ? 'd' : 'l'}`
    ipcClient.setArtifact(key, guardedPage(artifactPageHtml({ kind, code }, dark))).then(
      () => shown && setAddress(`zivel-preview://artifact/${key}?r=${reloadKey}`),
      error => console.error('preview failed', error),
    )
    return () => {
      shown = false
    }
  }, [id, kind, code, dark, reloadKey])

  if (address && thief === address) {
    return (
      <p className="preview-stopped" role="status">
        {translate('这个页面自己抢走了键盘输入，已经停下。点「刷新预览」可以重新打开。')}
      </p>
    )
  }
  return (
    <>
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
