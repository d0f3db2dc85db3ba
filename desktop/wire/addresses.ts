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

/**
 * What the browser loads for an address of ours; others stay as they are. Pages of the program are plain paths. All
 * else under `app:` and the other schemes belongs to the user: it lies under `key`, a path that only our own pages of
 * this run know.
 */
export function toBrowser(address: string, key: string): string {
  const [, scheme, host, path = ''] = /^([\w-]+):\/\/([^/?#]*)(.*)$/s.exec(address) ?? []
  if (scheme === 'app') return `${appOrigin}${path.startsWith('/__') ? `${key}/app/${host}` : ''}${path}`
  if (scheme === 'zivel-preview') return `http://${host}.${previewHost}${path}`
  if (scheme !== 'zivel-file' && scheme !== 'zivel-icon') return address
  const place = `${appOrigin}${key}/${scheme}/`
  const found = place + host + path
  // A model may have written it: with ".." in it, the browser would go on to what lies beside, such as the web.
  return new URL(found).href.startsWith(place) ? found : address
}

/** Where a medium of the web is found: our pages load from this server alone. */
export const throughServer = (address: string, key: string) => `${appOrigin}${key}/web/${encodeURIComponent(address)}`

/** The way back from both. */
export function fromBrowser(address: string, key: string): string {
  const { origin, host } = URL.canParse(address) ? new URL(address) : { origin: '', host: '' }
  const rest = address.slice(origin.length)
  if (host.endsWith(`.${previewHost}`)) return `zivel-preview://${host.slice(0, -previewHost.length - 1)}${rest}`
  if (origin !== appOrigin) return address
  if (rest.startsWith(`${key}/web/`)) return decodeURIComponent(rest.slice(`${key}/web/`.length))
  return rest.startsWith(`${key}/`) ? rest.slice(key.length + 1).replace('/', '://') : `app://zivel${rest}`
}
