import { BlockList, isIP, type Socket } from 'node:net'

export interface ProxyServer {
  kind: 'http' | 'https' | 'socks5'
  host: string
  port: number
  login: string // "user:password", or ""
}

/** The way to a host: through a proxy server, or straight (null). */
export type Route = ProxyServer | null

export interface ProxyRules {
  http: Route
  https: Route
  bypass: string[] // names, *.patterns and address ranges that are reached straight
}

export type ProxyChoice = { mode: 'system' | 'direct' } | { mode: 'custom'; url: string }

export const straight: ProxyRules = { http: null, https: null, bypass: [] }

// How long the system's own setting is believed. Proxy programs switch it while we run; asking takes 20 ms.
const systemRulesLast = 3000

/** Decides which proxy a connection takes. The choice can change at any time. */
export class Routes {
  private fixed: ProxyRules | null = null
  private asked: { at: number; rules: Promise<ProxyRules> } | null = null
  private readonly listeners = new Set<() => void>()
  private readonly found = new Map<string, Set<string>>()

  constructor(private readonly askSystem: () => Promise<ProxyRules>) {}

  /** An address that cannot be read leaves the present choice in force; an empty one means the system's setting. */
  choose(choice: ProxyChoice): void {
    const rules = rulesOf(choice)
    if (rules === undefined) return
    this.fixed = rules
    this.asked = null
    for (const tell of this.listeners) tell()
  }

  onChange(fn: () => void): void {
    this.listeners.add(fn)
  }

  /** A connection that goes straight to a host has been opened. Its name may lead elsewhere the next moment. */
  note(host: string, { remoteAddress = '' }: Socket): void {
    this.found.set(host, new Set(this.found.get(host)).add(remoteAddress))
  }

  /** In another network, names of the last one may lead elsewhere for good. */
  forgetAddresses(): void {
    this.found.clear()
  }

  addressesOf(host: string): string[] {
    return [...(this.found.get(host) ?? [])]
  }

  async to(host: string, secure: boolean): Promise<Route> {
    if (isLocalName(host)) return null
    const rules = this.fixed ?? (await this.systemRules())
    if (rules.bypass.some(pattern => covers(pattern, host))) return null
    return secure ? rules.https : rules.http
  }

  private systemRules(): Promise<ProxyRules> {
    if (!this.asked || Date.now() - this.asked.at > systemRulesLast) {
      this.asked = { at: Date.now(), rules: this.askSystem().catch(() => straight) }
    }
    return this.asked.rules
  }
}

/** Null: the system decides. Undefined: an address that cannot be read. */
function rulesOf(choice: ProxyChoice): ProxyRules | null | undefined {
  if (choice.mode === 'direct') return straight
  return choice.mode === 'custom' && choice.url.trim() ? parseProxyRules(choice.url) : null
}

/**
 * Reads "host:port", an address with a scheme, or one proxy per kind ("http=a:80;https=b:80;socks=c:1080").
 * Undefined when it is none of these.
 */
export function parseProxyRules(text: string, bypass: string[] = []): ProxyRules | undefined {
  const entries = text.split(/[;\s]+/).filter(Boolean)
  const kinds = new Map<string, ProxyServer>()
  for (const entry of entries) {
    const [, kind = 'all', address = ''] = /^(?:(\w+)=)?(.*)$/.exec(entry) ?? []
    const server = parseProxyServer(address, kind === 'socks' ? 'socks5' : 'http')
    if (!server) return undefined
    kinds.set(kind, server)
  }
  const others = kinds.get('all') ?? kinds.get('socks') ?? null
  const rules = { http: kinds.get('http') ?? others, https: kinds.get('https') ?? others, bypass }
  return rules.http || rules.https ? rules : undefined
}

const schemes: Record<string, { kind: ProxyServer['kind']; port: number }> = {
  http: { kind: 'http', port: 80 },
  https: { kind: 'https', port: 443 },
  socks: { kind: 'socks5', port: 1080 },
  socks5: { kind: 'socks5', port: 1080 },
  socks5h: { kind: 'socks5', port: 1080 },
}

export function parseProxyServer(text: string, usual = 'http'): ProxyServer | undefined {
  const [, scheme = usual, rest = ''] = /^(?:([\w+.-]+):\/\/)?(.*)$/.exec(text.trim()) ?? []
  const known = schemes[scheme.toLowerCase()]
  const address = `ws://${rest}` // a scheme with the ordinary rules for hosts and ports
  if (!known || !rest || !URL.canParse(address)) return undefined
  const url = new URL(address)
  const { hostname, port, username } = url
  const written = /:(\d+)(?:\/|$)/.exec(rest)?.[1] // the parser hides port 80
  return {
    kind: known.kind,
    host: bare(hostname),
    port: Number(port || written) || known.port,
    login: username ? loginIn(url) : '',
  }
}

/** "user:password", as an address carries them before its host. */
export const loginIn = ({ username, password }: URL): string => `${decoded(username)}:${decoded(password)}`

function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text // a bare percent sign in a password
  }
}

const thisComputer = new BlockList()
thisComputer.addSubnet('127.0.0.0', 8)
thisComputer.addSubnet('169.254.0.0', 16)
thisComputer.addAddress('0.0.0.0')
thisComputer.addAddress('::1', 'ipv6')
thisComputer.addAddress('::', 'ipv6')
thisComputer.addSubnet('fe80::', 10, 'ipv6')

/** Names that only this computer or its own network can know: no proxy would find them. */
export function isLocalName(host: string): boolean {
  const name = bare(host).toLowerCase().replace(/\.$/, '')
  const family = isIP(name)
  if (family) return thisComputer.check(name, family === 6 ? 'ipv6' : 'ipv4')
  return !name.includes('.') || name.endsWith('.localhost')
}

/** An address without the brackets that IPv6 carries inside a URL. */
export const bare = (host: string): string => host.replace(/^\[(.*)\]$/, '$1')

function covers(pattern: string, host: string): boolean {
  const wanted = pattern.trim().toLowerCase()
  const name = bare(host).toLowerCase()
  const family = isIP(name)
  const [range = '', bits] = wanted.split('/')
  if (bits) return isIP(range) > 0 && isIP(range) === family && inRange(name, range, Number(bits))
  if (wanted.includes('*')) {
    const parts = wanted.split('*').map(part => part.replace(/[.+?^${}()|[\]\\]/g, '\\$&'))
    return new RegExp(`^${parts.join('.*')}$`).test(name)
  }
  const suffix = wanted.replace(/^\./, '')
  return suffix !== '' && (name === suffix || (!family && name.endsWith(`.${suffix}`)))
}

function inRange(address: string, range: string, bits: number): boolean {
  const family = isIP(address) === 6 ? 'ipv6' : 'ipv4'
  const list = new BlockList()
  try {
    list.addSubnet(range, bits, family)
  } catch {
    return false // a range that was typed wrong covers nothing
  }
  return list.check(address, family)
}
