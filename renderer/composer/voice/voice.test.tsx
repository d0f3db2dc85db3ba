import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../../state'
import { Composer } from '../Composer'
import { changeDraft } from '../drafts'

vi.mock('../../media/sound/sound-source', () => ({
  speechForm: { rate: 16_000, channels: 1 },
  // Eight silent samples are enough: `stop` only refuses a recording that has none.
  openSound: async () => ({ duration: 1, between: async () => [new Float32Array(8)] }),
}))

/**
 * `live` tells whether the microphone was let go.
 */
class Track extends EventTarget {
  live = true
  stop() {
    this.live = false
  }
}

let main: ReturnType<typeof fakeBridge>
let tracks: Track[]
let opening: () => Promise<unknown>

beforeEach(() => {
  // Promises and animation frames stay real. `Date` has to be faked together with the timers,
  // since the length of a recording is measured by it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  main = fakeBridge({
    micAccess: () => true,
    // The blanks around the word show that the answer is trimmed.
    transcribe: () => ({ text: ' there ' }),
    sttState: () => ({ models: [{ id: 'sense-voice' }], preparing: [] }),
  })
  tracks = []
  opening = async () => {}
  const getUserMedia = async () => {
    await opening()
    const track = new Track()
    tracks.push(track)
    return { getTracks: () => [track] }
  }
  Object.defineProperty(navigator, 'mediaDevices', { configurable: true, value: { getUserMedia } })
  vi.stubGlobal(
    'AudioContext',
    class {
      createMediaStreamSource = () => ({ connect() {} })
      close() {}
    },
  )
  vi.stubGlobal(
    'AnalyserNode',
    class {
      getByteTimeDomainData() {}
    },
  )
  vi.stubGlobal(
    'MediaRecorder',
    class extends EventTarget {
      static isTypeSupported = () => true
      start() {}
      /**
       * `stop` in the recorder waits for this event and would hang without it.
       */
      stop = () => this.dispatchEvent(new Event('stop'))
    },
  )
  document.execCommand = () => false
  changeDraft('new', () => ({ text: 'Hello' }))
  const voice = { providerId: 'local', model: '', language: 'auto' } as const
  // The store outlives a test, so toasts and the open settings tab are cleared here.
  setStoreState(() => ({ settings: { ...settingsDefaults, pet: false, voice }, toasts: [], settingsTab: null }))
  render(<Composer empty />)
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/**
 * The async variant lets promises settle between timers, inside `act`, so that the drawing is up
 * to date afterwards.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const press = (key: string) => act(async () => void fireEvent.keyDown(document.body, { key }))
const field = () => document.querySelector('textarea') as HTMLTextAreaElement
/** What the user is left with. */
const outcome = () => ({
  text: field().value,
  toasts: getStoreState().toasts.map(({ text }) => text),
  busy: document.querySelector('.voice-strip') !== null || tracks.some(({ live }) => live),
})
const untouched = { text: 'Hello', toasts: [], busy: false }

async function speak(ms: number): Promise<void> {
  // The button has this label only while nothing is being recorded, so a dictation that is still
  // recording makes this fail.
  await act(async () => fireEvent.click(screen.getByLabelText('语音输入')))
  await pass(ms)
}

test.each<[string, () => Promise<unknown>, told?: string]>([
  ['Enter', () => press('Enter')],
  ['the time limit', () => pass(600_000), '一次最多录 10 分钟，到这里为止的话会转成文字'],
  ['a microphone that is pulled out', () => act(async () => tracks[0]?.dispatchEvent(new Event('ended')))],
])('%s ends the recording, and what was said is kept', async (_, end, told) => {
  await speak(1000)
  expect(screen.getByLabelText('发送')).toHaveProperty('disabled', true)
  await end()
  await pass(0)
  expect(outcome()).toEqual({ ...untouched, text: 'Hello there', toasts: told ? [told] : [] })
  expect(main.callsOf('transcribe')).toHaveLength(1)
})

test('the words go to the caret only when the field has just been left', async () => {
  // After 100 ms the caret still counts and the word lands behind "He". After 2000 ms, more than
  // the 1500 allowed, it goes to the end of the text that the first round left.
  for (const [away, text] of [
    [100, 'He therello'],
    [2000, 'He therello there'],
  ] as const) {
    act(() => field().focus())
    field().setSelectionRange(2, 2)
    act(() => field().blur())
    await pass(away)
    await speak(1000)
    await press('Enter')
    expect(field().value).toBe(text)
  }
})

