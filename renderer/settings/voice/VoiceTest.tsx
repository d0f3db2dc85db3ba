import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { VoiceTestResult } from '../../../shared/channels/speech'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { SettingRow } from '../../kit/forms/SettingRow'
import { CheckIcon, WarningIcon } from '../../kit/icons'
import { cleanIpcError, flushSettings, ipcClient } from '../../state'

interface VoiceTestProps {
  /** Service and model. */
  choiceKey: string
  /** When it runs by itself. A service costs money: "later" waits for a change of the user's, and for a pause after it. */
  auto: 'now' | 'later' | 'never'
  ready: boolean
}

/** The result of each choice, for as long as the page lives. */
const voiceTestResults = new Map<string, VoiceTestResult>()

/** Tries the choice on a short recording. */
export function VoiceTest(props: VoiceTestProps) {
  const { running, result, run } = useVoiceTest(props)
  return (
    <SettingRow
      label={translate('能不能用')}
      hint={
        // Whoever only opens the settings has asked for no test, and a screen reader tells of none.
        <span role={running || result ? 'status' : undefined} className="voice-test">
          {running ? <Trying /> : <Outcome result={result} ready={props.ready} />}
        </span>
      }
    >
      <Button size="sm" disabled={running || !props.ready} onClick={run}>
        {translate(result ? '再试一次' : '试一下')}
      </Button>
    </SettingRow>
  )
}

function useVoiceTest({ choiceKey, auto, ready }: VoiceTestProps) {
  /** The last test. Without a result it still runs. It is shown for its own choice only. */
  const [last, setLast] = useState<{ choiceKey: string; result?: VoiceTestResult } | null>(null)
  const asked = useRef(0)
  const firstKey = useRef<string | null>(choiceKey)

  async function run(): Promise<void> {
    const number = ++asked.current
    setLast({ choiceKey })
    let result: VoiceTestResult
    try {
      await flushSettings() // the main process tries what it has been told
      result = await ipcClient.voiceTest()
      if (number === asked.current) voiceTestResults.set(choiceKey, result)
    } catch (error) {
      result = { ok: false, error: cleanIpcError(error) }
    }
    if (number === asked.current) setLast({ choiceKey, result })
  }

  const runByItself = useEffectEvent(run)
  useEffect(() => {
    if (choiceKey !== firstKey.current) firstKey.current = null
    if (!ready) {
      asked.current++
      return setLast(null)
    }
    if (voiceTestResults.has(choiceKey) || auto === 'never' || (auto === 'later' && firstKey.current !== null)) return
    const timer = setTimeout(runByItself, auto === 'now' ? 250 : 1200)
    return () => clearTimeout(timer)
  }, [choiceKey, auto, ready])

  const own = last?.choiceKey === choiceKey ? last : null
  const result = ready ? (own?.result ?? voiceTestResults.get(choiceKey)) : undefined
  return { running: own !== null && !own.result, result, run }
}

function Trying() {
  return (
    <>
      <span className="spin" />
      {translate('正在用一段录音试一下…')}
    </>
  )
}

function Outcome({ result, ready }: { result?: VoiceTestResult; ready: boolean }) {
  if (!result) return translate(ready ? '用一段录音试试这个服务能不能用' : '下载好模型后可以试一下')
  if (!result.ok) {
    return (
      <>
        <WarningIcon className="voice-failed" weight="fill" />
        <span className="voice-failed">{translate('用不了：{0}', result.error)}</span>
      </>
    )
  }
  return (
    <>
      <CheckIcon className="voice-works" weight="bold" />
      <span>
        <span className="voice-works">{translate('能用 · {0} 秒', (result.ms / 1000).toFixed(1))}</span>{' '}
        {translate('听到：「{0}」', result.text)}
      </span>
    </>
  )
}
