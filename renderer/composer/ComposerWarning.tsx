import { isMediaModel, isPictureModel, isVideoModelEntry } from '../../shared/models/model-kinds'
import type { ModelEntry } from '../../shared/providers'
import { translate } from '../../shared/texts/translate'
import { WarningIcon } from '../kit/icons'
import type { PendingAttachment } from './attachments/attachments'

/** Says so when the chosen model can't take what is attached. */
export function ComposerWarning({ chips, model }: { chips: PendingAttachment[]; model: ModelEntry }) {
  const text = warningFor(chips, model)
  return (
    text && (
      <p className="composer-warn">
        <WarningIcon />
        {translate(text)}
      </p>
    )
  )
}

function warningFor(chips: PendingAttachment[], model: ModelEntry): string | undefined {
  const has = (...kinds: PendingAttachment['kind'][]) => chips.some(chip => !chip.leaving && kinds.includes(chip.kind))
  // Of a video, most models get stills and what is said in it.
  if (has('image', 'video') && !model.vision && !isPictureModel(model.id) && !isVideoModelEntry(model)) {
    return '当前模型可能无法识别图片，可切换到支持视觉的模型'
  }
  if (has('audio') && !isMediaModel(model.id)) {
    return '音频需要模型支持（如 Gemini、Qwen-Omni）；设好语音识别后，别的模型也能读到里面说的话'
  }
  return undefined
}
