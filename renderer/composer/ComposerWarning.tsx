import { activeVariant, type Conversation } from '../../shared/chat/conversation'
import { modelFacts } from '../../shared/models/model-facts'
import { isChatModel, isPictureModel, isVideoModelEntry, largestWholeVideo } from '../../shared/models/model-kinds'
import type { ModelChoice } from '../../shared/models/providers'
import { translate } from '../../shared/texts/translate'
import { WarningIcon } from '../kit/icons'
import { currentConversation, useStore } from '../state'
import type { PendingAttachment } from './attachments/attachments'

/** Says so when another model than the chat's own will answer, or the chosen one can't take what is attached. */
export function ComposerWarning({ chips, choice }: { chips: PendingAttachment[]; choice: ModelChoice }) {
  const { provider, model } = choice
  const gone = useStore(state => goneModel(currentConversation(state), choice))
  const text = gone
    ? translate(
        '「{0}」不在了，接下来由 {1}（{2}）回答，对话内容也会发给它',
        gone,
        model.label ?? model.id,
        provider.name,
      )
    : warningFor(chips, choice)
  return (
    text && (
      <p className="composer-warn" role="alert">
        <WarningIcon />
        {text}
      </p>
    )
  )
}

/** The chat's own model, when it was removed or switched off and the one in its place has not answered yet. */
function goneModel(conversation: Conversation | undefined, { provider, model }: ModelChoice): string | undefined {
  const own = conversation?.modelRef
  // The local engine holds one model, whose id changes with what is loaded.
  if (!own || (own.providerId === provider.id && (own.model === model.id || provider.preset === 'kilnor'))) return
  const answer = conversation.messages.findLast(message => message.role === 'assistant')
  const last = answer && activeVariant(answer)
  return last && (last.model !== model.id || last.providerName !== provider.name) ? own.model : undefined
}

function warningFor(chips: PendingAttachment[], { model, provider }: ModelChoice): string | undefined {
  const has = (...kinds: PendingAttachment['kind'][]) => chips.some(chip => !chip.leaving && kinds.includes(chip.kind))
  // Of a video, most models get stills and what is said in it.
  if (has('image', 'video') && !model.vision && !isPictureModel(model.id) && !isVideoModelEntry(model)) {
    return translate('当前模型可能无法识别图片，可切换到支持视觉的模型')
  }
  const { watches } = modelFacts(model, provider)
  if (watches && chips.some(({ kind, size }) => kind === 'video' && size > largestWholeVideo)) {
    return translate('视频太大，没法整个发给模型：它会看到其中几帧画面')
  }
  if (has('audio') && isChatModel(model)) {
    return translate('音频需要模型支持（如 Gemini、Qwen-Omni）；设好语音识别后，别的模型也能读到里面说的话')
  }
  return undefined
}
