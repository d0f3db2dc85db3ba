/*
 * Checks the template validator with a table of cases, and the editing of a model's interface
 * through the whole settings page. The second test works by the visible texts and reads the result
 * from the store, so it covers the path from typing through validation to what is kept.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { newModelEntry } from '../../../../shared/models/provider-presets'
import { settingsDefaults } from '../../../../shared/settings/settings'
import { fakeBridge } from '../../../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../../../state'
import { ProvidersSettingsPage } from '../ProvidersSettingsPage'
import { validateVideoTemplate } from './validate-template'

// Takes the rendered page out of the document, so that the queries of a later test can't find its
// elements.
afterEach(cleanup)

/**
 * Passes without id and pollUrl, as those are needed only together. Its placeholder stands outside
 * quotes, so the body isn't JSON by itself and a plain JSON.parse would refuse it.
 */
const direct = { url: '/make', body: '{"seconds": {{duration:number}}}', result: 'url' }

// Each row holds a template and a part of the expected problem, or null for none. Apart from the
// one that is a list, the failing rows differ from direct in a field or two, which ties the
// message to that change.
test.each<[unknown, string | null]>([
  [direct, null],
  [{ ...direct, id: 'id', pollUrl: '/tasks/{{ id }}' }, null],
  [[direct], '模板应该是一个 JSON 对象'],
  [{ ...direct, url: '' }, '缺少 url'],
  [{ ...direct, body: null }, '缺少 body'],
  [{ ...direct, body: '{"seconds": 1{{duration}}}' }, 'body 里的 JSON 写得不对'],
  [{ ...direct, body: '{"text": "{{promt}}"}' }, '没有这个占位符：{{promt}}'],
  [{ ...direct, result: 5 }, '缺少 result'],
  [{ ...direct, id: 'id' }, '还需要 pollUrl'],
  [{ ...direct, id: 'id', pollUrl: '/tasks' }, 'pollUrl 里要用 {{id}}'],
])('the template %j', (template, problem) => {
  // For null the right side stays null, so the template must have no problem at all. For the
  // others a part of the message is enough.
  expect(validateVideoTemplate(JSON.stringify(template)).problem).toEqual(problem && expect.stringContaining(problem))
})

test('a model of any name gets a template and lengths of its own; only what can be read is stored', () => {
  fakeBridge()
  const provider = { id: 'p', name: 'P', preset: 'custom', baseURL: 'https://p/v1', apiKey: 'key', enabled: true }
  setStoreState(() => ({
    settings: { ...settingsDefaults, providers: [{ ...provider, models: [newModelEntry('ep-1')] }] },
  }))
  // A function, so that each check reads the store as it is at that moment.
  const stored = () => getStoreState().settings?.providers[0]?.models[0]
  // Replaces the whole text in one change event, so no half-typed states come in between.
  const type = (name: string, value: string) =>
    fireEvent.change(screen.getByRole('textbox', { name }), { target: { value } })
  render(<ProvidersSettingsPage />)
  // The name ep-1 tells nothing and its interface is still automatic, so the service has no model
  // for pictures or videos yet. The same text is expected after custom is chosen.
  expect(screen.queryByText('同时生成')).toBeNull()
  fireEvent.click(screen.getByRole('button', { name: '接口：怎么调用这个模型' }))
  fireEvent.click(screen.getByRole('button', { name: /调用方式/ }))
  fireEvent.click(screen.getByText('自定义模板'))
  expect(stored()).toMatchObject({ api: 'custom', template: { url: '{{base}}/video/generations' } })
  expect(screen.getByText('同时生成')).toBeTruthy()

  // The body is typed as an object here and expected as a string at the end. Its placeholder for
  // the duration is what brings 时长 into the status line.
  type('自定义模板', JSON.stringify({ ...direct, body: { seconds: '{{duration}}' } }))
  type('时长（秒）', '4-8')
  expect(screen.getByText('模板可以用 · 生成前会确认：时长')).toBeTruthy()
  // From here on both inputs are unreadable; the store has to keep the values typed before them.
  type('自定义模板', '{"url": ')
  type('时长（秒）', 'long')
  expect(screen.getByText(/^不是有效的 JSON/)).toBeTruthy()
  expect(stored()).toMatchObject({ durations: '4-8', template: { url: '/make', body: '{"seconds":"{{duration}}"}' } })
})