test('a cancel holds at every stage: the microphone closes, and a late answer is dropped', async () => {
  let arrive = (_?: unknown) => {}
  const late = () => new Promise(resolve => (arrive = resolve))
  opening = late
  await speak(0)
  await press('Escape')
  await act(async () => arrive())
  // One track was opened although the cancel came first. It has to be closed on arrival, which
  // `busy: false` proves.
  expect([outcome(), tracks.length]).toEqual([untouched, 1])

  const { sttState } = main.answers
  main.answers.sttState = late
  await speak(0)
  await press('Escape')
  await act(async () => arrive({ models: [], preparing: [] }))
  expect(main.callsOf('micAccess')).toHaveLength(1) // nobody is asked for a microphone any more
  main.answers.sttState = sttState

  opening = async () => {}
  await speak(1000)
  await press('Escape')
  // 300 ms is under the half second that counts as speech, so even Enter sends nothing.
  await speak(300) // a slip of the hand
  await press('Enter')
  expect([outcome(), main.callsOf('transcribe')]).toEqual([untouched, []])

  main.answers.transcribe = late
  await speak(1000)
  await press('Enter')
  await press('Escape')
  await speak(1000)
  // This answers the dictation that was cancelled. The new one is still recording, hence `busy:
  // true`, and must not end with those words.
  await act(async () => arrive({ text: 'late' }))
  expect(outcome()).toEqual({ ...untouched, busy: true })
  // Unmounting in the middle of a recording has to release the microphone too.
  cleanup()
  expect(tracks.map(({ live }) => live)).not.toContain(true)
})

test('words that come late go to the chat that they were said for, and take no key from another field', async () => {
  let arrive = (_: unknown) => {}
  main.answers.transcribe = () => new Promise(resolve => (arrive = resolve))
  await speak(1000)
  await press('Enter')
  act(() => setStoreState(() => ({ currentId: 'other' })))
  expect(document.querySelector('.voice-strip')).toBeNull()
  // The strip is hidden in this chat, so Escape must not cancel the words still on their way to
  // the other one.
  await press('Escape') // it closes something there
  await act(async () => arrive({ text: 'there' }))
  expect(field().value).toBe('')
  act(() => setStoreState(() => ({ currentId: null })))
  expect(field().value).toBe('Hello there')

  await speak(1000)
  await press('Enter')
  const search = document.body.appendChild(document.createElement('input'))
  search.focus()
  await press('Escape')
  await act(async () => arrive({ text: 'Über' }))
  // The words are added without moving the focus out of the search field, and a blank is also put
  // before a letter outside ASCII.
  expect([field().value, document.activeElement]).toEqual(['Hello there Über', search])
  search.remove()
})

/**
 * The message only reaches the toast for names that have no text of their own, such as
 * `NotReadableError`.
 */
const refuse = (name: string) => () => Promise.reject(new DOMException('in use', name))

test.each<[string, () => unknown]>([
  ['没有麦克风权限', () => (main.answers.micAccess = () => false)],
  ['没有麦克风权限', () => (opening = refuse('NotAllowedError'))],
  ['没有找到麦克风', () => (opening = refuse('NotFoundError'))],
  ['麦克风打不开：in use', () => (opening = refuse('NotReadableError'))],
  ['没有听清', () => (main.answers.transcribe = () => ({ text: ' ' }))],
  ['离线识别超时了', () => (main.answers.transcribe = () => Promise.reject(new Error('离线识别超时了')))],
])('%s', async (toast, arrange) => {
  arrange()
  await speak(1000)
  await press('Enter')
  // Exactly one toast is left, the draft is as before and no microphone stays open, whichever
  // stage failed.
  expect(outcome()).toEqual({ ...untouched, toasts: [expect.stringContaining(toast)] })
})

test('nobody speaks to a model that is not installed: how to get one is told before', async () => {
  main.answers.sttState = () => ({ models: [{ id: 'whisper-base' }], preparing: [] })
  await speak(1000)
  // No track was ever made: the check for the model comes before the microphone is opened.
  expect([outcome(), tracks]).toEqual([untouched, []])
  screen.getByText(/下载一个 SenseVoice 模型/)
})

test('what was said is not lost when nobody could understand it just then', async () => {
  main.answers.transcribe = () => Promise.reject(new Error('服务忙'))
  await speak(1000)
  await press('Enter')
  main.answers.transcribe = () => ({ text: 'there' })
  await speak(1000)
  const retry = () => act(async () => getStoreState().toasts.at(-1)?.action?.run())
  // This can't run now, so it only puts up the offer again. The next `retry` takes that newer
  // toast.
  await retry() // while something else is said
  await press('Escape')
  await retry()
  expect(outcome()).toMatchObject({ text: 'Hello there', busy: false })
  // Two calls of one second each: the failed one and the retry with the same recording. The
  // attempt in between and the cancelled dictation sent nothing.
  expect(main.callsOf('transcribe').map(([, seconds]) => seconds)).toEqual([1, 1])
})
