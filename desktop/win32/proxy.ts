import { type ProxyRules, parseProxyRules, straight } from '../net/routes'
import { run } from '../system/run'

const settings = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings'

export async function systemProxy(): Promise<ProxyRules> {
  return readRegistry((await run('reg', ['query', settings])).out)
}

/** Reads what `reg query` prints: "    name    type    value" on each line. */
export function readRegistry(text: string): ProxyRules {
  const value = (name: string) => new RegExp(`^\\s+${name}\\s+REG_\\w+\\s+(.*?)\\s*$`, 'm').exec(text)?.[1] ?? ''
  if (Number(value('ProxyEnable')) !== 1) return straight
  return parseProxyRules(value('ProxyServer'), value('ProxyOverride').split(';')) ?? straight
}
