/*
 * Asks scutil for the system's proxy settings and turns its printed text into proxy rules.
 */
import { type ProxyRules, parseProxyServer, straight } from '../net/routes'
import { run } from '../system/run'

export async function systemProxy(): Promise<ProxyRules> {
  return readScutil((await run('scutil', ['--proxy'])).out)
}

/** Reads what `scutil --proxy` prints: "  Name : value" on each line, lists as numbered lines. */
export function readScutil(text: string): ProxyRules {
  // A name that isn't listed gives an empty text, so its proxy counts as switched off.
  const value = (name: string) => new RegExp(`^\\s*${name} : (.*)$`, 'm').exec(text)?.[1] ?? ''
  const server = (name: string, scheme: string) =>
    value(`${name}Enable`) === '1'
      ? (parseProxyServer(`${scheme}://${value(`${name}Proxy`)}:${value(`${name}Port`)}`) ?? null)
      : null
  // SOCKS steps in for either kind of address that has no proxy of its own.
  const socks = server('SOCKS', 'socks5')
  const rules = { http: server('HTTP', 'http') ?? socks, https: server('HTTPS', 'http') ?? socks }
  if (!rules.http && !rules.https) return straight
  // A line "0 : *.local" adds "*.local" to the bypass list.
  return { ...rules, bypass: [...text.matchAll(/^\s*\d+ : (.*)$/gm)].map(([, name = '']) => name) }
}
