/*
 * Reads the user's proxy settings from the registry and turns them into rules.
 */
import { type ProxyRules, parseProxyRules, straight } from '../net/routes'

const settings = 'Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings'

export async function systemProxy(): Promise<ProxyRules> {
  const { readSetting } = await import('./calls/registry')
  return proxyFrom(name => readSetting(settings, name))
}

/**
 * Takes the reader as a parameter, so it works without a registry. A proxy that is off or can't be
 * parsed means a straight connection.
 */
export function proxyFrom(setting: (name: string) => string | number | null): ProxyRules {
  if (setting('ProxyEnable') !== 1) return straight
  const bypass = String(setting('ProxyOverride') ?? '').split(';')
  return parseProxyRules(String(setting('ProxyServer') ?? ''), bypass) ?? straight
}
