import type { SubtitleCue } from '../tool-cards'
import { ask, tell } from './row'

/** What was said; null when no speech model is there ("model") or it failed. */
export type HeardSpeech = { text: string } | { text: null; why: 'model' | 'failed' }

/** The offline recogniser: whether its program is there, and the models that are ready. */
export interface SttState {
  engine: boolean
  models: { id: string; name: string }[]
}

/** Spoken words: the microphone, speech models, the sound of videos and their subtitles. */
export const speechRequests = {
  micAccess: ask('voice:access'),
  transcribe: ask('voice:transcribe'),
  voicePrepare: ask('voice:prepare'),
  voiceTest: ask('voice:test'),
  sttState: ask<[], SttState | null>('stt:state', null),
  sttDownload: ask('stt:download'),
  sttCancel: ask('stt:cancel'),
  sttRemove: ask('stt:remove'),
  sttImport: ask('stt:import'),
  sttReveal: ask('stt:reveal'),
  /** The sound as a WAV file, and its length in seconds. */
  hearVideo: ask<[wav: Uint8Array, seconds: number], HeardSpeech>('media:hear'),
  /** Writes the lines into a subtitle file of a chat. */
  saveSubs: ask<[file: string, cues: SubtitleCue[]], boolean>('subs:save'),
}

export const speechNews = {
  onSttChanged: tell<SttState>('stt:changed'),
}
