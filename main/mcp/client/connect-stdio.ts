/*
 * Starts a server's program and finds out its era, sending both greetings to the same process. If
 * that process fails without having written a message, a second one gets "initialize" alone.
 * `handshake.open` makes each channel, which also closes the one before.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { McpProgram } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { log } from '../../shell'
import { McpError } from '../channels/json-rpc'
import { StdioChannel } from '../channels/stdio-channel'
import { loginShellPath } from '../process/server-env'
import {
  discoverRequest,
  type Greeting,
  type Handshake,
  initializeRequest,
  legacyReady,
  mcpTimeouts,
  modernGreeting,
  versionRefusal,
} from './handshake'

/**
 * How long "discover" may still take once "initialize" has failed.
 */
const lateDiscoveryMs = 5000

export async function connectStdio(cfg: McpProgram, handshake: Handshake): Promise<Greeting> {
  if (!cfg.command.trim()) throw new McpError(translate('没有填写要运行的命令'))
  await loginShellPath()
  const start = () => handshake.open(listener => new StdioChannel(cfg, listener, handshake.logged))
  const first = start()
  try {
    return await greetInBothEras(first, handshake)
  } catch (error) {
    // A program that has written a message, or could not be started at all, would fare no better
    // the second time.
    if (first.heard || first.spawnFailed) throw error
  }
  // Some earlier servers die of any first message but the one that they expect.
  const second = start()
  log('mcp:', cfg.name, 'stopped during the handshake; trying the earlier era only')
  return legacyReady(second, 'legacy', await second.request(initializeRequest(handshake, mcpTimeouts.programStart)))
}

/** Both greetings at once: a server may pass over in silence what it doesn't know. */
async function greetInBothEras(channel: StdioChannel, handshake: Handshake): Promise<Greeting> {
  const discover = discoverRequest(handshake, mcpTimeouts.programStart)
  const initialize = initializeRequest(handshake, mcpTimeouts.programStart)
  const found: { greeting?: Greeting | null; refusal?: McpError | null } = {}
  // Either outcome is put into `found`, so a refusal settles this promise instead of rejecting it.
  const discovered = channel.request(discover).then(
    result => Object.assign(found, { greeting: modernGreeting(result) }),
    error => Object.assign(found, { refusal: versionRefusal(error) }),
  )
  const initialized = channel.request(initialize)
  // A modern server may be quicker to refuse the one than to answer the other.
  await Promise.race([discovered, initialized.catch(() => wait(lateDiscoveryMs, null, { ref: false }))])
  channel.forget(discover.id)
  // An answer to "discover" without our version leaves null here, and "initialize" decides.
  if (found.greeting) {
    channel.forget(initialize.id)
    return found.greeting
  }
  // The refusal goes first because it names the versions that the server supports.
  const result = await initialized.catch(error => Promise.reject(found.refusal ?? error))
  return legacyReady(channel, 'legacy', result)
}
