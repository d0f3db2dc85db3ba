/*
 * Shows a finished deck as a stage with one slide, a strip of thumbnails, a bar with facts and
 * file actions, and a viewer for the whole window. The position is kept here and handed to both
 * the strip and the viewer with the same `go` function, so leafing in one moves the others too.
 * The viewer stays in the tree and is opened by a flag.
 */
import { useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import type { SlidesToolMeta } from '../../../shared/tools/tool-cards'
import { formatBytes } from '../../content/files/file-kinds'
import { Button } from '../../kit/Button'
import { IconButton } from '../../kit/IconButton'
import { LeftIcon, PresentIcon, RightIcon } from '../../kit/icons'
import { ResultBar } from '../results/ResultBar'
import { DeckImage } from './DeckImage'
import { DeckStrip } from './DeckStrip'
import { DeckViewer } from './DeckViewer'
import { deckNotes } from './deck-notes'
import './slides.css'

/** A finished deck, leafed through in its card or on the whole window. Both stand at the same slide. */
export function DeckPreview({ meta }: { meta: SlidesToolMeta }) {
  const { src = '', name, from, bytes, ratio = 16 / 9, changed = [] } = meta
  // Slides without a picture are dropped, so positions here count pictures and can differ from
  // slide numbers: ["a", "", "c"] leaves two, and "c" stands at index 1.
  const pictures = (meta.previews ?? []).filter(Boolean)
  const count = pictures.length
  const [index, setIndex] = useState(0)
  const [presenting, setPresenting] = useState(false)
  // Derived on each draw, because a changed deck may have fewer pictures than the stored index
  // expects: index 5 with four pictures shows index 3. It needs at least one picture; with none it
  // would be -1.
  const at = Math.min(index, count - 1)
  // Callers may pass positions beyond the ends, even infinite ones. With four pictures, 4 becomes
  // 3 and -1 becomes 0.
  const go = (next: number) => setIndex(Math.max(0, Math.min(count - 1, next)))
  const present = () => setPresenting(true)
  return (
    <div className="result deck-preview" style={{ '--ratio': ratio }}>
      <div className="deck-stage">
        <button type="button" aria-label={translate('全屏查看')} onClick={present}>
          <DeckImage src={pictures[at] ?? ''} />
        </button>
        {count > 1 && (
          <>
            <IconButton tip={translate('上一页')} disabled={at === 0} onClick={() => go(at - 1)}>
              <LeftIcon weight="bold" />
            </IconButton>
            <IconButton tip={translate('下一页')} disabled={at === count - 1} onClick={() => go(at + 1)}>
              <RightIcon weight="bold" />
            </IconButton>
          </>
        )}
        <span className="deck-count num">
          {at + 1} / {count}
        </span>
      </div>
      {count > 1 && <DeckStrip pictures={pictures} changed={changed} at={at} onGo={go} />}
      <ResultBar
        facts={[
          translate('PPT · {0} 页', count),
          bytes ? formatBytes(bytes) : undefined,
          from && translate('由 {0} 修改', from),
        ]}
        src={src}
        name={name}
        saveTip={translate('另存为 PPT 文件')}
        openTip={translate('用 PowerPoint / WPS 打开（可以直接修改）')}
      >
        <Button variant="ghost" size="sm" data-tip={translate('全屏一页页看')} onClick={present}>
          <PresentIcon />
          {translate('放映')}
        </Button>
      </ResultBar>
      {deckNotes(meta).map(note => (
        <p key={note} className="result-note">
          {note}
        </p>
      ))}
      <DeckViewer
        meta={meta}
        pictures={pictures}
        open={presenting}
        at={at}
        onGo={go}
        onClose={() => setPresenting(false)}
      />
    </div>
  )
}
