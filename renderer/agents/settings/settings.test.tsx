/*
 * Drives the agents settings page as a user would, against a faked main process and the real
 * store. showPage sets the bridge's answers, fills the store and renders; the tests then click and
 * type by visible text, and check the stored settings or the calls that the bridge recorded.
 * Replacing entries of main.answers halfway through a test stands for a file that changed or a
 * save that now succeeds. The store outlives each test, so showPage has to set settings and toasts
 * anew.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { AgentKindEntry } from '../../../shared/agents'
import { type Settings, settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import type { Answers } from '../../../tests/page-bridge'
import { getStoreState, setStoreState } from '../../state'
import { AgentsSettingsPage } from './AgentsSettingsPage'

// Without this, the pages of earlier tests would stay in the document and a search by text could
// find two matches.
afterEach(cleanup)

const service = (id: string, baseURL: string, models: string[]) => ({
  id,
  name: id,
  preset: 'custom',
  baseURL,
  apiKey: '',
  enabled: true,
  models: models.map(id => ({ id, enabled: true, vision: false })),
})
/**
 * Only 'quick' can be offered to agents: 'dall-e-3' makes images and 'near' runs on this computer.
 */
const providers = [
  service('far', 'https://far.test', ['quick', 'dall-e-3']),
  service('near', 'http://localhost', ['own']),
]

function showPage(answers: Answers, agents: Settings['agents'] = {}) {
  const main = fakeBridge(answers)
  setStoreState(() => ({ settings: { ...settingsDefaults, providers, agents }, toasts: [] }))
  render(<AgentsSettingsPage />)
  return main
}

/**
 * Waits for the text, since lists arrive asynchronously. The next helper doesn't wait, so its
 * field must already be on the page.
 */
const click = async (text: string) => fireEvent.click(await screen.findByText(text))
const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })

/**
 * Neither the tool 'mcp__git__log' nor the model is among the editor's choices, so both show
 * whether saving loses what it can't offer.
 */
const own: AgentKindEntry = {
  name: 'reviewer',
  source: 'tavrin',
  file: '/own/reviewer.md',
  description: 'Reviews',
  prompt: 'Be strict.',
  tools: ['Read', 'mcp__git__log'],
  model: 'vendor/unknown',
}

test('agents get only chat models of online services; a stored one that is not among them reads as none', async () => {
  showPage({}, { model: { providerId: 'near', model: 'own' } })
  // The stored model belongs to the local service, so the control shows the default text instead.
  await click('和对话一样')
  // 'quickfar' is the label 'quick' and the provider's name 'far', run together by textContent.
  expect(screen.getAllByRole('menuitemradio').map(({ textContent }) => textContent)).toEqual(['和对话一样', 'quickfar'])
  await click('quick')
  await click('5')
  expect(getStoreState().settings?.agents).toEqual({ model: { providerId: 'far', model: 'quick' }, depth: 5 })
})

test('saving a kind keeps the model and the tools that the editor does not offer; a refusal keeps the form', async () => {
  const main = showPage({ agentKinds: () => [own], saveAgent: () => Promise.reject(new Error('that name is taken')) })
  await click('reviewer')
  // 'Read' was chosen, so this click takes it away; the next one adds 'Edit' at the end.
  await click('读文件')
  await click('改文件')
  // The letter and the last digit are dropped on the way: the call below expects 1234.
  type('最多几步', '1a2345')
  type('名称', ' ')
  expect(screen.getByText<HTMLButtonElement>('保存').disabled).toBe(true)
  type('名称', ' fork ')
  await click('保存')
  await waitFor(() => expect(getStoreState().toasts).toMatchObject([{ kind: 'error', text: 'that name is taken' }]))
  // A draft has no source, so it is taken out before comparing.
  const { source: _, ...kept } = own
  expect(main.callsOf('saveAgent')).toEqual([
    [{ ...kept, name: 'fork', tools: ['mcp__git__log', 'Edit'], maxTurns: 1234 }],
  ])

  // Saves the same form again, now with success. The list is then asked for anew and the renamed
  // kind appears closed.
  Object.assign(main.answers, { saveAgent: () => own, agentKinds: () => [{ ...own, name: 'critic' }] })
  await click('保存')
  expect((await screen.findByText('critic')).closest('button')?.getAttribute('aria-expanded')).toBe('false')
})

test('what the user writes into the open kind’s file meanwhile is not taken back by saving', async () => {
  const main = showPage({ agentKinds: () => [own], saveAgent: () => own })
  await click('reviewer')
  type('最多几步', '9')
  Object.assign(main.answers, { agentKinds: () => [{ ...own, prompt: 'Be kind.' }] })
  // Stands for the user coming back to the window, upon which the list is loaded again.
  fireEvent.focus(window)
  // Saving before the new prompt has arrived would send the old one and prove nothing.
  await screen.findByDisplayValue('Be kind.')
  await click('保存')
  await waitFor(() => expect(main.callsOf('saveAgent')).toMatchObject([[{ prompt: 'Be kind.', maxTurns: 9 }]]))
})

test('a project’s kind can only be read, and an own one is deleted only after a yes', async () => {
  const main = showPage({ agentKinds: () => [own, { ...own, name: 'shared', source: 'project', error: 'no name' }] })
  await click('shared')
  expect([...document.querySelectorAll('.item-form > footer button')].map(one => one.textContent)).toEqual([
    '打开文件',
    '收起',
  ])
  await click('reviewer')
  for (const answer of [false, true]) {
    await click('删除')
    // Answers the question straight through the store, as only the page is rendered here. The
    // first round says no, the second yes.
    getStoreState().confirm?.resolve(answer)
  }
  // The first call is the page's own loading and the second follows the deletion, so the refused
  // round caused none.
  await waitFor(() => expect(main.callsOf('agentKinds')).toHaveLength(2))
  expect(main.callsOf('deleteAgent')).toEqual([[own.file]])
})

test('the kinds of the home folder are asked for after the main process has the setting', async () => {
  let allowed = false
  showPage({
    // The list stays empty until the setting has arrived here. Were the kinds asked for earlier,
    // 'reviewer' wouldn't appear.
    setSettings: (settings: Settings) => (allowed = settings.agents?.claude === true),
    agentKinds: () => (allowed ? [{ ...own, source: 'claude' }] : []),
  })
  fireEvent.click(screen.getAllByRole('switch').at(-1) as Element)
  await screen.findByText('reviewer')
})

test('"automatic" takes the number of a workflow’s agents away, and an allowance goes once it is taken back', async () => {
  // An entry is a workflow's name, '@' and a folder. This folder has an '@' of its own, so only
  // the first one may split the entry; 'sweep@' has no folder.
  let allowed = ['audit@/desk/a@b', 'sweep@']
  const workflowRevoke = (entry: string) => (allowed = allowed.filter(other => other !== entry))
  showPage({ workflowAllowed: () => allowed, workflowRevoke }, { workflows: true, workflowConcurrency: 5 })
  await click('5 个')
  await click('自动')
  // The strict comparison also fails on a key that is present but undefined, so
  // workflowConcurrency has to be really gone.
  expect(getStoreState().settings?.agents).toStrictEqual({ workflows: true })
  await screen.findByText('/desk/a@b')
  fireEvent.click(screen.getAllByLabelText(/^不再总是允许/)[0] as Element)
  await waitFor(() => expect(screen.queryByText('/audit')).toBeNull())
  // Throws if the text is missing, so this checks that the other allowance is still listed.
  screen.getByText('不在项目里')
})
