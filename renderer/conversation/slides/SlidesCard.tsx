/*
 * Wraps a slides step in the common result card, with words for making or changing a deck
 * depending on whether the metadata names a source in `from`. The preview is added once there is a
 * file and at least one picture, which DeckPreview needs for a valid position.
 */
import { memo } from 'react'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { SlidesToolMeta } from '../../../shared/tools/tool-cards'
import { SlidesIcon } from '../../kit/icons'
import { ResultStep } from '../results/ResultStep'
import { DeckPreview } from './DeckPreview'

/** A deck of slides that was made or changed. */
export const SlidesCard = memo(function SlidesCard({ part }: { part: ToolPart }) {
  const meta = toolMeta<SlidesToolMeta>(part, 'slides')
  // Withheld until the step is done; up to then the detail shows the title, and afterwards the
  // number of slides.
  const id = part.status === 'done' ? meta?.id : undefined
  return (
    <ResultStep
      part={part}
      className="slides"
      icon={<SlidesIcon />}
      words={
        meta?.from ? { done: '修改幻灯片', doing: '正在修改幻灯片' } : { done: '制作幻灯片', doing: '正在制作幻灯片' }
      }
      id={id}
      detail={id ? translate('{0} 页', meta?.slides ?? 0) : meta?.title}
      progress={meta?.progress}
    >
      {meta?.src && meta.previews?.some(Boolean) && <DeckPreview meta={meta} />}
    </ResultStep>
  )
})
