import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { type McpServerConfig, settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../../state'
import { McpSettingsPage } from './McpSettingsPage'
import { type ServerTexts, serverTextsOf, submitServerForm } from './server-form'

afterEach(cleanup)

const servers = () => getStoreState().settings?.mcp?.servers
const configure = (...list: McpServerConfig[]) =>
  setStoreState(() => ({ settings: { ...settingsDefaults, mcp: { servers: list } }, toasts: [], mcp: {} }))
const press = (name: string | RegExp) => act(async () => fireEvent.click(screen.getByRole('button', { name })))
const maps: McpServerConfig = {
  id: 'a',
  name: 'Maps',
  enabled: true,
  transport: 'http',
  url: 'https://a.test/?key=k1',
  sse: true,
}

test.each<[Partial<ServerTexts>, object | string]>([
  [
    { line: 'npx -y @scope/notes@latest --token t0p', env: '# no\nA = b=c\n=d' },
    { name: 'notes', env: { A: 'b=c' } },
  ],
  [
    { kind: 'http', url: ' https://mcp.maps.test/x ', headers: 'X-Key: a:b' },
    { name: 'maps', headers: { 'X-Key': 'a:b' } },
  ],
  [{ line: 'npx -y files C:\\Users\\me\\Documents' }, { name: 'Documents' }],
  [
    { kind: 'json', pasted: String.raw`"files": { "command": "C:\\x.exe", "args": ["C:\Users\new", "a\\b"] }` },
    { name: 'files', command: 'C:\\x.exe', args: ['C:\\Users\\new', 'a\\b'] },
  ],
  [
    { kind: 'json', pasted: String.raw`"notes": { "command": "uvx", "args": ["D:\notes\table", "Q:\\n", "a\nb"] }` },
    { name: 'notes', args: ['D:\\notes\\table', 'Q:\\n', 'a\nb'] },
  ],
  [{ kind: 'http', url: 'http://192.168.1.20:8000/mcp' }, { name: '192.168.1.20' }],
  [
    { kind: 'json', pasted: '"notes": { "command": "uvx notes" }, // mine' },
    { name: 'notes', command: 'uvx', args: ['notes'] },
  ],
  [
    { kind: 'http', url: 'http://a.test', headers: '"Authorization": "Bearer t0p",' },
    { headers: { Authorization: 'Bearer t0p' } },
  ],
  [
    { kind: 'http', url: 'http://a.test', headers: 'Authorization Bearer t0p' },
    '「Authorization Bearer t0p」这一行要写成「名称:值」',
  ],
  [{ line: 'npx notes', env: 'A=b\nTOKEN t0p' }, '「TOKEN t0p」这一行要写成「名称=值」'],
  [{ line: ' ' }, '填写要运行的命令'],
  [{ kind: 'http', url: 'maps.test' }, '地址要以 http:// 或 https:// 开头'],
])('the form with %j', (texts, outcome) => {
  fakeBridge()
  configure()
  const trouble = submitServerForm({}, { ...serverTextsOf(undefined), ...texts })
  expect([trouble, servers()]).toMatchObject(typeof outcome === 'string' ? [outcome, []] : [null, [outcome]])
})

test('a card hides the key, and saving the form keeps what was switched meanwhile', async () => {
  fakeBridge({ mcpRuntimes: () => ({ node: true, uv: false, docker: false }) })
  configure({ ...maps, off: ['gone'] })
  setStoreState(() => ({
    mcp: { a: { id: 'a', status: 'ready', log: [], tools: [{ name: 'route' }, { name: 'find' }] } },
  }))
  render(<McpSettingsPage />)
  await press(/^Maps.*2 个工具.*key=•••$/)
  await press('编辑')
  fireEvent.click(screen.getByRole('switch', { name: 'route' }))
  fireEvent.change(screen.getByLabelText('名称'), { target: { value: 'Ways' } })
  await press('保存')
  expect(servers()).toEqual([{ ...maps, name: 'Ways', off: ['gone', 'route'] }])
})

test('a private key in several lines outlives a change of the form', () => {
  fakeBridge()
  const env = { KEY: '-----BEGIN-----\nab=\n-----END-----\n', QUOTED: '"a"' }
  const cfg: McpServerConfig = { id: 'b', name: 'B', enabled: true, transport: 'stdio', command: 'b', args: [], env }
  configure(cfg)
  submitServerForm({ cfg }, { ...serverTextsOf(cfg), name: 'New' })
  expect(servers()).toEqual([{ ...cfg, name: 'New' }])
})

test('a recommended server asks for what it needs first', async () => {
  fakeBridge({ mcpRuntimes: () => ({ node: false, uv: false, docker: false }) })
  configure()
  await act(async () => render(<McpSettingsPage />))
  await press('添加 Playwright')
  screen.getByRole('button', { name: '下载 Node.js' })
  await press('添加 GitHub')
  await press('添加')
  expect(servers()).toEqual([])
  fireEvent.change(screen.getByLabelText('Personal Access Token'), { target: { value: ' t0p ' } })
  await press('添加')
  expect(servers()).toMatchObject([{ name: 'GitHub', from: 'github', headers: { Authorization: 'Bearer t0p' } }])
  screen.getByRole('button', { name: '已添加' })
})

test('an import takes what is ticked and new, and each server once', async () => {
  const program = (id: string, command: string): McpServerConfig => ({
    id,
    name: id,
    enabled: true,
    transport: 'stdio',
    command,
    args: [],
  })
  fakeBridge({
    mcpRuntimes: () => ({ node: true, uv: false, docker: false }),
    mcpImports: () => [
      {
        app: 'cursor',
        file: 'one',
        servers: [{ ...maps, id: 'known' }, program('first', 'x'), program('unwanted', 'y')],
      },
      { app: 'vscode', file: 'two', servers: [program('again', 'x')] },
    ],
  })
  configure(maps)
  render(<McpSettingsPage />)
  await press('从其他应用导入')
  fireEvent.click(screen.getByRole('checkbox', { name: /^unwanted/ }))
  await press('导入 2 个')
  expect(servers()?.map(({ id }) => id)).toEqual(['a', 'first'])
})
