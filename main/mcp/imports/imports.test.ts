import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { scanMcpImports } from './scan-imports'
import { parseToml } from './toml'

test('servers are found in the files of other applications, and a broken file costs only its own, and is named', async () => {
  const home = mkdtempSync(join(tmpdir(), 'home-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  const mcpServers = { notes: { command: 'notes' } }
  const files = {
    '.config/Claude/claude_desktop_config.json': '{"theme": {"command": "no server"}}',
    '.claude.json': JSON.stringify({
      mcpServers,
      projects: { a: { mcpServers }, b: null, c: { mcpServers: { db: { command: 'db' } } } },
    }),
    '.codex/config.toml':
      '[mcp_servers.maps]\nurl = "https://maps.test"\nbearer_token_env_var = "KEY"\nenabled = false',
    '.cursor/mcp.json': '{"mcpServers": {',
    '.config/Code/User/mcp.json':
      '\uFEFF{"servers": { // mine\n "old": {"type": "sse", "url": "http://a.test//,}",}, /* , */ }}',
  }
  const write = (path: string, content: string | Buffer) => {
    mkdirSync(dirname(join(home, path)), { recursive: true })
    writeFileSync(join(home, path), content)
  }
  for (const [path, text] of Object.entries(files)) write(path, text)
  write('.codeium/windsurf/mcp_config.json', Buffer.from(`\uFEFF${JSON.stringify({ mcpServers })}`, 'utf16le'))
  expect(await scanMcpImports({ home, env: {}, system: 'linux' })).toMatchObject([
    {
      app: 'claude-code',
      servers: [
        { name: 'notes', from: 'claude-code' },
        { name: 'db', cwd: 'c' },
      ],
    },
    { app: 'codex', servers: [{ enabled: false, headers: { Authorization: `Bearer \${KEY}` } }] },
    { app: 'cursor', servers: [] },
    { app: 'vscode', servers: [{ url: 'http://a.test//,}', sse: true }] },
    { app: 'windsurf', servers: [{ name: 'notes' }] },
  ])
})

test.each([
  ['a."b.c" . d = 1_000 # note\r\n[e]\nf = -1.5e3\n[e.g]', { a: { 'b.c': { d: 1000 } }, e: { f: -1500, g: {} } }],
  ['[[a]]\nb = true\n[[a]]\n[a.c]\nd = 0x1F', { a: [{ b: true }, { c: { d: '0x1F' } }] }],
  [
    'a = [ # why\n [1], { b.c = "#" },\n]\nt = 2024-01-02 03:04:05Z',
    { a: [[1], { b: { c: '#' } }], t: '2024-01-02 03:04:05Z' },
  ],
  [String.raw`a = ["\"\\n\u4e2d\U0001F600", 'C:\new', '']`, { a: ['"\\n中😀', 'C:\\new', ''] }],
  ['a = """\none \\\n   two\\\\\n\\"""x""""\nb = \'\'\'\\n\n\'\'\'', { a: 'one two\\\n"""x"', b: '\\n\n' }],
])('TOML %j', (text, record) => {
  expect(parseToml(text)).toEqual(record)
})

test.each([
  ['a = "open\nb = "x"', 'a string is not closed (line 1)'],
  ['\na = [1,\n2', 'an array is not closed (line 3)'],
  ['a = { b = 1,\n}', 'an inline table is not closed (line 1)'],
  ['[[a]', '] was expected (line 1)'],
  ['a =\nb = 1', 'a value was expected (line 1)'],
])('TOML %j fails', (text, error) => {
  expect(() => parseToml(text)).toThrow(`TOML: ${error}`)
})

test("no table of a TOML file reaches the program's own objects", () => {
  parseToml('[__proto__]\nspoiled = 1\n[constructor.prototype]\nspoiled = 1\n[a]\nb = { __proto__.spoiled = 1 }')
  expect({}).not.toHaveProperty('spoiled')
})
