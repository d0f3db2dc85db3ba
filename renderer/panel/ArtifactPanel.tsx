/*
 * Shows one artifact under a head with its tools, either as a live preview or as code. The view
 * follows the artifact's progress until the user picks one, and that pick lasts only while the
 * panel is shown. The frame is mounted once the code is complete; in code view it stays, hidden,
 * only if the user has typed into it. The parent holds that typed-in state, so typing and
 * reloading are both reported through onTypedIn. Downloading and opening outside work from the
 * artifact's code and not from the frame.
 */
import { useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { ArtifactFrame } from '../content/artifacts/ArtifactFrame'
import { type Artifact, type ArtifactKind, artifactFileExtensions } from '../content/artifacts/artifact'
import { artifactPageHtml } from '../content/artifacts/artifact-page'
import { useArtifact } from '../content/artifacts/registry'
import { ArtifactCodeView } from '../content/code/ArtifactCodeView'
import { tellOfSaving } from '../content/media/save-file'
import { PanelHead } from '../content/panel/PanelHead'
import { CopyButton } from '../content/texts/CopyButton'
import { classNames } from '../kit/class-names'
import { SegmentedControl } from '../kit/forms/SegmentedControl'
import { IconButton } from '../kit/IconButton'
import { DownloadIcon, OpenOutsideIcon, RetryIcon } from '../kit/icons'
import { LogoIcon } from '../kit/logo/SparkLogo'
import { byOnePress } from '../kit/one-press'
import { ipcClient, showFailure, useStore } from '../state'
import './ArtifactPanel.css'

type View = 'preview' | 'code'

/**
 * Being a Record over ArtifactKind, this fails to compile when a new kind has no entry.
 */
const codeLanguages: Record<ArtifactKind, string> = { html: 'html', svg: 'xml', mermaid: 'plaintext' }

interface ArtifactPanelProps {
  id: string
  /**
   * False for a page that is kept loaded behind the one in view.
   */
  isShown: boolean
  /** The user has typed something into the page. It stays loaded until they have it load again. */
  isTypedIn: boolean
  onTypedIn(isTypedIn: boolean): void
}

/** A page, picture or diagram that the model made: as itself, or as code. While it is written, its code is seen growing. */
export function ArtifactPanel({ id, isShown, isTypedIn, onTypedIn }: ArtifactPanelProps) {
  const artifact = useArtifact(id)
  const dark = useStore(state => state.dark)
  const [chosen, choose] = useState<View>()
  const [reloads, setReloads] = useState(0)
  // A hidden panel forgets the chosen view, so it comes back with the default one. This must stay
  // above the early return, as must the hooks, whose order may not change between renders.
  if (chosen && !isShown) choose(undefined)
  if (!artifact) return null

  const { title, kind, code, complete } = artifact
  const reload = () => {
    // A new reloadKey asks the frame for a fresh load. What was typed is lost with it, so the
    // parent is told too and no longer keeps the page for its sake.
    setReloads(reloads + 1)
    onTypedIn(false)
  }
  // Without a choice, code is shown while it is being written, and the view turns to the preview
  // by itself on completion. A user who chose code stays there.
  const view = chosen ?? (complete ? 'preview' : 'code')
  return (
    <>
      <PanelHead
        title={
          <>
            <span className="ell">{title}</span>
            {!complete && <LogoIcon size={16} spin />}
          </>
        }
        tools={
          <SegmentedControl<View>
            value={view}
            onChange={choose}
            options={[
              { value: 'preview', label: translate('预览') },
              { value: 'code', label: translate('代码') },
            ]}
          />
        }
      >
        {complete && view === 'preview' && (
          <IconButton tip={translate('刷新预览')} size="sm" onClick={reload}>
            <RetryIcon />
          </IconButton>
        )}
        <ArtifactActions artifact={artifact} dark={dark} />
      </PanelHead>
      <div className="panel-body">
        {view === 'code' && <ArtifactCodeView code={code} lang={codeLanguages[kind]} follow={!complete} />}
        {view === 'preview' && !complete && <Waiting text={translate('正在生成…')} />}
        {complete && (view === 'preview' || isTypedIn) && (
          <div className={classNames('artifact-page', view === 'code' && 'away')} inert={view === 'code'}>
            <ArtifactFrame
              artifact={artifact}
              dark={dark}
              reloadKey={reloads}
              waiting={<Waiting text={translate('正在画图…')} />}
              onTyped={() => onTypedIn(true)}
            />
          </div>
        )}
      </div>
    </>
  )
}

function Waiting({ text }: { text: string }) {
  return (
    <p className="artifact-wait" role="status">
      <LogoIcon size={28} spin />
      <span className="shimmer">{text}</span>
    </p>
  )
}

function ArtifactActions({ artifact, dark }: { artifact: Artifact; dark: boolean }) {
  const { code, title, complete } = artifact
  const save = () => tellOfSaving(ipcClient.saveFile(downloadName(artifact), code))
  // Each opening writes a file of its own, and gets a tab of its own.
  const openOutside = byOnePress(() => {
    // A failed fetch of the script rejects this chain as well, so it ends in the same failure
    // message as a failed opening.
    standalonePage(artifact, dark)
      .then(html => ipcClient.openInBrowser(title, html))
      .catch(showFailure)
  })
  return (
    <>
      <CopyButton text={() => code} tip={translate('复制代码')} />
      {complete && (
        <>
          <IconButton tip={translate('下载')} size="sm" onClick={save}>
            <DownloadIcon />
          </IconButton>
          <IconButton tip={translate('在浏览器中打开')} size="sm" onClick={openOutside}>
            <OpenOutsideIcon />
          </IconButton>
        </>
      )}
    </>
  )
}

/** The title without what a file name can't hold. */
export function downloadName({ title, kind }: Pick<Artifact, 'title' | 'kind'>): string {
  // A run of forbidden characters and blanks becomes a single underscore: "a/b: c" gives "a_b_c".
  // The cut to 50 comes before the extension is added, so the extension is never lost. The
  // fallback serves only an empty title; "???" gives "_".
  const name = title.replace(/[\\/:*?"<>|\s]+/g, '_').slice(0, 50) || 'artifact'
  return `${name}.${artifactFileExtensions[kind]}`
}

/** The artifact as a page for any browser. Others don't reach the scripts that we lend to previews, so it carries them. */
async function standalonePage(artifact: Artifact, dark: boolean): Promise<string> {
  const html = artifactPageHtml(artifact, dark)
  // The match yields the whole opening tag and its address. Other kinds, or a page without such a
  // tag, leave both undefined, and the page is returned as it is.
  const [tag, address] = (artifact.kind === 'mermaid' && /<script src="([^"]+)">/.exec(html)) || []
  if (!tag || !address) return html
  const script = await (await fetch(address)).text()
  // Only the opening tag is replaced; the closing one already in the page ends the inlined script.
  // Any "</script" within the code would end it too early, hence the backslash, which changes
  // nothing inside a JavaScript string. The replacement is a function because a plain string would
  // have its "$&" and similar patterns expanded.
  return html.replace(tag, () => `<script>${script.replaceAll('</script', '<\\/script')}`)
}
