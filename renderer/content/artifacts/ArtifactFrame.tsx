import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { previewSandbox } from '../../../shared/basics/addresses'
import { fnvHash } from '../../../shared/basics/hash'
import { translate } from '../../../shared/texts/translate'
import { ipcClient } from '../../state'
import type { Artifact } from './artifact'
import { artifactPageHtml, guardedPage } from './artifact-page'
import { keepFocus, typedWord } from './keep-focus'

interface ArtifactFrameProps {
  artifact: Artifact
  dark: boolean
  /** Another key loads the page again. */
  reloadKey: number
  /** Lies over a diagram until it is drawn: that takes seconds on a slow machine. */
  waiting: ReactNode
  /** The user has typed something into the page. */
  onTyped(): void
}

/** Shows an artifact as the page, picture or diagram that it is. */
export function ArtifactFrame({ artifact, dark, reloadKey, waiting, onTyped }: ArtifactFrameProps) {
  const { id, kind, code, title } = artifact
  const [address, setAddress] = useState<string>()
  const [drawn, setDrawn] = useState<string>()
  const [thief, setThief] = useState<string>()
  const frame = useRef<HTMLIFrameElement>(null)
  const hear = useEffectEvent((told: unknown) => {
    if (told === 'drawn') setDrawn(address)
    if (told === typedWord) onTyped()
  })

  useEffect(() => {
    const listener = ({ source, data }: MessageEvent) => {
      if (source === frame.current?.contentWindow) hear(data)
    }
    window.addEventListener('message', listener)
    return () => window.removeEventListener('message', listener)
  }, [])

  useEffect(() => {
    if (frame.current) return keepFocus(frame.current, () => setThief(address))
  }, [address])

  const inDark = dark && kind !== 'html' // a page has colours of its own: loaded again, it would lose what it holds
  useEffect(() => {
    let shown = true
    const key = `${fnvHash(id)}-${fnvHash(code)}-${inDark ? 'd' : 'l'}`
    ipcClient.setArtifact(key, guardedPage(artifactPageHtml({ kind, code }, inDark))).then(
      () => shown && setAddress(`zivel-preview://artifact/${key}?r=${reloadKey}`),
      error => console.error('preview failed', error),
    )
    return () => {
      shown = false
    }
  }, [id, kind, code, inDark, reloadKey])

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
