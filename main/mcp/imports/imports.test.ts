/*
 * Fills a temporary home folder with configuration files in different formats and encodings, scans
 * it as a Linux computer and compares the list of sources. Home, environment and system are handed
 * to the scan, so the result doesn't depend on what is installed here. The folder is removed when
 * the test ends, whether it passes or not.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { scanMcpImports } from './scan-imports'

test('servers are found in the files of other applications, and a broken file costs only its own, and is named', async () => {
  const home = mkdtempSync(join(tmpdir(), 'home-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  const mcpServers = { notes: { command: 'notes' } }
  // Claude's desktop file has a command outside `mcpServers`, so it must yield no source at all.
  // Project `a` repeats the global server and adds nothing, and `b` is null and must not throw.
  // The text for Code has a byte order mark, comments and trailing commas, while the `//,}` inside
  // its address has to survive.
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
  // Array lengths are compared too, so a source or server too many fails.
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
