/*
 * Drives the watchdog with fake timers and reads the progress events it leaves on a fabricated
 * call. `watch` steps through a wait second by second for the cases where nothing has come yet.
 * The later tests change `loading` and `result` by hand, because the watchdog reads both anew at
 * each tick.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ModelCall } from '../../models/model-call'
import { callWith, toolsNamed } from '../../models/model-call.fixture'
import { startQuietWatchdog } from './quiet-watchdog'

// Vitest fakes `Date` along with the intervals, so the elapsed time and the ticks advance
// together.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Seconds at which the status line changed, and the first words of its advice. */
function watch(seconds: number, options: { isLocal: boolean }, more: Partial<ModelCall> = {}, connectAfter = 1) {
  const call = callWith('', {}, more)
  const watchdog = startQuietWatchdog(call, options)
  const told: (number | string)[][] = []
  for (let second = 1; second <= seconds; second++) {
    // Connecting comes before the clock moves, so the tick of that same second sees it. With
    // `connectAfter` beyond `seconds` the service never connects.
    if (second === connectAfter) watchdog.connected()
    vi.advanceTimersByTime(1000)
    for (const event of call.events.splice(0)) {
      if (event.type === 'progress') told.push([second, event.label, ...(event.hint ? [event.hint.slice(0, 6)] : [])])
    }
  }
  watchdog.stop()
  return told
}

const deep = { effort: 'high' as const, body: {} }

// The numbers are seconds. Online, slides or deep thought double the wait for advice from 45 to
// 90; a local model keeps 45 even when it thinks deeply.
test.each([
  ['an online model', { isLocal: false }, {}, [4, 45, '可能是服务商']],
  ['one that thinks deeply', { isLocal: false }, { think: deep }, [4, 90, '思考深度设得']],
  ['one that writes slides', { isLocal: false }, { tools: toolsNamed('make_slides') }, [4, 90, '模型可能正在']],
  ['a local model', { isLocal: true }, { think: deep }, [4, 45, '本地模型第一']],
  ['a local model with tools', { isLocal: true }, { tools: toolsNamed('look') }, [4, 45, '本地模型带着']],
] satisfies [string, { isLocal: boolean }, Partial<ModelCall>, [number, number, string]][])(
  'the user learns what %s is doing',
  (_, options, more, [label, hint, advice]) => {
    // Two entries in 120 seconds also prove that neither message is repeated.
    expect(watch(120, options, more)).toEqual([
      [label, '已连上，模型正在生成'],
      [hint, '已连上，模型正在生成', advice],
    ])
  },
)

test('a service that does not even answer', () => {
  // The label at 4 seconds needs a connection, so the advice at 45 is the first thing said.
  expect(watch(60, { isLocal: false }, {}, 100)).toEqual([[45, '正在连接模型', '可能是服务商']])
})

test('nothing is said while a model loads, nor right after it has begun', () => {
  const call = callWith('', {})
  const loading = { loading: true }
  startQuietWatchdog(call, { isLocal: true, loading }).connected()
  vi.advanceTimersByTime(60_000)
  loading.loading = false
  call.result.emitted = true
  // Ticks during loading return before silence is counted. So 30 seconds count here, not 90, which
  // is below the 45 that make a break.
  vi.advanceTimersByTime(30_000)
  expect(call.events).toEqual([])
})

test('a silence after the first words is told, and ends what nobody watches', () => {
  const call = callWith('', {})
  const giveUp = vi.fn()
  startQuietWatchdog(call, { isLocal: false, giveUp })
  call.result.emitted = true
  // A new `heardAt` resets the silence at the first tick, so `hear(40)` reaches 39 seconds and
  // `hear(1190)` reaches 1189, just short of the 1200 at which the watchdog gives up.
  const hear = (seconds: number) => {
    call.result.heardAt = Date.now()
    vi.advanceTimersByTime(seconds * 1000)
    return call.events.splice(0)
  }
  expect(hear(40)).toEqual([])
  // The break is reported at 45 seconds and not again in the remaining time, because `stalled`
  // stays set until something is heard.
  expect(hear(600)).toMatchObject([{ type: 'progress', stage: 'stalled' }])
  expect(hear(1190)).toHaveLength(1)
  expect(giveUp).not.toHaveBeenCalled()
  vi.advanceTimersByTime(20_000)
  expect(giveUp.mock.calls[0]?.[0]).toMatchObject({ message: '模型服务 20 分钟没有任何动静' })
})
