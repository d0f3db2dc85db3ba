/*
 * Finds the proxy rules that apply to the user, from environment variables or else from the
 * settings of KDE or GNOME. Each source is turned into the same form: a proxy for http, one for
 * https and a list of hosts to bypass. The desktop is asked only when the environment names no
 * usable proxy.
 */
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { type ProxyRules, parseProxyServer, straight } from '../net/routes'
import { run } from '../system/run'

/** The proxy of the surroundings: the environment's, or else the desktop's. */
export async function systemProxy(): Promise<ProxyRules> {
  return fromEnvironment(process.env) ?? (await (isKde() ? fromKde() : fromGnome()))
}

const isKde = () => /kde/i.test(process.env.XDG_CURRENT_DESKTOP ?? '')

export function fromEnvironment(env: NodeJS.ProcessEnv): ProxyRules | null {
  // The lower-case name wins; a variable that is set but empty counts as missing.
  const read = (name: string) => env[name] || env[name.toUpperCase()] || ''
  const all = parseProxyServer(read('all_proxy')) ?? null
  const http = parseProxyServer(read('http_proxy')) ?? all
  const https = parseProxyServer(read('https_proxy')) ?? all
  // A bypass list alone is not enough: without a proxy the answer is null, and the desktop's
  // settings apply.
  return http || https ? { http, https, bypass: read('no_proxy').split(',') } : null
}

/** Reads what `gsettings list-recursively org.gnome.system.proxy` prints: "schema key value" on each line. */
export function readGnome(text: string): ProxyRules {
  // Keys are joined as "group key", so the host for http is found under "http host". Settings of
  // the schema itself have no group and keep the leading blank, as in " mode".
  const values = new Map(
    [...text.matchAll(/^org\.gnome\.system\.proxy\.?(\S*) (\S+) (.*)$/gm)].map(([, ...parts]) => {
      const [group, key, value = ''] = parts
      return [`${group} ${key}`, value.replace(/^'(.*)'$/, '$1')]
    }),
  )
  if (values.get(' mode') !== 'manual') return straight
  const server = (group: string, scheme: string) => {
    const host = values.get(`${group} host`)
    return (host && parseProxyServer(`${scheme}://${host}:${values.get(`${group} port`)}`)) || null
  }
  const socks = server('socks', 'socks5')
  const http = server('http', 'http') ?? socks
  // The scheme tells how to speak to the proxy, not what goes through it, hence http here too.
  // SOCKS steps in where no own proxy is set.
  const https = server('https', 'http') ?? socks
  // A list printed as ['localhost', '::1'] yields localhost and ::1.
  return {
    http,
    https,
    bypass: [...(values.get(' ignore-hosts') ?? '').matchAll(/'([^']*)'/g)].map(([, name = '']) => name),
  }
}

async function fromGnome(): Promise<ProxyRules> {
  return readGnome((await run('gsettings', ['list-recursively', 'org.gnome.system.proxy'])).out)
}

/** Reads KDE's "Proxy Settings" group; its addresses have a blank before the port. */
export function readKde(text: string): ProxyRules {
  const value = (key: string) => new RegExp(`^${key}=(.*)$`, 'm').exec(text)?.[1] ?? ''
  // Only type 1, with addresses entered by hand, is read; any other means a direct connection.
  if (value('ProxyType') !== '1') return straight
  const server = (key: string) => parseProxyServer(value(key).replace(' ', ':')) ?? null
  const socks = server('socksProxy')
  return {
    http: server('httpProxy') ?? socks,
    https: server('httpsProxy') ?? socks,
    bypass: value('NoProxyFor').split(','),
  }
}

async function fromKde(): Promise<ProxyRules> {
  const folder = process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
  // A file that can't be read counts as one without settings, so the connection is direct.
  return readKde(await readFile(join(folder, 'kioslaverc'), 'utf8').catch(() => ''))
}
