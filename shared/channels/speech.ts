import type { SpeechModel, SttState } from '../speech/offline-models'
import type { SubtitleCue } from '../tools/tool-cards'
import { ask, tell } from './row'

export interface Transcript {
  text: string
  /** Who heard it, as the user knows them. */
  model: string
  provider: string
}

/** What was said; null when no speech model is there ("model") or it failed. */
export type HeardSpeech = { text: string } | { text: null; why: 'model' | 'failed' }

export type VoiceTestResult =
  { ok: true; text: string; ms: number; model: string } | { ok: false; error: string; ms?: number; model?: string }

/** The sound as a WAV file, and its length. */
type Recording = [wav: Uint8Array, seconds: number]

/** Spoken words: the microphone, speech models, the sound of videos and their subtitles. */
export const speechRequests = {
  /** False when the system keeps the microphone from the program. */
  micAccess: ask<[], boolean>('voice:access'),
  transcribe: ask<Recording, Transcript>('voice:transcribe'),
  /** A recording has begun: the offline model is read into memory meanwhile. */
  voicePrepare: ask<[], void>('voice:prepare'),
  /** Tries the chosen service on a recording of ours. */
  voiceTest: ask<[], VoiceTestResult>('voice:test'),
  sttState: ask<[], SttState>('stt:state'),
  /** Answers when the model is installed or the download was cancelled. */
  sttDownload: ask<[id: string], void>('stt:download'),
  sttCancel: ask<[id: string], void>('stt:cancel'),
  sttRemove: ask<[id: string], void>('stt:remove'),
  /** Asks for a folder. Null when none was chosen. */
  sttImport: ask<[], SpeechModel | null>('stt:import'),
  sttReveal: ask<[], void>('stt:reveal'),
  /** Offline only. */
  hearVideo: ask<Recording, HeardSpeech>('media:hear'),
  /** Writes the lines into a subtitle file of a chat. */
  saveSubs: ask<[file: string, cues: SubtitleCue[]], boolean>('subs:save'),
}

export const speechNews = {
  onSttChanged: tell<SttState>('stt:changed'),
}
