import { useEffect, useState } from 'react'
import { ipcClient } from '../../state'
import { fnvHash } from '../hash'
import type { Artifact } from './artifact'
import { artifactPageHtml } from './artifact-page'

interface ArtifactFrameProps {
  artifact: Artifact
  dark: boolean
  /** Another one loads the page again. */
  reloadKey: number
}

/** Everything a page may want but our own origin: it reaches neither the window nor the user's files. */
const sandbox =
  'allow-scripts allow-forms allow-modals allow-popups allow-popups-to-escape-sandbox allow-downloads allow-pointer-lock'

/** Shows an artifact as the page, picture or diagram that it is. */
export function ArtifactFrame({ artifact, dark, reloadKey }: ArtifactFrameProps) {
  const { id, kind, code, title } = artifact
  const [address, setAddress] = useState<string>()

  useEffect(() => {
    let shown = true
    const key = `${fnvHash(id)}-${fnvHash(code)}-${dark ? 'd' : 'l'}`
    ipcClient.setArtifact(key, artifactPageHtml({ kind, code }, dark)).then(
      () => shown && setAddress(`zivel-preview://artifact/${key}?r=${reloadKey}`),
      error => console.error('preview failed', error),
    )
    return () => {
      shown = false
    }
  }, [id, kind, code, dark, reloadKey])

  if (!address) return null
  return (
    <iframe key={address} className="preview-frame" title={title} src={ipcClient.loadable(address)} sandbox={sandbox} />
  )
}
