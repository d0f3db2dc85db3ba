/*
 * Turns an entry with a web address into a greeting by trying one way of talking after another.
 * The address and headers are expanded and checked first. A streamable channel is then asked to
 * discover and, failing that, to initialize; if that yields null, or the entry sets `sse`, an SSE
 * channel takes over. A 401 or 403 on the way ends the search with advice about the key.
 */
import { isWebAddress } from '../../../shared/basics/addresses'
import { asText } from '../../../shared/basics/values'
import type { McpAddress } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { type McpEndpoint, StreamableHttpChannel } from '../channels/http-channel'
import { McpError } from '../channels/json-rpc'
import { SseChannel } from '../channels/sse-channel'
import { expandEnvRefs } from '../process/server-env'
import {
  discoverRequest,
  type Greeting,
  type Handshake,
  initializeRequest,
  legacyProtocolVersion,
  legacyReady,
  mcpTimeouts,
  modernGreeting,
  modernProtocolVersion,
  sseProtocolVersion,
  versionRefusal,
} from './handshake'

/** Tries the ways in which a server may be reached at an address, the newest first. */
export async function connectHttp(cfg: McpAddress, net: McpEndpoint['net'], handshake: Handshake): Promise<Greeting> {
  const url = expandEnvRefs(cfg.url.trim())
  if (!isWebAddress(url)) throw new McpError(translate('地址要以 http:// 或 https:// 开头'))
  // Lower case makes `X-Key` and `x-key` one entry, of which the later wins.
  const headers = Object.entries(cfg.headers ?? {}).map(
    ([name, value]) => [name.trim().toLowerCase(), expandEnvRefs(value)] as const,
  )
  // Runs after the expansion, so a value from the environment is checked too. A value may hold
  // tabs, printable ASCII and \x80-\xff: `密钥` fails. An empty name passes here and is dropped
  // below.
  const unfit = headers.find(([name, value]) => /[^!-~]/.test(name) || /[^\t -~\x80-\xff]/.test(value.trim()))
  if (unfit) throw new McpError(translate('请求头「{0}」里有中文或其他不能用的字符', unfit[0]))
  const endpoint = { net, url, headers: Object.fromEntries(headers.filter(([name]) => name)) }
  try {
    return (cfg.sse ? null : await greetStreamable(endpoint, handshake)) ?? (await greetSse(endpoint, handshake))
  } catch (error) {
    if (!wantsKey(error)) throw error
    const advice =
      '服务需要授权（{0}）：在请求头里填上它的 Key，比如 Authorization: Bearer …（需要网页登录的 OAuth 服务暂不支持）'
    throw new McpError(translate(advice, error.status), error)
  }
}

/** Null when nothing at this address takes such posts. */
async function greetStreamable(endpoint: McpEndpoint, handshake: Handshake): Promise<Greeting | null> {
  const channel = handshake.open(listener => new StreamableHttpChannel(endpoint, listener))
  channel.protocol = { modern: true, version: modernProtocolVersion }
  const modern = await channel.request(discoverRequest(handshake, mcpTimeouts.answer)).then(modernGreeting, error => {
    // Only a missing key or a refusal that lists other versions is final. Whatever else goes
    // wrong, a timeout included, leads on to "initialize" over the same channel.
    const final = wantsKey(error) ? error : versionRefusal(error)
    if (final) throw final
    return null // earlier servers fail at this in every way there is
  })
  if (modern) return modern

  channel.protocol = { modern: false, version: legacyProtocolVersion }
  const greet = async () => {
    const result = await channel.request(initializeRequest(handshake, mcpTimeouts.answer))
    // Set before `legacyReady`, which already sends a notification over this channel.
    channel.protocol.version = asText(result.protocolVersion)
    return legacyReady(channel, 'legacy', result)
  }
  // A bare 400, 404 or 405 means that the address doesn't take such posts. With a JSON-RPC code,
  // the same status is a server's own answer and has to be reported.
  const greeting = await greet().catch(error => {
    if (error instanceof McpError && error.code === undefined && [400, 404, 405].includes(error.status ?? 0))
      return null
    throw error
  })
  channel.greetAgain = greet
  return greeting
}

async function greetSse(endpoint: McpEndpoint, handshake: Handshake): Promise<Greeting> {
  const channel = handshake.open(listener => new SseChannel(endpoint, listener))
  // The stream has to be open first: over it the server names the address for posts, "initialize"
  // included.
  await channel.open()
  return legacyReady(
    channel,
    'sse',
    await channel.request(initializeRequest(handshake, mcpTimeouts.answer, sseProtocolVersion)),
  )
}

function wantsKey(error: unknown): error is McpError & { status: number } {
  return error instanceof McpError && (error.status === 401 || error.status === 403)
}
