import { randomId } from '../../../../shared/basics/random-id'
import type { DirectGeneration } from '../../../../shared/chat/chat'
import {
  type AskPart,
  type Attachment,
  activeVariant,
  attachmentUrl,
  type Message,
} from '../../../../shared/chat/conversation'
import type { GenInputs, GenParams } from '../../../../shared/chat/generation'
import type { VideoSpec } from '../../../../shared/media/video-interfaces'
import { videoSpecFor } from '../../../../shared/media/video-spec'
import { isPlainAgreement, parseVideoSettingsText } from '../../../../shared/media/video-wishes'
import { isVideoModelEntry } from '../../../../shared/models/model-kinds'
import type { ModelChoice } from '../../../../shared/models/providers'
import type { Settings } from '../../../../shared/settings/settings'
import { translate } from '../../../../shared/texts/translate'
import { resolveMediaChoices } from '../../media/media-choices'

/** What a video model is to make, or the question that has to come first. */
export interface VideoPlan {
  /** The answer that holds the question which was answered now, and the settings it led to. */
  answered?: { msgId: string; values: GenParams }
  ask?: AskPart
  gen?: DirectGeneration
}

type Wish = Omit<DirectGeneration, 'params' | 'count'>

/**
 * A video model talks to nobody: the page itself finds out what the user wants of it. `chosen` are settings picked on a
 * question's card.
 */
export function planVideoRequest(
  history: Message[],
  choice: ModelChoice,
  settings: Pick<Settings, 'media'>,
  chosen?: GenParams,
): VideoPlan | undefined {
  const spec = isVideoModelEntry(choice.model) ? videoSpecFor(choice) : undefined
  const sent = history.at(-1)
  if (!spec || sent?.role !== 'user') return undefined
  const media = mediaOf(sent.attachments)
  const question = questionIn(history.at(-2))
  // Elsewhere, "her 20s" or a storyboard's "0-3秒" say what the video shows.
  const answer = question && answerIn(sent.text, spec, chosen)
  const wish = answer ? continued(question.part, media, answer.added) : { ...media, prompt: sent.text.trim() }
  const usual = resolveMediaChoices(settings, choice, spec, wish.images.length > 0)
  if (!answer) return { gen: { ...wish, params: usual.values, count: usual.count } }

  const values = { ...question.part.values, ...answer.values, ...spec.fixed }
  if (spec.adaptive && wish.images.length) values.ratio ??= 'adaptive'
  const isOpen = settings.media.ask && spec.params.some(({ key }) => !values[key])
  const params = isOpen ? values : { ...usual.values, ...values }
  return {
    answered: { msgId: question.msgId, values: params },
    ...(isOpen ? { ask: askFor(wish, spec, choice, values) } : { gen: { ...wish, params, count: 1 } }),
  }
}

function mediaOf(attachments: Attachment[] = []): Required<GenInputs> {
  const of = (kind: Attachment['kind']) =>
    attachments.flatMap(one => (one.kind === kind && one.file ? [attachmentUrl(one.file)] : []))
  return { images: of('image'), videos: of('video'), audios: of('audio') }
}

function questionIn(message: Message | undefined): { msgId: string; part: AskPart } | undefined {
  const parts = message?.role === 'assistant' ? (activeVariant(message)?.parts ?? []) : []
  const part = parts.find(one => one.type === 'ask')
  return message && part && { msgId: message.id, part }
}

/** A few words, or little besides settings. Anything longer is about another video. */
function answerIn(text: string, spec: VideoSpec, chosen: GenParams | undefined) {
  const { values, rest } = parseVideoSettingsText(text, spec)
  if (chosen) return { values: { ...values, ...chosen }, added: '' }
  const isAnswer = rest.length <= (Object.keys(values).length ? 30 : 14) || isPlainAgreement(rest)
  return isAnswer ? { values, added: rest } : undefined
}

/** The video that was asked about, with what the answer adds. New pictures replace the old ones, and their videos too. */
function continued(asked: AskPart, { images, videos, audios }: Required<GenInputs>, added: string): Wish {
  const { prompt } = asked
  return {
    prompt: isPlainAgreement(added) ? prompt : prompt + translate('，') + added,
    images: images.length ? images : asked.images,
    videos: images.length || videos.length ? videos : asked.videos,
    audios: images.length || audios.length ? audios : asked.audios,
  }
}

function askFor(
  { prompt, images, videos, audios }: Wish,
  spec: VideoSpec,
  { model }: ModelChoice,
  values: GenParams,
): AskPart {
  const { params, adaptive } = spec
  return {
    type: 'ask',
    id: randomId(10),
    kind: 'video',
    model: model.id,
    prompt,
    images,
    videos,
    audios,
    values,
    missing: params.filter(({ key }) => !values[key]).map(({ key }) => key),
    params,
    adaptive: adaptive && images.length > 0,
    state: 'waiting',
  }
}
