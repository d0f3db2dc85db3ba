/*
 * Drives whole settings pages through the DOM and checks what they leave in the store, show on
 * screen or send to the main process. The bridge is faked in each test with just the calls that
 * its page needs, while the store is the real one. As that store outlives a test, it is reset
 * before each one, and the rendered page is removed afterwards.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { settingsDefaults } from '../../shared/settings/settings'
import { fakeBridge } from '../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../state'
import { AboutPage } from './about/AboutPage'
import { DataSettingsPage } from './data/DataSettingsPage'
import { ProxySettingsPage } from './network/ProxySettingsPage'
import { SearchSettingsPage } from './search/SearchSettingsPage'
import { WorkspaceSettingsPage } from './workspace/WorkspaceSettingsPage'

beforeEach(() => setStoreState(() => ({ settings: settingsDefaults, toasts: [], draftFolders: [] })))
afterEach(cleanup)

/**
 * A function, not a constant, so that each assertion reads the settings as they are after the last
 * event.
 */
const settings = () => getStoreState().settings ?? settingsDefaults
/**
 * Sets the whole text in one change event, so a page sees no half-typed states.
 */
const fill = (name: string, value: string) => fireEvent.change(screen.getByLabelText(name), { target: { value } })

test('a search is tried with the settings as they are typed, and says what the engine said', async () => {
  // Two outcomes are faked: 'none' finds nothing, and any other query fails. The expected status
  // 'no key' shows that the page drops the leading 'Error: '.
  const main = fakeBridge({
    testSearch(query: string) {
      if (query === 'none') return []
      throw new Error('Error: no key')
    },
  })
  setStoreState(() => ({
    settings: { ...settingsDefaults, webSearch: { ...settings().webSearch, provider: 'tavily' } },
  }))
  render(<SearchSettingsPage />)
  fill('API Key', ' tvly-1 \n')
  // The async act lets the rejected call settle before the status is read.
  await act(async () => fireEvent.click(screen.getByText('搜索')))
  // The key was typed with blanks and a line break around it, and has to reach the search trimmed.
  expect(main.callsOf('testSearch')[0]).toEqual(['今天的科技新闻', { ...settings().webSearch, tavilyKey: 'tvly-1' }])
  expect(screen.getByRole('status').textContent).toBe('no key')
  const enter = () => act(async () => fireEvent.keyDown(screen.getByLabelText('测试'), { key: 'Enter' }))
  // A blank query must not be sent: the two calls counted at the end are the first click and
  // 'none'.
  fill('测试', '  ')
  await enter()
  fill('测试', 'none')
  await enter()
  expect(screen.getByRole('status').textContent).toBe('没有结果')
  expect(main.callsOf('testSearch')).toHaveLength(2)
})

test('a proxy counts once it is applied', () => {
  fakeBridge()
  render(<ProxySettingsPage />)
  const mode = (name: string) => fireEvent.click(screen.getByRole('radio', { name }))
  mode('自定义')
  const slips = [
    'http://http://127.0.0.1:7890',
    'http//127.0.0.1:7890',
    '127.0.0.1,7890',
    'none',
    'proxy=127.0.0.1:7890',
  ]
  for (const unreadable of ['socks4://127.0.0.1:1080', 'http://', '127.0.0.1 7890', ...slips]) {
    fill('代理地址', unreadable)
    fireEvent.click(screen.getByText('应用'))
  }
  // Has blanks around it and a full-width colon, which must come out as plain text. Changing the
  // mode hides the field, but the typed text survives since the page holds it, and the stored url
  // is still empty.
  fill('代理地址', ' http://127.0.0.1：7890 ')
  mode('系统代理')
  mode('自定义')
  expect(settings().proxy).toEqual({ mode: 'custom', url: '' })
  fireEvent.click(screen.getByText('应用'))
  expect(settings().proxy.url).toBe('http://127.0.0.1:7890')
  expect(screen.getByText('应用')).toHaveProperty('disabled', true)
  // Every entry differs from the one applied before it; otherwise the button would be disabled and
  // the click would do nothing.
  for (const readable of ['proxy:80', 'socks5://me:a=b@[::1]:1080/', 'http=a:80;https=http://b', '']) {
    fill('代理地址', readable)
    fireEvent.click(screen.getByText('应用'))
    expect(settings().proxy.url).toBe(readable)
  }
  // The login reaches up to the last '@', so the inner one stays while '#', '/' and '?' are
  // encoded.
  fill('代理地址', 'http://me:Zug#1/a?@b@proxy:80')
  fireEvent.click(screen.getByText('应用'))
  expect(settings().proxy.url).toBe('http://me:Zug%231%2Fa%3F@b@proxy:80')
})

test('an import says how many chats came, or that none was missing', async () => {
  let count = 0
  fakeBridge({ importData: () => count, listConvs: () => [] })
  render(<DataSettingsPage />)
  // The loop assigns the outer `count`, which the faked importData reads at each click.
  for (count of [0, 2]) await act(async () => fireEvent.click(screen.getByText('导入')))
  expect(getStoreState().toasts.map(({ text }) => text)).toEqual([
    '没有导入：文件里没有这里缺少的对话',
    '已导入 2 个对话',
  ])
})

test('folders are allowed once each; backups are cleared after a question', async () => {
  // Shared by both backup calls, so clearing changes what the next backupInfo reports.
  let count = 2
  fakeBridge({
    pickFolders: () => ['/desk/b', '/desk/a/'],
    backupInfo: () => ({ size: count * 1024, count, dir: '/backups' }),
    clearBackups: () => (count = 0),
  })
  setStoreState(() => ({
    settings: { ...settingsDefaults, workspace: { ...settings().workspace, folders: ['/desk/b'] } },
  }))
  render(<WorkspaceSettingsPage />)
  await act(async () => fireEvent.click(screen.getByText('添加文件夹')))
  expect(settings().workspace.folders).toEqual(['/desk/b', '/desk/a/'])
  expect(screen.getByText('a')).toBeTruthy()

  fireEvent.click(screen.getByText('清空'))
  // Answering no must leave the two files; the same click answered with yes clears them.
  await act(async () => getStoreState().confirm?.resolve(false))
  expect(screen.getByText('2 个文件')).toBeTruthy()
  fireEvent.click(screen.getByText('清空'))
  await act(async () => getStoreState().confirm?.resolve(true))
  expect(screen.getByText('0 个文件')).toBeTruthy()
  expect(screen.getByText('清空')).toHaveProperty('disabled', true)
})

// `as const` keeps 'enter' and 'ctrlEnter' as literal types, which the `sendKey` setting needs.
test.each([
  ['enter', 'Enter', 'Shift Enter'],
  ['ctrlEnter', 'Ctrl Enter', 'Enter'],
] as const)('the list of shortcuts goes by the key that sends (%s)', (sendKey, sends, breaks) => {
  fakeBridge()
  setStoreState(() => ({ settings: { ...settingsDefaults, sendKey } }))
  render(<AboutPage />)
  const keys = ['发送消息', '换行'].map(label => screen.getByText(label).nextSibling?.textContent)
  expect(keys).toEqual([sends, breaks])
})
