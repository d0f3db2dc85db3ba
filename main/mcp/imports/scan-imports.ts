/*
 * Turns the configuration files of several applications into one list of sources with their
 * servers. `configFiles` works out where the files should be, and the application's name then
 * picks the function in `readers` that knows the file's shape. Files are read one after another,
 * so the sources keep the order of that list. A failure in reading or parsing stays within its own
 * file.
 */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { parse } from 'smol-toml'
import { fieldsOf, messageOf } from '../../../shared/basics/values'
import { parseLooseJson } from '../../../shared/formats/loose-json'
import { findMcpServers, serversInMap } from '../../../shared/mcp/config'
import type { McpImportApp, McpImportSource } from '../../../shared/mcp/mcp'
import type { McpServerConfig } from '../../../shared/settings/settings'
import { log } from '../../shell'
import { decodeTextBytes } from '../../shell/disk/text-encoding'

/**
 * Handed in by the caller rather than taken from `process`, so a scan can run on a temporary
 * folder as if on another system.
 */
interface Computer {
  home: string
  env: NodeJS.ProcessEnv
  system: NodeJS.Platform
}

/**
 * The servers that other applications on this computer are set up with, and the files that may name some but can't be
 * read. Nothing is written there.
 */
export async function scanMcpImports(computer: Computer): Promise<McpImportSource[]> {
  const sources: McpImportSource[] = []
  for (const [app, file] of await configFiles(computer)) {
    try {
      const servers = readers[app](decodeTextBytes(await readFile(file)), app)
      if (servers.length > 0) sources.push({ app, file, servers })
    } catch (error) {
      // A file or folder that isn't there means nothing to import and leaves no trace. Other
      // errors, such as those of parsing, are reported with an empty list. That is how a caller
      // tells a damaged file, since one that can be read but names no servers isn't listed.
      if (['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '')) continue
      log('mcp import: could not read', file, messageOf(error))
      sources.push({ app, file, servers: [] })
    }
  }
  return sources
}

async function configFiles({ home, env, system }: Computer): Promise<[McpImportApp, string][]> {
  const appData =
    system === 'win32'
      ? (env.APPDATA ?? join(home, 'AppData/Roaming'))
      : join(home, system === 'darwin' ? 'Library/Application Support' : '.config')
  const packaged = system === 'win32' ? await storeFolders(env.LOCALAPPDATA ?? join(home, 'AppData/Local')) : []
  return [
    ...[appData, ...packaged].map((folder): [McpImportApp, string] => [
      'claude-desktop',
      join(folder, 'Claude/claude_desktop_config.json'),
    ]),
    ['claude-code', join(home, '.claude.json')],
    ['codex', join(env.CODEX_HOME || join(home, '.codex'), 'config.toml')],
    ['cursor', join(home, '.cursor/mcp.json')],
    ['vscode', join(appData, 'Code/User/mcp.json')],
    ['windsurf', join(home, '.codeium/windsurf/mcp_config.json')],
  ]
}

/** An application from the store of Windows has its application data to itself. */
async function storeFolders(localAppData: string): Promise<string[]> {
  const packages = join(localAppData, 'Packages')
  // Without this folder there are no packages to look through, and the scan goes on with the usual
  // places.
  const names = await readdir(packages).catch(() => [])
  return names.filter(name => /claude/i.test(name)).map(name => join(packages, name, 'LocalCache/Roaming'))
}

type Reader = (text: string, app: McpImportApp) => McpServerConfig[]

const anyShape: Reader = (text, app) => findMcpServers(jsonOf(text), app)

const readers: Record<McpImportApp, Reader> = {
  'claude-desktop': (text, app) => serversInMap(fieldsOf(jsonOf(text)).mcpServers, app),
  'claude-code'(text, app) {
    const { mcpServers, projects } = fieldsOf(jsonOf(text))
    const ofProjects = Object.entries(fieldsOf(projects)).flatMap(([folder, project]) =>
      serversInMap(fieldsOf(project).mcpServers, app).map(server => startedIn(folder, server)),
    )
    // Global servers come first, so of two equal ones the global one stays, with no project's
    // folder filled in.
    return withoutRepeats([...serversInMap(mcpServers, app), ...ofProjects])
  },
  codex: (text, app) => serversInMap(parse(text).mcp_servers, app),
  cursor: anyShape,
  vscode: anyShape,
  windsurf: anyShape,
}

/** A project's server may take "." for the project's folder. */
function startedIn(folder: string, server: McpServerConfig): McpServerConfig {
  // The server is spread last, so a `cwd` of its own wins over the folder. A server at an address
  // has no process to start there.
  return server.transport === 'stdio' ? { cwd: folder, ...server } : server
}

/** An empty file is no damaged one. */
function jsonOf(text: string): unknown {
  const value = parseLooseJson(text)
  // The throw lands in `scanMcpImports`, which then lists the file without servers. Blank text
  // goes on as undefined.
  if (value === undefined && text.trim()) throw new Error('no JSON')
  return value
}

/**
 * Two servers are the same when their name and their command with arguments, or their name and
 * address, agree; `cwd` and `env` don't count. So the same `notes` in two projects comes back
 * once, from the first.
 */
function withoutRepeats(servers: McpServerConfig[]): McpServerConfig[] {
  const keys = servers.map(cfg =>
    JSON.stringify([cfg.name, cfg.transport === 'stdio' ? [cfg.command, cfg.args] : cfg.url]),
  )
  return servers.filter((_, i) => keys.indexOf(keys[i] ?? '') === i)
}
