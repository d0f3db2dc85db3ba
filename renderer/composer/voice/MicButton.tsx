/*
 * Shows one button whose icon, tip and click follow the state of the dictation, and a popover for
 * when no speech service is ready. The state lives in the `voice` object that is passed in; the
 * only thing kept here is the button's element. A click starts or finishes, and a start that finds
 * no service sets `needSetup`, which opens the popover.
 */
import { useState } from 'react'
import { pickSpeechService } from '../../../shared/speech/speech-service'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { IconButton } from '../../kit/IconButton'
import { CheckIcon, MicrophoneIcon } from '../../kit/icons'
import { Popover } from '../../kit/layers/Popover'
import { byOnePress } from '../../kit/one-press'
import { openSettings, useStore } from '../../state'
import type { VoiceInput } from './voice-input'
import './voice.css'

/** Starts a dictation and ends it. Where nobody could listen, it tells how to change that. */
export function MicButton({ voice }: { voice: VoiceInput }) {
  const { state, needSetup, setNeedSetup } = voice
  // Kept as state, not as a ref, so that the popover is drawn again once the button's element
  // exists.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  // Nothing comes out while the settings aren't loaded or no service is picked; the tip then
  // leaves the model out.
  const model = useStore(({ settings }) => settings && pickSpeechService(settings)?.model)
  const recording = state === 'recording'
  // In these two states a click could neither start nor finish anything, so the button is
  // disabled. Cancelling still works, from the strip.
  const waiting = state === 'starting' || state === 'transcribing'
  const restingTip = model ? translate('语音输入 · {0}', model) : translate('语音输入')
  const setUp = () => {
    setNeedSetup(false)
    openSettings('general:voice')
  }
  return (
    <>
      <IconButton
        ref={setAnchor}
        className="mic-btn"
        tip={recording ? translate('说完了，转成文字  Enter') : restingTip}
        aria-label={translate(recording ? '完成' : '语音输入')}
        active={recording}
        disabled={waiting}
        // By the second click of a double one, it stands where the button that stops a task was.
        onClick={byOnePress(recording ? voice.finish : voice.start)}
      >
        {waiting ? <span className="spin" /> : recording ? <CheckIcon weight="bold" /> : <MicrophoneIcon />}
      </IconButton>
      <Popover
        anchor={anchor}
        open={needSetup}
        onClose={() => setNeedSetup(false)}
        placement="top-end"
        className="voice-setup"
      >
        <b>{translate('语音输入需要一个语音识别服务')}</b>
        <p>
          {translate(
            '最省事的是「本机离线识别」：下载一个 SenseVoice 模型（约 160 MB），不用联网、不花钱。也可以在已添加的模型服务里选一个能把语音转成文字的模型，例如 OpenAI 的 gpt-transcribe、Groq 的 Whisper。',
          )}
        </p>
        <Button variant="primary" size="sm" onClick={setUp}>
          {translate('去设置')}
        </Button>
      </Popover>
    </>
  )
}
