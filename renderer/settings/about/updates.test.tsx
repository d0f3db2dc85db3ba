/*
 * Checks the update section against states put straight into the store, with a fake bridge in
 * place of the main process. It covers the words and button for each phase, the effect of the
 * automatic setting, and the question asked before a restart.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { settingsDefaults } from '../../../shared/settings/settings'
import type { UpdateState } from '../../../shared/updates'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../../state'
import { UpdateSection } from './UpdateSection'

afterEach(cleanup)

/**
 * Fields given by a case override the defaults. A null update stays null, which tests the state
 * before anything is known; streaming stands for answers being written, by key.
 */
function show(update: Partial<UpdateState> | null, streaming: Record<string, string> = {}) {
  setStoreState(() => ({
    settings: settingsDefaults,
    info: { version: '1.0' } as never,
    update: update && { phase: 'idle', current: '1.0', version: '1.1', ...update },
    streaming,
  }))
  render(<UpdateSection />)
}

const megabyte = 1024 ** 2
// textContent joins label, hint and button without spaces, so "1.10%" is version 1.1 followed by
// 0%, and "1.125%" is 1.1 followed by 25%, from 3 of 12 MB.
test.each<[Partial<UpdateState> | null, RegExp]>([
  [null, /^当前版本 1\.0检查更新$/],
  [{ error: 'offline' }, /^当前版本 1\.0上次没能检查：offline检查更新$/],
  [{ phase: 'downloading' }, /^正在下载 1\.10% · 0 B \/ 0 B$/],
  [{ phase: 'downloading', received: 3 * megabyte, total: 12 * megabyte }, /1\.125% · 3\.0 MB \/ 12\.0 MB$/],
  [{ phase: 'available', page: 'https://a.test' }, /^有新版本 1\.1这台电脑.*去下载$/],
])('what the first row says and offers for %j', (update, words) => {
  fakeBridge()
  show(update)
  expect(document.querySelector('.update-status')?.textContent).toMatch(words)
})

test('what is ready goes in at the end of the program only while updates are automatic', () => {
  fakeBridge()
  show({ phase: 'ready' })
  const hint = () => document.querySelector('.update-status')?.textContent
  expect(hint()).toContain('下次退出时会自动装好')
  // Changes the setting under the mounted section, so the hint must follow the store without a new
  // render call.
  act(() => setStoreState(() => ({ settings: { ...settingsDefaults, update: { auto: false } } })))
  expect(hint()).toContain('就能用上。')
})

test('a restart asks first while answers are written, and tells when it can’t begin', async () => {
  const { callsOf } = fakeBridge({ updateInstall: () => ({ ok: false }) })
  // Two entries are being written, which is the number the question has to name.
  show({ phase: 'ready' }, { one: 'a', other: 'b' })
  const restart = async (yes: boolean) => {
    fireEvent.click(screen.getByRole('button', { name: '重启更新' }))
    expect(getStoreState().confirm?.message).toContain('还有 2 个任务')
    await act(async () => getStoreState().confirm?.resolve(yes))
  }
  await restart(false)
  // Declining must leave the bridge untouched. Only the second round reaches updateInstall, whose
  // answer of ok: false has to end in a toast.
  expect(callsOf('updateInstall')).toEqual([])
  await restart(true)
  expect(getStoreState().toasts).toMatchObject([{ kind: 'error', text: '没能开始更新，稍后再试' }])
})
