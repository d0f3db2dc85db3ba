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

type Wish = Omit<DirectGeneration, 'params'>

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
  const { values: named, rest } = parseVideoSettingsText(sent.text, spec)
  const media = mediaOf(sent.attachments)
  const question = questionIn(history.at(-2))
  const answers = question && (chosen || isAnswer(rest, named)) ? question : undefined
  const usual = resolveMediaChoices(settings, choice, spec)

  const wish: Wish = answers
    ? { ...continued(answers.part, media, chosen ? '' : rest), count: 1 }
    : { ...media, prompt: sent.text.trim(), count: usual.count }
  const values = { ...(answers ? answers.part.values : usual.values), ...named, ...chosen, ...spec.fixed }
  if (spec.adaptive && wish.images.length && !values.ratio) values.ratio = 'adaptive'
  const missing = spec.params.filter(({ key }) => !values[key])
  const asks = missing.length > 0 && settings.media.ask
  const params = asks ? values : { ...usual.values, ...values }
  return {
    ...(answers && { answered: { msgId: answers.msgId, values: params } }),
    ...(asks ? { ask: askFor(wish, spec, choice, values) } : { gen: { ...wish, params } }),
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
function isAnswer(rest: string, named: GenParams): boolean {
  return rest.length <= (Object.keys(named).length ? 30 : 14) || isPlainAgreement(rest)
}

/** The video that was asked about, with what the answer adds. New pictures replace the old ones, and their videos too. */
function continued(asked: AskPart, { images, videos, audios }: Required<GenInputs>, added: string) {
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
