/*
 * Draws the running dictation: the time, a moving row of sound levels and a hint for the current
 * state. While it is mounted it also listens for Enter and Escape on the whole window. Levels are
 * pulled from the recorder on animation frames, and only while recording; the keys are passed on
 * to the dictation's `finish` and `cancel`.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { formatMinSec } from '../../../shared/media/media-time'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { IconButton } from '../../kit/IconButton'
import { CloseIcon } from '../../kit/icons'
import type { Dictation } from './dictation'
import type { VoiceState } from './voice-input'
import type { VoiceRecorder } from './voice-recorder'
import './voice.css'

/**
 * At about fifteen samples a second, 96 bars show roughly the last six seconds.
 */
const voiceBarCount = 96

const hints: Partial<Record<VoiceState, string>> = {
  starting: '正在打开麦克风…',
  recording: '说完按 Enter 或点 ✓，Esc 取消',
  transcribing: '正在转成文字…',
}

/** Stands in the text's place while the user speaks, and until the words are there. */
export function VoiceStrip({ voice }: { voice: Dictation }) {
  const { state, isHere, recorder, cancel } = voice
  const recording = state === 'recording'
  // Passing null after the recording stops the sampling but leaves the last bars and time on show
  // while the words are awaited.
  const { bars, secs } = useLevels(recording ? recorder : null)
  useKeys(voice)
  if (!isHere) return null
  return (
    <div className={classNames('voice-strip', recording && 'recording')}>
      <span className="voice-dot" />
      <span className="num">{formatMinSec(secs)}</span>
      <span className="voice-bars">
        {bars.map((level, i) => (
          <i key={i} style={{ scale: `1 ${Math.max(0.1, level)}` }} />
        ))}
      </span>
      <span role="status" className={classNames('voice-hint ell', !recording && 'shimmer')}>
        {translate(hints[state] ?? '')}
      </span>
      <IconButton size="sm" tip={translate('取消  Esc')} onClick={cancel}>
        <CloseIcon />
      </IconButton>
    </div>
  )
}

/** Enter finishes a recording, Escape cancels. */
function useKeys({ state, takesKeys, finish, cancel }: Dictation): void {
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const finishes = event.key === 'Enter' && state === 'recording'
    // Enter also confirms a word in an input method, so keys pressed while composing are left
    // alone.
    if (event.isComposing || !takesKeys() || !(finishes || event.key === 'Escape')) return
    event.preventDefault()
    // Otherwise the same Enter or Escape would go on to the handlers of the field or the page.
    event.stopImmediatePropagation()
    if (finishes) void finish()
    else cancel()
  })
  useEffect(() => {
    // The capture phase on the window comes before handlers further down, which makes stopping the
    // event there effective.
    window.addEventListener('keydown', onKey, true)
    return () => window.removeEventListener('keydown', onKey, true)
  }, [])
}

/** The last levels and the time, fifteen times a second. Without a recorder they stay as they are. */
function useLevels(recorder: VoiceRecorder | null) {
  const [levels, setLevels] = useState({ bars: Array<number>(voiceBarCount).fill(0), secs: 0 })
  useEffect(() => {
    if (!recorder) return
    let sampledAt = 0
    let frame = requestAnimationFrame(function sample(now) {
      // Asked for before the early return below, or the first skipped frame would end the loop.
      frame = requestAnimationFrame(sample)
      if (now - sampledAt < 66) return
      sampledAt = now
      const [level, secs] = [recorder.level(), recorder.seconds()]
      setLevels(({ bars }) => ({ bars: [...bars.slice(1), level], secs }))
    })
    return () => cancelAnimationFrame(frame)
  }, [recorder])
  return levels
}
