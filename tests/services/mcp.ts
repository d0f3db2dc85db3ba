import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import type { McpAddress, McpProgram } from '../../shared/settings/settings'

const script = join(import.meta.dirname, 'mcp-server.mjs')

/** The practice tool server as a program to be started. Its file tells which habits there are. */
export function practiceProgram(habits = '', name = 'practice'): McpProgram {
  return nodeProgram(name, script, ...habits.split(' '))
}

/** One of the protocol's reference servers, from npm. */
export function referenceProgram(name: 'everything' | 'filesystem', ...args: string[]): McpProgram {
  const folder = join(import.meta.dirname, `../../node_modules/@modelcontextprotocol/server-${name}`)
  return nodeProgram(name, join(folder, 'dist/index.js'), ...args)
}

/** The practice tool server at an address; the habits must hold "http" or "sse". */
export async function startPracticeAddress(habits: string) {
  const child = spawn(process.execPath, [script, ...habits.split(' ')], { stdio: ['pipe', 'pipe', 'ignore'] })
  const lines = createInterface(child.stdout)[Symbol.asyncIterator]()
  const nextLine = async (): Promise<string> => (await lines.next()).value
  const cfg: McpAddress = { id: 'remote', name: 'remote', enabled: true, transport: 'http', url: await nextLine() }
  return { cfg, nextLine, stop: () => void child.kill() }
}

function nodeProgram(name: string, ...args: string[]): McpProgram {
  return { id: name, name, enabled: true, transport: 'stdio', command: process.execPath, args }
}
