import { maskArguments, maskUrlSecrets } from '../../../../shared/mcp/secrets'
import type { McpServerConfig, Settings } from '../../../../shared/settings/settings'

export const sealMark = 'sealed:'

/** Where settings hold what must not be read by others. A star stands for every entry. */
const keyPaths = [
  'providers.*.apiKey',
  'webSearch.tavilyKey',
  'webSearch.bochaKey',
  'webSearch.zhipuKey',
  'webSearch.braveKey',
  'mcp.servers.*.env.*',
  'mcp.servers.*.headers.*',
  'proxy.url',
].map(path => path.split('.'))

/**
 * A copy of the settings with every key changed, empty ones too. `place` names a key for as long as its service or
 * server exists, wherever that stands in its list.
 */
export function mapKeys(settings: Settings, change: (key: string, place: string) => string): Settings {
  const copy = structuredClone(settings)
  for (const path of keyPaths) changeAt(copy, path, '', change)
  for (const server of copy.mcp?.servers ?? []) changeInTransport(server, change)
  return copy
}

/** Some tool servers take their key in the address or as an argument. What holds none stays readable. */
function changeInTransport(server: McpServerConfig, change: (key: string, place: string) => string): void {
  const changed = (text: string, masked: string | undefined, name: string | number) =>
    text !== masked || text === '' || text.startsWith(sealMark)
      ? change(text, `/mcp/servers/${server.id}/${name}`)
      : text
  if (server.transport === 'stdio') {
    const masked = maskArguments(server.args)
    server.args = server.args.map((argument, i) => changed(argument, masked[i], i))
  } else server.url = changed(server.url, maskUrlSecrets(server.url), 'url')
}

function changeAt(
  node: unknown,
  [step = '', ...rest]: string[],
  place: string,
  change: (key: string, place: string) => string,
): void {
  if (typeof node !== 'object' || node === null) return
  const record = node as Record<string, unknown>
  for (const name of step === '*' ? Object.keys(record) : [step]) {
    const value = record[name]
    const here = `${place}/${(value as { id?: string } | null | undefined)?.id ?? name}`
    if (rest.length > 0) changeAt(value, rest, here, change)
    else if (typeof value === 'string') record[name] = change(value, here)
  }
}
