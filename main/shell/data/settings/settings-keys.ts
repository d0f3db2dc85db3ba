import { maskArguments, maskUrlSecrets } from '../../../../shared/mcp/secrets'
import type { SecretPath } from '../../../../shared/settings/secret'
import type { McpServerConfig, Settings } from '../../../../shared/settings/settings'

export const sealMark = 'sealed:'

/** Where settings hold what must not be read by others. */
const keyPaths: Record<SecretPath<Settings>, true> = {
  'providers.*.apiKey': true,
  'webSearch.tavilyKey': true,
  'webSearch.bochaKey': true,
  'webSearch.zhipuKey': true,
  'webSearch.braveKey': true,
  'mcp.servers.*.env.*': true,
  'mcp.servers.*.headers.*': true,
  'proxy.url': true,
}

type Change = (key: string, place: string) => string

/**
 * A copy of the settings with every key changed, empty ones too. `place` names a key for as long as its service or
 * server exists, wherever that stands in its list.
 */
export function mapKeys(settings: Settings, change: Change): Settings {
  const copy = structuredClone(settings)
  for (const path of Object.keys(keyPaths)) changeAt(copy, path.split('.'), '', change)
  for (const provider of copy.providers) {
    provider.baseURL = changeInAddress(provider.baseURL, `/providers/${provider.id}/baseURL`, change)
  }
  for (const server of copy.mcp?.servers ?? []) changeInTransport(server, change)
  return copy
}

/** Some tool servers take their key in the address or as an argument. */
function changeInTransport(server: McpServerConfig, change: Change): void {
  const place = `/mcp/servers/${server.id}`
  if (server.transport === 'stdio') {
    const masked = maskArguments(server.args)
    server.args = server.args.map((argument, i) => changeWhereMasked(argument, masked[i], `${place}/${i}`, change))
  } else server.url = changeInAddress(server.url, `${place}/url`, change)
}

function changeInAddress(url: string, place: string, change: Change): string {
  return changeWhereMasked(url, maskUrlSecrets(url), place, change)
}

/** What holds no key stays readable. */
function changeWhereMasked(text: string, masked: string | undefined, place: string, change: Change): string {
  return text !== masked || text === '' || text.startsWith(sealMark) ? change(text, place) : text
}

function changeAt(node: unknown, [step = '', ...rest]: string[], place: string, change: Change): void {
  if (typeof node !== 'object' || node === null) return
  const record = node as Record<string, unknown>
  for (const name of step === '*' ? Object.keys(record) : [step]) {
    const value = record[name]
    const here = `${place}/${(value as { id?: string } | null | undefined)?.id ?? name}`
    if (rest.length > 0) changeAt(value, rest, here, change)
    else if (typeof value === 'string') record[name] = change(value, here)
  }
}
