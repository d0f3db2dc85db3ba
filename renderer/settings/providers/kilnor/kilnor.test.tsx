/*
 * Tests the install plan as a plain function, the editor by way of a fake main process, and the
 * download rate as a hook by itself. The editor tests set a state, let the main process announce
 * it and read the texts and buttons on screen, so they cover the cards together with the store.
 * Small base objects describe the computer, the engine and a job, and each case overrides only
 * what it is about.
 */
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { KilnorCheckResult, KilnorInstallJob, KilnorState } from '../../../../shared/models/kilnor'
import { findQuantization } from '../../../../shared/models/kilnor'
import { settingsDefaults } from '../../../../shared/settings/settings'
import { fakeBridge } from '../../../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../../../state'
import { followKilnor } from '../../../state/models/kilnor'
import { planInstall } from './install-plan'
import { KilnorProviderEditor } from './KilnorProviderEditor'
import { useDownloadRate } from './use-download-rate'

const check: KilnorCheckResult = {
  ...{ platform: 'linux', gpu: null, ramGB: 64, recommended: 'IQ2_XS', problems: [] },
  ...{ root: '/big/Kilnor', freeGB: 500, have: {}, extraHave: 0 },
}
const none: KilnorState = { installed: false, phase: 'none' }
/**
 * The model and family are those of the size that the plan is tested with, so it counts as the one
 * in use.
 */
const installed: KilnorState = {
  ...{ installed: true, phase: 'stopped', root: check.root, version: 'v1', port: 8080 },
  ...{ model: 'IQ2_XS', family: 'qwen', modelName: 'first', projection: 'on' },
}
/**
 * Folder, model and family differ from those of the check, so a lost or replaced option would show
 * in the recorded calls.
 */
const options = {
  root: '/other',
  model: 'IQ1_M',
  family: 'coder',
  images: false,
  context: 65_536,
  source: 'fastest',
} as const
/**
 * Without a step number the setup stands at its first step, the third in the list.
 */
const job: KilnorInstallJob = { stage: 'setup', startedAt: 1, running: false, update: false, options }

/** The editor, with a main process whose state the test sets. */
async function open(first: KilnorState) {
  // The bridge reads this variable at each call, so a later query gets the state that was set
  // last.
  let state = first
  const main = fakeBridge({
    kilnorState: () => state,
    kilnorCheck: (root = check.root) => ({ ...check, root }),
    kilnorInstall: () => true,
  })
  // The store lives as long as the module, so what an earlier test left in it has to go before the
  // editor is drawn.
  setStoreState(() => ({ settings: settingsDefaults, kilnor: null }))
  followKilnor()
  const provider = { id: 'k', name: 'Kilnor', preset: 'kilnor', baseURL: '', apiKey: '', enabled: true, models: [] }
  // The async `act` waits for the state that the editor asks for on opening.
  await act(async () => void render(<KilnorProviderEditor provider={provider} />))
  // Both halves are needed: the event brings the new state to the store, and the variable keeps a
  // later query from bringing back the old one.
  const become = (next: KilnorState) => {
    state = next
    return act(async () => main.tell('onKilnorChanged', next))
  }
  return { main, become }
}

const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })))
/**
 * Given in the order of the document, which the comparisons below rely on.
 */
const buttons = () => screen.getAllByRole('button').map(button => button.textContent)

// Real timers come back here and not at the end of the last test, so that they do even if it
// fails.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

// Each row holds what the check found, the engine's state, whether the install is possible, and
// parts of the note and of the space text. An empty part matches whatever stands there. The plain
// case needs 78 GB, 75 to download and 3 to work with, so 77 free ones are just too few.
test.each<[Partial<KilnorCheckResult>, KilnorState, boolean, string, string]>([
  [{}, none, true, '约 75 GB；', '要约 78 GB'],
  [
    { have: { 'qwen:IQ2_XS': 60.5 }, extraHave: 7 },
    none,
    true,
    '还要下约 8 GB，已有的 61 GB',
    '要约 11 GB；已有 61 GB',
  ],
  [{ have: { 'qwen:IQ2_XS': 68 }, extraHave: 6.5 }, none, true, '不用重新下载', '要约 4 GB'],
  [{ freeGB: 77 }, none, false, '换一个空间够的盘', '不够（要约 78 GB）'],
  [{ problems: [{ text: '', blocking: false }] }, none, true, '约 75 GB', ''],
  [{ problems: [{ text: '', blocking: true }], freeGB: 1 }, none, false, '先解决上面标出的问题', ''],
  [{ pathProblem: 'not this one' }, none, false, '只有英文', 'not this one'],
  [{ ramGB: 45 }, none, false, '', ''],
  [{}, installed, false, '现在用的就是这个大小', ''],
  [{}, { ...installed, phase: 'error' }, true, '', ''],
])('what an install takes: %j', (found, state, possible, note, space) => {
  const size = findQuantization('IQ2_XS')
  expect(size && planInstall(size, { ...check, ...found }, state)).toMatchObject({
    possible,
    note: expect.stringContaining(note),
    space: { text: expect.stringContaining(space) },
  })
})

