/*
 * Drives the whole catalogue screen against a fake bridge and checks the drafts that are sent, the
 * state of the controls and the toasts. Each test opens the screen with its own answers laid over
 * the default ones, then clicks through the helpers, which wait for React to settle. Several
 * answers are promises kept open on purpose, so that a test decides when a save ends and what has
 * happened before it does.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { CatalogDraft, RelayCatalog, RelayModel } from '../../../shared/account/relay-catalog'
import { fakeBridge } from '../../../tests/fake-bridge'
import type { Answers } from '../../../tests/page-bridge'
import { getStoreState, setStoreState } from '../../state'
import { RelayCatalogTab } from './RelayCatalogTab'

// Without it the screen of an earlier test would stay in the document, and queries by role would
// find its buttons too.
afterEach(cleanup)

/**
 * The given fields are spread last and win over the defaults. A model belongs to alpha unless a
 * test says otherwise.
 */
const model = (id: string, fields: Partial<RelayModel> = {}): RelayModel => ({
  ...{ id, name: id, upstream: 'alpha', context: 1000, vision: false, thinking: false, cachedRatio: 1 },
  ...{ tiers: [{ upTo: 1e8, in: 1, out: 2 }], enabled: true, available: true, ...fields },
})
/**
 * Later expectations count on this make-up: alpha has two models, beta has one that is already
 * gone, and that makes three in all.
 */
const catalog: RelayCatalog = {
  multiplier: 2,
  upstreams: [
    {
      id: 'alpha',
      name: 'Alpha',
      base: 'https://alpha.test',
      currency: 'cny',
      key: { source: 'console', tail: 'abcd' },
    },
    { id: 'beta', name: 'Beta', base: 'https://beta.test', currency: 'cny' },
  ],
  models: [model('one'), model('two'), model('three', { upstream: 'beta', gone: { since: 1 } })],
  custom: true,
  envKeys: ['A_API_KEY'],
}

async function open(answers: Answers) {
  // The store outlives a single test, so toasts left by an earlier one are cleared before anything
  // is rendered.
  setStoreState(() => ({ toasts: [] }))
  const main = fakeBridge({ adminCatalog: () => catalog, adminSaveCatalog: () => catalog, ...answers })
  await act(async () => void render(<RelayCatalogTab />))
  // The drafts are read from the bridge at each call, so sent() also includes saves made after the
  // screen was opened. Flattening works because each save passes one draft.
  return { main, sent: () => main.callsOf('adminSaveCatalog').flat() as CatalogDraft[] }
}

/**
 * The async act lets promises that are ready settle before the test goes on. An undefined element,
 * as an index may give, is passed over without a click.
 */
const click = (element: Element | undefined) => act(async () => element && fireEvent.click(element))
/**
 * Several dialogs can be in the document at once, and the last one is taken.
 */
const dialog = () => within(screen.getAllByRole('dialog').at(-1) as HTMLElement)
const press = (name: string | RegExp) => click(dialog().getByRole('button', { name }))
const toasts = () => getStoreState().toasts.map(({ kind, text }) => `${kind}: ${text}`)

test('switches move at once, none undoes another, and one that is refused moves back', async () => {
  // Each save puts a function here that settles it: true refuses, false accepts. The answer is the
  // catalogue with the draft laid over it.
  const waiting: ((refused: boolean) => void)[] = []
  const { sent } = await open({
    adminSaveCatalog: (draft: CatalogDraft) =>
      new Promise((answer, fail) =>
        waiting.push(refused => (refused ? fail(new Error('不行')) : answer({ ...catalog, ...draft }))),
      ),
  })
  const states = () => screen.getAllByRole('switch').map(one => one.getAttribute('aria-checked') === 'true')
  for (const one of screen.getAllByRole('switch')) await click(one)
  // No save has been answered yet, so this shows that the switches move ahead of the service.
  expect(states()).toEqual([false, false, false])
  // Answers one save at a time, each in its own act, so that a save waiting for the one before it
  // can be sent before the next round.
  for (const refused of [false, true, false]) await act(async () => waiting.shift()?.(refused))
  expect(states()).toEqual([false, true, false])
  // The third draft has the second model enabled again. It must have been put together after the
  // second save was refused, not from what the switches showed when they were clicked.
  expect(sent()[2]?.models.map(({ enabled }) => enabled)).toEqual([false, true, false])
  expect(toasts()).toEqual(['success: 「one」已下架', 'error: 不行', 'success: 「three」已下架'])
})

