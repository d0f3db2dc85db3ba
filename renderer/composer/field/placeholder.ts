/*
 * Picks the one line of hint text for an empty message box by testing the situation in a fixed
 * order: a running answer first, then a video model, then a picture model, then whether the chat
 * has begun. The first match returns, so a project's name shows only in an empty chat, with
 * nothing running and a model that makes neither videos nor pictures.
 */
import { isPictureModel, isVideoModelEntry } from '../../../shared/models/model-kinds'
import type { ModelChoice } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import type { PendingAttachment } from '../attachments/attachments'

interface Situation {
  running: boolean
  /** Nothing was said in this chat yet. */
  empty: boolean
  /** Name of the project that a new chat belongs to. */
  project?: string
  choice?: ModelChoice
  chips: PendingAttachment[]
}

/** What the empty box invites to. */
export function placeholderFor({ running, empty, project, choice, chips }: Situation): string {
  if (running) return translate('补充说明或调整方向，会在模型下一步时交给它…')
  if (choice && isVideoModelEntry(choice.model)) {
    // A chip that is leaving no longer counts, so the hint turns back as soon as the last piece of
    // media starts to go.
    return chips.some(({ kind, leaving }) => kind !== 'file' && !leaving)
      ? translate('描述你想要的视频，输入 @ 引用素材…')
      : translate('描述你想要的视频；可以加图片、视频、音频当素材，再用 @ 引用…')
  }
  if (choice && isPictureModel(choice.model.id)) {
    const marked = chips.some(chip => !chip.leaving && chip.status === 'ready' && chip.att.edit === 'marked')
    return translate(marked ? '描述要怎么修改标记的区域…' : '描述你想要的画面…')
  }
  if (empty) return project ? translate('在「{0}」里开始新对话…', project) : translate('今天想聊点什么？')
  return translate('继续提问…')
}
