/*
 * Lays out the controls below the text field in two groups. The model choice decides what the left
 * one holds: video models get their parameters, while other models, or none chosen yet, get search
 * and folder. The buttons of the caller close the right group, so this bar needs to know nothing
 * about sending or dictation.
 */
import { type ReactNode, useRef } from 'react'
import { isVideoModelEntry } from '../../shared/models/model-kinds'
import { translate } from '../../shared/texts/translate'
import { useModelChoice } from '../content/use-model-choice'
import { IconButton } from '../kit/IconButton'
import { AddIcon } from '../kit/icons'
import { pickFiles } from './attachments/attachments'
import { ContextUsageRing } from './context/ContextUsageRing'
import { EffortChip } from './effort/EffortChip'
import { FolderChip } from './folders/FolderChip'
import { ModelMenu } from './models/ModelMenu'
import { SearchToggles } from './SearchToggles'
import { ScreenshotButton } from './screenshot/ScreenshotButton'
import { useToolbarFit } from './toolbar-fit'
import { VideoParamChips } from './video/VideoParamChips'
import './ComposerBar.css'

/** Under the text: what goes along with it at the left, who answers and how at the right. */
export function ComposerBar({ children }: { children: ReactNode }) {
  // Handed to useToolbarFit, which needs the element itself; it must stay on the outermost div,
  // around both groups.
  const bar = useRef<HTMLDivElement>(null)
  useToolbarFit(bar)
  // Undefined while no model is chosen, hence the check before its kind is asked.
  const choice = useModelChoice()
  return (
    <div ref={bar} className="composer-bar">
      <span className="bar-ruler" />
      <div className="bar-left">
        <IconButton tip={translate('添加图片或文件')} onClick={pickFiles}>
          <AddIcon />
        </IconButton>
        <ScreenshotButton />
        {choice && isVideoModelEntry(choice.model) ? (
          <VideoParamChips choice={choice} />
        ) : (
          <>
            <SearchToggles />
            <FolderChip />
          </>
        )}
      </div>
      <div className="bar-right">
        <ContextUsageRing />
        <ModelMenu />
        <EffortChip />
        {children}
      </div>
    </div>
  )
}
