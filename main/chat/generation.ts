import type { ChatRequest } from '../../shared/chat/chat'
import type { GenParams } from '../../shared/chat/generation'
import type { ChatErrorInfo, TurnEvent } from '../../shared/chat/turn-events'
import type { RequestUsage } from '../../shared/chat/usage'
import type { MediaRoute } from '../../shared/media/media-route'
import type { ProviderMessage } from '../../shared/models/provider-messages'
import type { Settings } from '../../shared/settings/settings'
import type { MediaFacts } from '../shell'

/** What the chat engine asks of the generation of pictures and videos, when the chosen model makes those itself. */
export interface Generation {
  /** How to ask a model for media; null for models that chat. */
  resolveGenRoute(settings: Settings, providerId: string | undefined, model: string): MediaRoute | null
  /** These three make the media and show them. False: the service gave nothing. They throw what went wrong. */
  startDirectVideoGeneration(job: GenerationJob): Promise<boolean>
  generateViaTemplate(job: GenerationJob): Promise<boolean>
  pictureViaImagesApi(job: GenerationJob): Promise<boolean>
  /** What the user's last message asks the model for. Throws a refusal where the model can't make just that. */
  settleOrder(route: MediaRoute, request: ChatRequest, messages: readonly ProviderMessage[]): Promise<GenInput>
  /** The failure in the user's language, with a hint when the reference media are the likely cause. */
  explainGenError(error: unknown, model: string, inputs?: ReferenceMedia): ChatErrorInfo
  /** Adds what was made to what the request has used. */
  addMediaUsage(usage: RequestUsage, made: MediaFacts[], model: string): RequestUsage
}

export interface GenerationJob {
  request: ChatRequest
  route: MediaRoute
  input: GenInput
  /** 1 to 4. */
  count: number
  signal: AbortSignal
  emit(event: TurnEvent): void
}

/** What a generation is to make, as it is ordered; the same for all its slots. */
export interface GenInput extends ReferenceMedia {
  prompt: string
  params: GenParams
  /** Of the only picture: what may change. */
  mask?: MediaFile
}

export interface ReferenceMedia {
  images: MediaFile[]
  videos: MediaFile[]
  audios: MediaFile[]
}

export interface MediaFile {
  bytes: Uint8Array
  mime: string
  /** Without a dot. */
  ext: string
  /** Where a stored file lies. */
  path?: string
  /** By which it is found again in a later run. */
  address?: string
}
