/*
 * Starts the program of a tool server, and tells which runtimes for such programs are installed.
 * Both build their environment with `mcpServerEnv`, so a runtime is looked for on the PATH that a
 * server gets unless its own entries replace it. The login shell's folders are in it only once
 * `loginShellPath` has settled: `findRuntimes` awaits that, `spawnStdioServer` leaves it to its
 * caller.
 */
import type { ChildProcess } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { McpRuntimes } from '../../../shared/mcp/mcp'
import type { McpProgram } from '../../../shared/settings/settings'
import { isFile, isFolder, isProgram, spawnGuarded } from '../../shell'
import { type Environment, envLookup, expandEnvRefs, loginShellPath, mcpServerEnv } from './server-env'
import { resolveWindowsCommand, windowsLaunch } from './windows-command'

const isWindows = process.platform === 'win32'

/** No shell comes between: each argument arrives as it is written. */
export function spawnStdioServer(cfg: McpProgram): ChildProcess {
  const env = mcpServerEnv(cfg.env)
  const expand = (text: string) => expandEnvRefs(text, env)
  const folder = expand(cfg.cwd ?? '')
  // Node reports a missing `cwd` as if the command were missing, so the home folder stands in.
  const options = { env, cwd: isFolder(folder) ? folder : homedir() }
  const [command, args] = [expand(cfg.command).trim(), cfg.args.map(expand)]
  if (!isWindows) return spawnGuarded(command, args, options)
  const launch = windowsLaunch(resolveWindowsCommand(command, env, isProgram), args, env)
  return spawnGuarded(launch.command, launch.args, { ...options, windowsVerbatimArguments: launch.verbatim })
}

export async function findRuntimes(): Promise<McpRuntimes> {
  await loginShellPath()
  const env = mcpServerEnv()
  return { node: isOnPath('npx', env), uv: isOnPath('uvx', env), docker: isOnPath('docker', env) }
}

function isOnPath(program: string, env: Environment): boolean {
  // The name comes back unchanged when no file was found.
  if (isWindows) return resolveWindowsCommand(program, env, isProgram) !== program
  return (envLookup(env, 'PATH') ?? '').split(':').some(folder => mayRun(join(folder, program)))
}

/**
 * Folders can pass the X_OK check too, hence the second look at whether it is a file.
 */
function mayRun(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return isFile(path)
  } catch {
    return false
  }
}
