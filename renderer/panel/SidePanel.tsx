import { type ReactNode, type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { useArtifact } from '../content/artifacts/registry'
import { classNames } from '../kit/class-names'
import { useLingerValue } from '../kit/motion/use-linger'
import { onFirstUse } from '../kit/on-first-use'
import { FilePreviewPanel } from '../preview'
import { closePanel, type PreviewTarget, useStore } from '../state'
import { ArtifactPages } from './ArtifactPages'
import { useCardMorph } from './card-morph'
import { ResizeHandle, rememberedWidth } from './ResizeHandle'
import { slideMs, useWindowLayout } from './window-layout'
import './SidePanel.css'

const BrowserPanel = onFirstUse(() => import('./browser/BrowserPanel'), 'BrowserPanel')

/** Stands beside the chat and shows one thing at a time. */
export function SidePanel() {
  const panel = useRef<HTMLElement>(null)
  const content = useContent()
  const shown = useLingerValue(content, slideMs) // it slides away with what it showed
  const open = content !== null
  const [wanted, setWanted] = useState(rememberedWidth)
  const [resizing, setResizing] = useState(false)
  const { width, room, sliding } = useWindowLayout(open, wanted)
  useCardMorph({ panel, artifact: content?.kind === 'artifact' ? content.id : null, open, width })
  useFocusTravel(panel, open, content?.byUser === true)
  useEscape(open)
  return (
    <aside
      ref={panel}
      className={classNames('panel', open && 'open', sliding && 'sliding', resizing && 'resizing')}
      style={{ width: open ? width : 0 }}
      aria-label={translate('预览')}
      tabIndex={-1}
      inert={!open}
    >
      <div className="panel-inner" style={{ width }}>
        <ResizeHandle width={width} room={room} onResize={setWanted} onDrag={setResizing} />
        {shown && shown.kind !== 'artifact' && contentView(shown, open && !sliding && !resizing)}
        <ArtifactPages shown={shown?.kind === 'artifact' ? shown.id : null} />
      </div>
    </aside>
  )
}

/** `byUser`: it can't have opened by itself, as the browser does, and a page that is still being written. */
type Content = { byUser: boolean } & (
  | { kind: 'artifact'; id: string }
  | { kind: 'file'; target: PreviewTarget }
  | { kind: 'browser'; convId: string }
)

function useContent(): Content | null {
  const browser = useStore(({ browserOpen, currentId }) => (browserOpen ? currentId : null))
  const target = useStore(({ preview }) => preview)
  const id = useStore(({ artifactId }) => artifactId)
  const artifact = useArtifact(id)
  const lost = id !== null && !artifact
  useEffect(() => {
    if (lost) closePanel()
  }, [lost])
  if (browser !== null) return { kind: 'browser', convId: browser, byUser: false }
  if (target) return { kind: 'file', target, byUser: true }
  return artifact ? { kind: 'artifact', id: artifact.id, byUser: artifact.complete } : null
}

/** `atRest`: the panel is open, and neither slides nor is being dragged. */
function contentView(content: Exclude<Content, { kind: 'artifact' }>, atRest: boolean): ReactNode {
  if (content.kind === 'browser') return <BrowserPanel key={content.convId} convId={content.convId} live={atRest} />
  return <FilePreviewPanel src={content.target} />
}

/** Escape closes it, unless something that floats above has a better claim to the key. */
function useEscape(open: boolean): void {
  useEffect(() => {
    if (!open) return
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return
      if (!document.querySelector('[data-layer]')) closePanel()
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [open])
}

/**
 * Who opens the panel by key goes on inside it. When it closes, the focus goes back to where it was. A panel that opens
 * by itself takes nothing.
 */
function useFocusTravel(panel: RefObject<HTMLElement | null>, open: boolean, byUser: boolean): void {
  const takes = useEffectEvent((opener: Element | null) => byUser && opener?.matches('button:focus-visible') === true)
  useEffect(() => {
    const box = panel.current
    const opener = document.activeElement
    if (!open || !box) return
    if (takes(opener)) box.focus({ preventScroll: true })
    return () => {
      if (box.contains(document.activeElement) && opener instanceof HTMLElement) opener.focus({ preventScroll: true })
    }
  }, [open, panel])
}
