import { useEffect } from 'react'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { DiagramIcon, type Icon, ImageIcon, PageIcon, RightIcon } from '../../kit/icons'
import { closePanel, getStoreState, openArtifact, useStore } from '../../state'
import { type Artifact, type ArtifactKind, artifactKindLabels, guessArtifactTitle, lineCount } from './artifact'
import { artifactRegistry } from './registry'
import './ArtifactCard.css'

interface ArtifactCardProps extends Omit<Artifact, 'title'> {
  /** The answer that holds the artifact is being written. */
  streaming: boolean
}

/** Stands in an answer where the code of a page or diagram would be, and opens it beside the chat. */
export function ArtifactCard({ id, kind, code, complete, streaming }: ArtifactCardProps) {
  const title = guessArtifactTitle(kind, code)
  const active = useStore(({ artifactId }) => artifactId === id)
  useEffect(() => artifactRegistry.set({ id, kind, title, code, complete }), [id, kind, title, code, complete])
  useEffect(() => {
    if (streaming && !complete) openOnce(id)
  }, [id, streaming, complete])

  const KindIcon = icons[kind]
  const label = translate(artifactKindLabels[kind])
  return (
    <button
      type="button"
      className={classNames('artifact-card', active && 'active', !complete && 'generating')}
      data-artifact={id}
      onClick={() => (active ? closePanel() : openArtifact(id))}
    >
      <span className="artifact-icon">
        <KindIcon />
      </span>
      <span className="artifact-text">
        <b className="ell">{title}</b>
        <small className={classNames('num', !complete && 'shimmer')}>
          {complete ? translate('{0} · {1} 行', label, lineCount(code)) : translate('正在生成 {0}…', label)}
        </small>
      </span>
      <span className="artifact-open">
        {translate(active ? '已打开' : '打开')}
        <RightIcon weight="bold" />
      </span>
    </button>
  )
}

const icons: Record<ArtifactKind, Icon> = { html: PageIcon, svg: ImageIcon, mermaid: DiagramIcon }

/** Answers whose first artifact has opened by itself. A panel that the user closed stays closed. */
const autoOpenedAnswers = new Set<string>()

function openOnce(id: string): void {
  const answer = id.split(':', 2).join(':')
  if (autoOpenedAnswers.has(answer)) return
  autoOpenedAnswers.add(answer)
  if (getStoreState().settingsTab === null) openArtifact(id)
}
