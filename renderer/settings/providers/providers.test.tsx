/*
 * Drives ProvidersSettingsPage through the rendered screen and checks the result in the store.
 * Each test fills the store with start, renders the page, and acts as a user would; fakeBridge
 * stands in for the calls that leave the window. Several tests hold an answer back and edit the
 * service meanwhile, to show that late results neither overwrite edits nor reach a service whose
 * address has changed.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { newModelEntry } from '../../../shared/models/provider-presets'
import type { ProbeResult, ProviderEntry } from '../../../shared/models/providers'
import { settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { preloadAll } from '../../kit/on-first-use'
import { getStoreState, setStoreState } from '../../state'
import { ProvidersSettingsPage } from './ProvidersSettingsPage'

/**
 * The name doubles as the id, which is why a later test finds its record under "A|gpt-4o". Address
 * and key are both filled, so a service without models is ready for its first fetch.
 */
const service = (name: string, models: string[]): ProviderEntry => ({
  ...{ id: name, name, preset: 'custom', baseURL: 'https://service/v1', apiKey: 'key', enabled: true },
  models: models.map(id => newModelEntry(id)),
})
const providers = () => getStoreState().settings?.providers ?? []
const start = (...services: ProviderEntry[]) =>
  setStoreState(() => ({ settings: { ...settingsDefaults, providers: services }, toasts: [] }))
/**
 * Labels of the switches in the order of the page; a switch without a label is left out. The first
 * one does not belong to a model, so the tests cut it off with slice(1).
 */
const rows = () => screen.getAllByRole('switch').flatMap(row => row.getAttribute('aria-label') ?? [])
const field = (name: string) => screen.getByRole('textbox', { name })

beforeAll(preloadAll)
// Vitest takes a function returned from this hook as cleanup, so void drops whatever fakeBridge
// returns. A test that needs its own answers calls fakeBridge again.
beforeEach(() => void fakeBridge())
afterEach(cleanup)

test('a switched-off model keeps its place until the list changes; an id is added once', () => {
  start(service('A', ['one', 'two', 'three']))
  render(<ProvidersSettingsPage />)
  fireEvent.click(screen.getByRole('switch', { name: 'one' }))
  expect(rows().slice(1)).toEqual(['one', 'two', 'three'])
  const add = (id: string) => {
    fireEvent.change(field('手动添加模型 ID'), { target: { value: id } })
    fireEvent.keyDown(field('手动添加模型 ID'), { key: 'Enter' })
  }
  // The spaces are trimmed before the id is stored, so the second call meets an id that is already
  // there and only brings the toast.
  add(' four ')
  add('four')
  // Adding a model changes the list, and only now does the switched-off "one" move behind those
  // that are on.
  expect(rows().slice(1)).toEqual(['two', 'three', 'four', 'one'])
  expect(getStoreState().toasts.map(({ text }) => text)).toEqual(['这个模型已经在列表中了'])
})

test('a list that became short is shown whole, whatever it was searched for', () => {
  start(service('A', ['1', '2', '3', '4', '5', '6', '7', '8', 'nine']))
  render(<ProvidersSettingsPage />)
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'nine' } })
  expect(rows().slice(1)).toEqual(['nine'])
  // The search has left one row, so just one button matches; getByRole would throw on several.
  fireEvent.click(screen.getByRole('button', { name: /^移除/ }))
  expect(rows().slice(1)).toHaveLength(8)
})

test('address and key are enough: the models come by themselves, beside what was typed meanwhile', async () => {
  let answer = (_: object[]) => {}
  // The promise's function runs when the page calls listModels, and only then does answer become
  // the real resolve. Before that, calling it does nothing.
  fakeBridge({ listModels: () => new Promise(resolve => (answer = resolve)) })
  start({ ...service('A', []), apiKey: '' })
  render(<ProvidersSettingsPage />)
  fireEvent.change(screen.getByPlaceholderText('sk-…'), { target: { value: ' secret ' } })
  fireEvent.blur(screen.getByPlaceholderText('sk-…'))
  fireEvent.change(field('名称'), { target: { value: 'Renamed' } })
  await act(async () => answer([{ id: 'gpt-4o' }]))
  // One model listed for a service that had none is within the limit of fewModels, so it starts
  // switched on.
  await waitFor(() => expect(providers()[0]?.models).toEqual([{ id: 'gpt-4o', enabled: true, vision: true }]))
  expect(providers()[0]).toMatchObject({ name: 'Renamed', apiKey: 'secret' })
})

test('models of an address that was corrected meanwhile stay out', async () => {
  let answer = (_: object[]) => {}
  // This promise is made at once, so the request to the first address stays open until the test
  // answers it, while the second address answers immediately.
  const late = new Promise(resolve => (answer = resolve))
  fakeBridge({
    listModels: ({ baseURL }: ProviderEntry) => (baseURL === 'https://service/v1' ? late : [{ id: 'right' }]),
  })
  start(service('A', []))
  render(<ProvidersSettingsPage />)
  fireEvent.blur(field('API 地址'))
  fireEvent.change(field('API 地址'), { target: { value: 'https://other/v1' } })
  await act(async () => fireEvent.blur(field('API 地址')))
  // The old address answers last, after the new one's models are in, so a merge that did not
  // compare addresses would add "wrong" here.
  await act(async () => answer([{ id: 'wrong' }]))
  expect(providers()[0]?.models.map(({ id }) => id)).toEqual(['right'])
})

