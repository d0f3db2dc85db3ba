/*
 * Times two sides of the app that meet the disk or another process. One half races our MCP client
 * against the official one, both behind the same small interface, first from launch to a listed
 * set of tools, then over many calls on an open connection. The other half fills a temporary
 * folder with skills and times how long the library takes to list them. The halves share nothing
 * but the `race` and `row` helpers, and run one after the other so that they do not disturb each
 * other's times.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { McpClient } from '../main/mcp/client/mcp-client'
import { SkillLibrary } from '../main/skills/disk/skill-library'
import { referenceProgram } from '../tests/services/mcp'
import { ms, race, row, times } from './measure'

export async function main(): Promise<void> {
  await measureClients()
  await measureSkills()
}

interface Connected {
  echo(message: string): Promise<unknown>
  close(): Promise<void>
}

const server = referenceProgram('everything')

async function ourClient(): Promise<Connected> {
  const client = new McpClient(
    server,
    { net: { fetch: url => fetch(url) }, version: '1' },
    { logged() {}, ended() {}, toolsChanged() {} },
  )
  await client.connect()
  // `callTool` takes the tool as it was listed, not its name, so the list has to be fetched before
  // the first call.
  const echo = (await client.listTools()).find(({ name }) => name === 'echo')
  if (!echo) throw new Error('the server has no echo')
  const { signal } = new AbortController()
  return { echo: message => client.callTool(echo, { message }, signal, () => {}), close: () => client.close(true) }
}

/** With the same environment as ours, and like ours asking for progress. */
async function officialClient(): Promise<Connected> {
  const client = new Client({ name: 'bench', version: '1' })
  const env = process.env as Record<string, string>
  await client.connect(new StdioClientTransport({ command: server.command, args: server.args, env, stderr: 'ignore' }))
  await client.listTools()
  return {
    echo: message => client.callTool({ name: 'echo', arguments: { message } }, undefined, { onprogress() {} }),
    close: () => client.close(),
  }
}

async function measureClients(): Promise<void> {
  // Answers its own time as a number, which `race` takes instead of its own clock. So closing the
  // client is awaited, but does not count.
  const start = (connect: () => Promise<Connected>) => async () => {
    const from = performance.now()
    const client = await connect()
    const time = performance.now() - from
    await client.close()
    return time
  }
  const started = await race(15, { ours: start(ourClient), theirs: start(officialClient) })
  const beside = ({ ours, theirs }: typeof started) => `${times(ours, theirs)} the official client`
  row('a tool server, from its start to its tools', ms(started.ours), beside(started), 'under 1 times')

  // These two connections live through all rounds, so the times of the calls hold no launch.
  const [ours, theirs] = [await ourClient(), await officialClient()]
  // Each call waits for the one before it, so this measures the round trip and not how many calls
  // fit side by side.
  const calls = (client: Connected) => async () => {
    for (let i = 0; i < 1000; i++) await client.echo(`call ${i}`)
  }
  const called = await race(9, { ours: calls(ours), theirs: calls(theirs) })
  row('1,000 calls of a tool', ms(called.ours), beside(called), 'under 1 times')
  await Promise.all([ours.close(), theirs.close()])
}

async function measureSkills(): Promise<void> {
  const own = mkdtempSync(join(tmpdir(), 'skills-'))
  const guide = readFileSync(join(import.meta.dirname, '../skills/research-talk/SKILL.md'), 'utf8')
  for (let i = 0; i < 200; i++) {
    mkdirSync(join(own, `${i}/scripts`), { recursive: true })
    // Without the `g` flag only the first line that starts with `name: ` changes. The 200 skills
    // thus differ in name and share the rest of the guide.
    writeFileSync(join(own, `${i}/SKILL.md`), guide.replace(/^name: .*/m, `name: skill-${i}`))
    for (const name of ['forms.md', 'scripts/a.py', 'scripts/b.py']) writeFileSync(join(own, `${i}/${name}`), '')
  }
  const library = new SkillLibrary({ own, builtin: '', home: '' })
  // One library serves all rounds. The uncounted first round is the one that meets it fresh.
  const { listed } = await race(15, { listed: () => library.listSkills() })
  row('200 skills listed, as before every turn', ms(listed), '', 'under 50 ms')
  rmSync(own, { recursive: true })
}
