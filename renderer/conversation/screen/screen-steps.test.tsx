/*
 * Checks how steps in the browser and on the computer read in a conversation, and what their
 * buttons send to the main process. A table of parts is drawn one by one and compared with the
 * three strings of the resulting line. Two further tests press the buttons of a step that is held
 * or paused, and look at the calls the fake bridge has recorded.
 */
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { ToolPart } from '../../../shared/chat/conversation'
import type { BrowserToolMeta, ComputerMeta } from '../../../shared/tools/tool-cards'
import { fakeBridge } from '../../../tests/fake-bridge'
import { setStoreState } from '../../state'
import { call, line, showCall } from '../card.fixture'

afterEach(cleanup)

const running = { status: 'running' } as const
/**
 * Builds metadata with only the fields a case needs; `meta` is spread last, so it can add to or
 * replace the fixed ones.
 */
const browser = (action: string, meta: Partial<BrowserToolMeta> = {}): BrowserToolMeta => ({
  kind: 'browser',
  action,
  ...meta,
})
const computer = (action: string, meta: Partial<ComputerMeta> = {}): ComputerMeta => ({
  kind: 'computer',
  action,
  ...meta,
})

// Each row holds a part and its expected verb, detail and state. Several rows set arguments
// against metadata to fix which one wins: asked for "asked" but reported as "typed", the line
// shows 「typed」. The last row uses an action outside the table and must get the general words for
// the computer.
test.each<[ToolPart, string[]]>([
  [call('browser', { action: 'open', url: 'notes' }, running), ['正在打开', 'notes', '']],
  [call('browser', {}, { meta: browser('open', { url: 'https://www.a.b:81/c' }) }), ['打开', 'a.b:81', '']],
  [call('browser', { ref: 12 }, { meta: browser('click') }), ['点击', '#12', '']],
  [call('browser', { to: 'Done' }, { meta: browser('click', { target: 'Paint' }) }), ['拖动', '「Paint」', '']],
  [call('browser', { text: 'asked' }, { meta: browser('type', { text: 'typed' }) }), ['输入', '「typed」', '']],
  [call('browser', {}, { meta: browser('select') }), ['选择', '「」', '']],
  [call('browser', {}, { meta: browser('snapshot', { url: 'https://a.b' }) }), ['读取页面', 'a.b', '']],
  [
    call('browser', { message: 'Log in' }, { ...running, meta: browser('ask_user', { held: true }) }),
    ['等你操作', 'Log in', '等你交还'],
  ],
  [call('computer', { action: 'screenshot' }, running), ['正在查看屏幕', '', '']],
  [
    call('left_click', {}, { meta: computer('left_click', { app: 'Notes', target: 'Save' }) }),
    ['点击', '「Save」', ''],
  ],
  [call('left_click', {}, { meta: computer('left_click', { app: 'Notes' }) }), ['点击', '在「Notes」里', '']],
  [
    call('scroll', { scroll_direction: 'up' }, { meta: computer('scroll', { app: 'Notes' }) }),
    ['滚动', '向上 · Notes', ''],
  ],
  [call('type', { text: 'a\n  b' }), ['输入', '「a b」', '']],
  [
    call('computer_apps', {}, { meta: computer('request_access', { apps: [{ name: 'Notes', tier: 'view' }] }) }),
    ['使用应用', 'Notes · 只能看', ''],
  ],
  [call('anything', {}, { ...running, meta: computer('new', { paused: true }) }), ['操作电脑', '', '已暂停']],
])('%o reads %j', (part, expected) => {
  // The bridge is replaced before anything is drawn, so each row starts with a fresh one.
  fakeBridge()
  showCall(part)
  expect(line()).toEqual(expected)
})

test('the page can be handed back as long as the user has it', () => {
  const main = fakeBridge()
  const tab = { convId: 'chat', pageId: '', url: '', title: '', loading: false, canBack: false, canForward: false }
  const part = call('browser', {}, { ...running, meta: browser('click', { held: true }) })
  // The step's metadata and the chat's tab both say the page is held when the button is looked
  // for.
  setStoreState(() => ({ browserTabs: { chat: { ...tab, held: true } } }))
  const { redraw } = showCall(part)
  fireEvent.click(screen.getByRole('button', { name: '交还' }))
  expect(main.callsOf('browserHold')).toEqual([['chat', false]])
  // Only the tab changes here. The part still carries `held: true`, so the button has to go
  // because of the store and not because of the step.
  setStoreState(() => ({ browserTabs: { chat: { ...tab, held: false } } }))
  // A copy with equal content gives the redraw a new object without changing what the step says.
  redraw({ ...part })
  expect(screen.queryByRole('button', { name: '交还' })).toBeNull()
})

test('a paused step goes on or stops for its chat', () => {
  const main = fakeBridge()
  showCall(call('left_click', {}, { ...running, meta: computer('left_click', { paused: true }) }))
  fireEvent.click(screen.getByRole('button', { name: '继续' }))
  fireEvent.click(screen.getByRole('button', { name: '停止' }))
  // Each call is expected exactly once, with the chat's id as its sole argument.
  expect([main.callsOf('computerResume'), main.callsOf('computerStop')]).toEqual([[['chat']], [['chat']]])
})
