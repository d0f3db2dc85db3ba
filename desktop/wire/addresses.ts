/** The one origin of our own pages. It has no port, so what pages store outlives a change of port. */
export const appOrigin = 'http://app.zivel.localhost'
/** Model-written pages live here, apart from everything of ours. */
export const previewHost = 'zivelpreview.localhost'

export const ownHosts = ['*.zivel.localhost:80', `*.${previewHost}:80`]

/** Sends the browser's requests for our host names to the local server. */
export const hostRules = (port: number) => ownHosts.map(host => `MAP ${host} 127.0.0.1:${port}`).join(',')

/** Where a new window starts: the server answers with its true address, once the page's bridge is in place. */
export const launchAddress = (id: string) => `${appOrigin}/@open/${id}`
export const launchedId = (address: string) => /\/@open\/(\w+)$/.exec(address)?.[1] ?? null

/** The key comes again behind the scheme: from an address that a model wrote, ".." would lead to another scheme's. */
const placeOf = (scheme: string, key: string) => `${appOrigin}${key}/${scheme}${key}/`

/**
 * What the browser loads for an address of ours; others stay as they are. Pages of the program are plain paths. All
 * else under `app:` and the other schemes belongs to the user: it lies under `key`, a path that only our own pages of
 * this run know.
 */
export function toBrowser(address: string, key: string): string {
  const [, scheme, host, path = ''] = /^([\w-]+):\/\/([^/?#]*)(.*)$/s.exec(address) ?? []
  if (scheme === 'app') return (path.startsWith('/__') ? placeOf(scheme, key) + host : appOrigin) + path
  if (scheme === 'zivel-preview') return `http://${host}.${previewHost}${path}`
  if (scheme === 'zivel-file' || scheme === 'zivel-icon') return placeOf(scheme, key) + host + path
  return address
}

/** Where a medium of the web is found: our pages load from this server alone. */
export const throughServer = (address: string, key: string) => placeOf('web', key) + encodeURIComponent(address)

/** The way back from both. */
export function fromBrowser(address: string, key: string): string {
  const { origin, host } = URL.canParse(address) ? new URL(address) : { origin: '', host: '' }
  const rest = address.slice(origin.length)
  if (host.endsWith(`.${previewHost}`)) return `zivel-preview://${host.slice(0, -previewHost.length - 1)}${rest}`
  if (origin !== appOrigin) return address
  const medium = address.split(placeOf('web', key))[1]
  if (medium) return decodeURIComponent(medium)
  return rest.startsWith(`${key}/`) ? rest.slice(key.length + 1).replace(`${key}/`, '://') : `app://zivel${rest}`
}