test('a check tells which models have gone and which are back', async () => {
  // Models one and two go missing in the answer, while three, gone in the starting catalogue,
  // comes back without the mark. That makes two gone and one back in the toast.
  const gone = { gone: { since: 2 } }
  await open({
    adminCheckCatalog: () => ({ ...catalog, models: [model('one', gone), model('two', gone), model('three')] }),
  })
  await click(screen.getByText('检查上游'))
  expect(toasts()).toEqual(['error: 2 个模型上游已下架，已停售；1 个模型上游又有了，已恢复'])
})

test('an upstream keeps its key until it gets another, and takes its models with it when it is deleted', async () => {
  const { main, sent } = await open({ upstreamModels: () => ({ ok: true, models: ['one'] }) })
  const edit = () => click(screen.getAllByRole('button', { name: '编辑' })[0])
  await edit()
  await click(dialog().getByRole('switch'))
  await press('检查连接')
  // No key was typed, so the request names the upstream by id and address and carries no key.
  expect(main.callsOf('upstreamModels')).toEqual([[{ id: 'alpha', base: 'https://alpha.test' }]])
  screen.getByText(/有 1 个模型，但列表里没有 Claude 模型/)
  await press('保存')
  await edit()
  await click(screen.getByRole('radio', { name: '用 GitHub 机密' }))
  await press('保存')
  // The first save has no entry for alpha among the keys, which is how a stored key is left alone.
  // Choosing a secret from the environment sends an entry for it along with the name of the
  // variable.
  expect(sent().map(({ keys, upstreams }) => [keys, upstreams[0]?.keyEnv])).toEqual([
    [{}, undefined],
    [{ alpha: '' }, 'A_API_KEY'],
  ])

  await edit()
  await press('删除')
  expect(getStoreState().confirm?.message).toContain('2 个模型')
  // The question is answered through the store, without its dialog being clicked.
  await act(async () => getStoreState().confirm?.resolve(true))
  // toMatchObject wants arrays of equal length, so this also proves that alpha and both of its
  // models are gone from the draft.
  expect(sent()[2]).toMatchObject({ upstreams: [{ id: 'beta' }], models: [{ id: 'three' }] })
})

test('a slow save leaves the editor alone that was opened after it', async () => {
  // Stands in until the save is made, when it is replaced by the function that resolves that save.
  let answer = (_: RelayCatalog) => {}
  await open({ adminSaveCatalog: () => new Promise(late => (answer = late)) })
  await click(screen.getByRole('button', { name: /^one/ }))
  await press('保存')
  await press('取消')
  await click(screen.getByRole('button', { name: /^two/ }))
  // The save of the first model ends only now, with the editor of the second one open.
  await act(async () => answer(catalog))
  expect(toasts()).toEqual(['success: 已保存'])
  // A dialog may still be in the document while it closes, so its presence proves little; the
  // class on its root is what is checked.
  expect(screen.getAllByRole('dialog').at(-1)?.closest('.modal-root')?.className).toContain('in')
})

test('without a list, models are added by name; two of the same id are told apart', async () => {
  const { sent } = await open({ upstreamModels: () => ({ ok: false, message: 'timeout' }) })
  await click(screen.getAllByText('添加模型')[0])
  screen.getByText('拉取不到它的模型列表：等了 15 秒没有回应')
  // The first name has its blank turned into a hyphen and then collides with the second, which
  // gets the upstream appended to its id. The name with a control character is not taken, so the
  // button speaks of two models.
  for (const value of ['a b', 'a-b', 'bell\u0007']) {
    fireEvent.change(screen.getByLabelText('列表里没有？输入模型名'), { target: { value } })
    await press('加入')
  }
  for (const cost of ['输入成本', '输出成本']) {
    // Checked before each round of filling: with no costs at all, and again with only the input
    // costs, the models cannot be added.
    expect(dialog().getByText('上架 2 个模型')).toHaveProperty('disabled', true)
    for (const field of screen.getAllByLabelText(cost)) fireEvent.change(field, { target: { value: '1' } })
  }
  await press('上架 2 个模型')
  // The first three models of the draft are the ones that were there before.
  expect(sent()[0]?.models.slice(3)).toMatchObject([
    { id: 'a-b', upstreamModel: 'a b', context: 128_000 },
    { id: 'a-b@alpha', upstreamModel: 'a-b' },
  ])
})
