/*
 * Pins down how server entries are found in differently shaped configurations, how command lines
 * survive joining and splitting, and how secrets in arguments and URLs are masked. The tests share
 * no state.
 */
import { expect, test } from 'vitest'
import { findMcpServers, joinCommandLine, splitCommandLine } from './config'
import { maskArguments, maskUrlSecrets } from './secrets'

test.each([
  [{ mcpServers: { a: { command: 'npx -y "my pack"' }, b: 7, c: {} } }, [{ command: 'npx', args: ['-y', 'my pack'] }]],
  [{ a: { command: 'C:\\Program Files\\a.exe' } }, [{ command: 'C:\\Program Files\\a.exe', args: [] }]],
  [{ mcp: { servers: { a: { command: ['uvx', 1], env: { N: 2, X: {} } } } } }, [{ args: ['1'], env: { N: '2' } }]],
  [
    { name: ' one ', serverUrl: 'https://a', disabled: true, disabledTools: ['x'] },
    [{ name: 'one', enabled: false, off: ['x'] }],
  ],
  [{ servers: { a: { type: 'stdio', url: 'https://a' } } }, []],
  [[{ command: 'a' }], []],
  [{ $schema: 'https://a', mcp: { a: { type: 'remote', url: 'https://a' } } }, [{ name: 'a', transport: 'http' }]],
  [{ 'x.advanced': { mcpServers: [{ name: 'a', command: 'b' }] } }, [{ name: 'a', command: 'b' }]],
  [{ context_servers: { a: { command: { path: 'b', args: ['c'] }, settings: {} } } }, [{ command: 'b', args: ['c'] }]],
])('the servers in %j', (config, servers) => {
  // Fields that a case doesn't list are ignored, but the number of servers must match: in the
  // first case `b: 7` and `c: {}` must yield nothing.
  expect(findMcpServers(config)).toMatchObject(servers)
})

test('a command line that was put together splits into the same words', () => {
  // Empty words, inner quotes and a backslash before the closing quote are what careless quoting
  // would lose.
  const args = ['', 'a "b"', "'c'", 'D:\\My Files\\', '\\\\host\\my share', '{"k":"\\""}', 'C:\\plain']
  const line = joinCommandLine('C:\\Program Files\\x.exe', args)
  expect(splitCommandLine(line)).toEqual(['C:\\Program Files\\x.exe', ...args])
  // Only a backslash before a quote is dropped; the pairs in `\\nas` and `a\\b` stay double.
  expect(splitCommandLine(String.raw`"C:\My Files\a.exe" "\\nas\my files" "say \"a\\b\""`)).toEqual([
    ...['C:\\My Files\\a.exe', '\\\\nas\\my files', 'say "a\\\\b"'],
  ])
  expect(line).toMatch(/^"C:\\Program Files\\x\.exe" .* C:\\plain$/)
})

test('keys are hidden wherever they stand', () => {
  // `next` stays because `--token=t` already carries its value. The password `p@ss` ends at the
  // last @, so none of it is left over.
  expect(maskArguments('--api-key k --token=t next --path /a --dsn pg://me:p@ss@db/x'.split(' ')).join(' ')).toBe(
    '--api-key ••• --token=••• next --path /a --dsn pg://me:•••@db/x',
  )
  const handedOn = [
    '--header',
    'Authorization: Bearer k',
    '--header=X-Api-Key:k',
    '-e',
    'GITHUB_TOKEN=k',
    'mcp/token:1',
  ]
  // `mcp/token:1` stays whole although it has "token" before a colon.
  expect(maskArguments(handedOn)).toEqual([
    ...['--header', 'Authorization: •••', '--header=X-Api-Key:•••', '-e', 'GITHUB_TOKEN=•••', 'mcp/token:1'],
  ])
  expect(maskUrlSecrets('https://a.test:8/mcp?city=1&API_Key=k%20#x')).toBe('https://a.test:8/mcp?city=1&API_Key=•••#x')
})
