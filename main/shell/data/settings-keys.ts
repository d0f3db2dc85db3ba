import type { Settings } from '../../../shared/settings'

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
  return copy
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