test('the installed engine is a service with one model, which the default model follows', async () => {
  const { become } = await open(installed)
  const settings = () => getStoreState().settings ?? settingsDefaults
  expect(settings().providers).toMatchObject([
    { id: 'kilnor', baseURL: 'http://127.0.0.1:8080/v1', models: [{ id: 'first', vision: true }] },
  ])
  // The default model has to point at the engine before its name changes, or there would be
  // nothing to follow.
  setStoreState(() => ({ settings: { ...settings(), defaultModel: { providerId: 'kilnor', model: 'first' } } }))
  await become({ ...installed, modelName: 'second', context: 131_072, images: false })
  const learned = settings()
  expect(learned.providers[0]?.models).toEqual([
    { id: 'second', enabled: true, vision: false, caps: { context: 131_072 } },
  ])
  expect(learned.defaultModel?.model).toBe('second')
  // A state that no longer tells context and images must not wipe out what was learned; `toBe`
  // also demands that the settings object wasn't replaced.
  await become({ ...installed, modelName: 'second' })
  expect(settings()).toBe(learned)
})

test('an install that broke off goes on as it was, or with other choices', async () => {
  const { main, become } = await open({ ...none, job: { ...job, stopped: true, error: 'cut off' } })
  expect(screen.getByRole('listitem', { current: 'step' }).textContent).toBe('检查电脑')
  expect(buttons()).toEqual(['继续', '改选项', '删除此服务'])
  await press('继续')
  await press('改选项')
  expect(screen.getByRole('radio', { checked: true }).parentElement?.textContent).toContain('Coder')
  // The pattern allows for a space between name and tag or none. With 64 GB this size is tight but
  // can still be chosen.
  fireEvent.click(screen.getByRole('radio', { name: /IQ3_S内存偏紧|IQ3_S 内存偏紧/ }))
  await press('安装')
  await act(async () => getStoreState().confirm?.resolve(true))
  // The first call repeats the broken-off job unchanged. The second differs only in model and
  // family, so folder, images and context were carried over into the form.
  expect(main.callsOf('kilnorInstall')).toEqual([[options], [{ ...options, model: 'IQ3_S', family: 'qwen' }]])
  // The new start time brings the job back although the earlier one was put aside, and step 9 is
  // held at the last step.
  await become({ ...none, job: { ...job, startedAt: 2, step: 9, error: 'again' } })
  expect(screen.getByRole('listitem', { current: 'step' }).textContent).toBe('写启动设置')
  expect(buttons()).toContain('安装日志')
})

test('the status card offers what fits the engine’s state, and comes back after a change of size', async () => {
  const { main, become } = await open({ ...installed, phase: 'idle', loadError: 'no memory' })
  expect(screen.queryByText('no memory')).not.toBeNull()
  expect(buttons().slice(0, 2)).toEqual(['现在加载', '关掉 Kilnor'])
  // An engine that the user started has no stop button, so the idle time follows the unload button
  // directly. The missing vector puts the update button where the switch would be.
  await become({ ...installed, phase: 'ready', own: true, loadError: 'no memory', projection: 'missing' })
  expect(screen.queryByText('no memory')).toBeNull()
  expect(buttons().slice(0, 3)).toEqual(['卸载模型', '30 分钟', '现在更新'])
  await become({ ...installed, latest: 'v2', job: { ...job, update: true, error: 'no network' } })
  expect(screen.queryByText('更新没有完成：no network')).not.toBeNull()
  await become({ ...installed, job: { ...job, error: 'disk full' } })
  expect(screen.queryByText(/Coder.*安装没有完成/)).not.toBeNull()
  await press('再试一次')
  expect(main.callsOf('kilnorInstall')).toEqual([[options]])

  await press('换一个大小')
  await become({ ...installed, phase: 'installing', job: { ...job, running: true } })
  expect(screen.queryByText('正在换成 Coder')).not.toBeNull()
  // The next press works only if the finished job has brought the status card back. The choices
  // then have to stay open although the job still says `done`.
  await become({ ...installed, job: { ...job, stage: 'done' } })
  await press('换一个大小')
  expect(buttons()).toContain('不换了')
})

test('the rate follows the last quarter of a minute, and starts over with the next file', () => {
  vi.useFakeTimers()
  const { result, rerender } = renderHook(bytes => useDownloadRate(bytes, 1e9), { initialProps: 0 })
  const after = (seconds: number, bytes: number) => {
    vi.advanceTimersByTime(seconds * 1000)
    rerender(bytes)
    return result.current
  }
  // The first reading comes too early for a rate. The jump from 1400 to 6400 bytes in 10 seconds
  // gives 500, where an average since the start would give about 267. Fewer bytes than before mean
  // another file, so the rate is unknown again.
  expect([after(2, 200), after(2, 400), after(10, 1400), after(10, 6400), after(1, 5)]).toEqual([
    undefined,
    100,
    100,
    500,
    undefined,
  ])
})