test('what fails late at an address that was corrected meanwhile is not told of the new one', async () => {
  let fail = (_: Error) => {}
  const late = new Promise((_, reject) => (fail = reject))
  fakeBridge({
    listModels: ({ baseURL }: ProviderEntry) => (baseURL === 'https://service/v1' ? late : [{ id: 'right' }]),
  })
  start(service('A', []))
  render(<ProvidersSettingsPage />)
  fireEvent.blur(field('API 地址'))
  // Blur and check both begin at the old address and are repeated at the corrected one before the
  // old request is made to fail.
  fireEvent.click(screen.getByText('检查连接'))
  fireEvent.change(field('API 地址'), { target: { value: 'https://other/v1' } })
  await act(async () => fireEvent.blur(field('API 地址')))
  await act(async () => fireEvent.click(screen.getByText('检查连接')))
  await act(async () => fail(new Error('too late')))
  expect(screen.getByText(/^连接成功/)).toBeDefined()
  // Comparing the whole list of kinds also proves that the late failure added no toast of its own.
  expect(getStoreState().toasts.map(({ kind }) => kind)).toEqual(['success'])
})

test('what a check finds corrects what was guessed', async () => {
  const found: ProbeResult = {
    ...{ at: 1, model: 'gpt-4o', format: 'openai', ms: 900, other: 'unknown' },
    ...{ chat: 'ok', vision: 'no', thinking: 'no', notes: { vision: 'said: blue' } },
  }
  fakeBridge({ probeProvider: () => found })
  start(service('A', ['gpt-4o']))
  render(<ProvidersSettingsPage />)
  await act(async () => fireEvent.click(screen.getByText('检测功能')))
  expect(providers()[0]).toMatchObject({ probe: found, models: [{ id: 'gpt-4o', vision: false }] })
  // A "no" for thinking is recorded in the thinking settings, under service id and model id, and
  // not on the model entry.
  expect(getStoreState().settings?.thinking.rejected).toHaveProperty('A|gpt-4o')
  expect(screen.getByText('识图').dataset.tip).toBe('不支持 · said: blue')

  let answer = (_: ProbeResult) => {}
  fakeBridge({ probeProvider: () => new Promise(resolve => (answer = resolve)) })
  fireEvent.click(screen.getByText('检测功能'))
  fireEvent.change(field('API 地址'), { target: { value: 'https://other/v1' } })
  // The second result says that vision works, but it was asked of the former address. The first
  // probe and the model's vision flag must both stay.
  await act(async () => answer({ ...found, at: 2, vision: 'ok' }))
  expect(providers()[0]).toMatchObject({ probe: { at: 1 }, models: [{ vision: false }] })
})

test('a window of one’s own counts from 1000 tokens on, and may begin like a usual one', () => {
  start(service('A', ['some-model']))
  render(<ProvidersSettingsPage />)
  fireEvent.click(screen.getByRole('button', { name: '128K' }))
  // Each value is typed in turn and the stored window read right after it: 999 leaves none, 1000
  // is the smallest that is kept.
  const windows = ['999', '1000', '200000', '2000000'].map(value => {
    fireEvent.change(field('上下文窗口'), { target: { value } })
    return providers()[0]?.models[0]?.context
  })
  expect(windows).toEqual([undefined, 1000, 200_000, 2_000_000])
  expect(field('上下文窗口')).toHaveProperty('value', '2000000')
  fireEvent.click(screen.getByRole('radio', { name: /^自动/ }))
  // Going back to automatic must leave the entry equal to a fresh one, with no window of its own.
  expect(providers()[0]?.models).toEqual([newModelEntry('some-model')])
})

test('the address of the page chooses a service; there is only one local engine', async () => {
  start(service('A', []), { ...service('Engine', []), preset: 'kilnor' }, service('B', []))
  const { rerender } = render(<ProvidersSettingsPage detail="B" />)
  const name = () => (field('名称') as HTMLInputElement).value
  expect(name()).toBe('B')
  fireEvent.click(screen.getByRole('button', { name: '添加服务' }))
  fireEvent.click(screen.getByRole('menuitem', { name: /^Kilnor/ }))
  // Choosing the local engine again opens the one that exists: the count stays at three.
  expect([name(), providers().length]).toEqual(['Engine', 3])
  // Without a detail the page keeps the service chosen last; a new detail then moves it to
  // another.
  rerender(<ProvidersSettingsPage />)
  expect(name()).toBe('Engine')
  rerender(<ProvidersSettingsPage detail="A" />)
  expect(name()).toBe('A')
})
