import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { clamp } from '../../../shared/basics/values'
import { pickSpeechService } from '../../../shared/speech/speech-service'
import { translate } from '../../../shared/texts/translate'
import { cleanIpcError, getStoreState, ipcClient, showToast } from '../../state'
import { type Recording, VoiceError, VoiceRecorder } from './voice-recorder'

export type VoiceState = 'idle' | 'starting' | 'recording' | 'transcribing'

export interface VoiceInput {
  state: VoiceState
  /** The recorder of the dictation under way. */
  recorder: VoiceRecorder | null
  /** The user has asked for it, and nobody is set up to listen. */
  needSetup: boolean
  setNeedSetup(open: boolean): void
  start(): Promise<void>
  finish(): Promise<void>
  cancel(): void
}

interface Listeners {
  onStart(): void
  /** The user has finished. Only the service is waited for now. */
  onSpoken(): void
  /** Comes once for each start, when the window is drawn as before. Empty when nothing was understood, or on a cancel. */
  onEnd(text: string): void
}

/** In seconds. A shorter recording was a slip of the hand. */
const shortest = 0.5
const longest = 600

/** Speaking instead of typing. */
export function useVoiceInput({ onStart, onSpoken, onEnd }: Listeners): VoiceInput {
  const [state, setState] = useState<VoiceState>('idle')
  const [needSetup, setNeedSetup] = useState(false)
  // What an earlier dictation was waiting for finds another recorder here, or none, and is dropped.
  const current = useRef<VoiceRecorder | null>(null)

  function end(recorder: VoiceRecorder | null, text = ''): void {
    if (!recorder || recorder !== current.current) return
    recorder.cancel()
    current.current = null
    flushSync(() => setState('idle'))
    onEnd(text)
  }

  function fail(recorder: VoiceRecorder, trouble: string): void {
    if (recorder === current.current) showToast(trouble, 'error')
    end(recorder)
  }

  async function start(): Promise<void> {
    const { settings } = getStoreState()
    if (current.current || !settings) return
    const service = pickSpeechService(settings)
    if (!service) return setNeedSetup(true)
    const recorder = new VoiceRecorder()
    current.current = recorder
    onStart()
    setState('starting')
    ipcClient.voicePrepare().catch(() => {}) // it only saves time later
    try {
      if (service.local && !(await isInstalled(service.model))) {
        if (recorder === current.current) setNeedSetup(true)
        return end(recorder)
      }
      if ((await ipcClient.micAccess()) === false) throw new VoiceError('denied')
      if (recorder === current.current) await recorder.start(() => void transcribe(recorder))
      if (recorder === current.current) setState('recording')
    } catch (error) {
      fail(recorder, microphoneTrouble(error))
    }
  }

  async function transcribe(recorder: VoiceRecorder | null): Promise<void> {
    if (!recorder?.recording || recorder !== current.current) return
    if (recorder.seconds() < shortest) return end(recorder)
    onSpoken()
    setState('transcribing')
    try {
      const recording = await recorder.stop()
      if (recorder === current.current) await understand(recorder, recording)
    } catch (error) {
      fail(recorder, microphoneTrouble(error))
    }
  }

  async function understand(recorder: VoiceRecorder, recording: Recording): Promise<void> {
    try {
      const text = (await ipcClient.transcribe(recording.wav, recording.seconds)).text.trim()
      if (!text && recorder === current.current) showToast(translate('没有听清，再说一次试试'))
      end(recorder, text)
    } catch (error) {
      if (recorder !== current.current) return
      offerAgain(cleanIpcError(error), recorder, recording)
      end(recorder)
    }
  }

  /**
   * Nobody wants to say ten minutes again because a service was busy, or because its key has to be looked for. The more
   * was said, the longer it can be tried again.
   */
  function offerAgain(trouble: string, recorder: VoiceRecorder, recording: Recording): void {
    const run = () => void tryAgain(trouble, recorder, recording)
    const life = clamp(recording.seconds * 10, 60, 600) * 1000
    showToast(trouble, 'error', { action: { label: translate('重试'), run }, life })
  }

  async function tryAgain(trouble: string, recorder: VoiceRecorder, recording: Recording): Promise<void> {
    if (current.current) return offerAgain(trouble, recorder, recording) // something else is being said
    current.current = recorder
    onStart()
    onSpoken()
    setState('transcribing')
    await understand(recorder, recording)
  }

  const finish = () => transcribe(current.current)
  const cancel = () => end(current.current)
  useLimit(state === 'recording', () => {
    showToast(translate('一次最多录 {0} 分钟，到这里为止的话会转成文字', longest / 60), 'info', { life: 600_000 })
    void finish()
  })
  useEffect(
    () => () => {
      current.current?.cancel()
      current.current = null
    },
    [],
  )
  return { state, recorder: current.current, needSetup, setNeedSetup, start, finish, cancel }
}

/** Whoever has already spoken doesn't want to hear then that the download had failed. */
async function isInstalled(model: string): Promise<boolean> {
  const { models, preparing } = await ipcClient.sttState()
  return preparing.includes(model) || models.some(({ id }) => id === model)
}

function useLimit(recording: boolean, finish: () => unknown): void {
  const onLimit = useEffectEvent(finish)
  useEffect(() => {
    // A timer, for a minimised window gets no frames.
    const limit = recording ? setTimeout(onLimit, longest * 1000) : undefined
    return () => clearTimeout(limit)
  }, [recording])
}

function microphoneTrouble(error: unknown): string {
  const kind = error instanceof VoiceError ? error.kind : 'failed'
  if (kind === 'denied') return translate('没有麦克风权限。请在系统设置的「隐私 → 麦克风」里允许 Tavrin 使用麦克风')
  if (kind === 'nodevice') return translate('没有找到麦克风，请检查是否已连接')
  return translate('麦克风打不开：{0}', cleanIpcError(error))
}
