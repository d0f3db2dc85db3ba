/** The one origin of our own pages. It has no port, so what pages store outlives a change of port. */
export const appOrigin = 'http://app.zivel.localhost'
/** Model-written pages live here, apart from everything of ours. */
export const previewHost = 'zivelpreview.localhost'

/** Sends the browser's requests for our host names to the local server. */
export const hostRules = (port: number) =>
  [`*.zivel.localhost:80`, `*.${previewHost}:80`].map(host => `MAP ${host} 127.0.0.1:${port}`).join(',')

/** Where a new window starts: the server answers with its true address, once the page's bridge is in place. */
export const launchAddress = (id: string) => `${appOrigin}/@open/${id}`
export const launchedId = (address: string) => /\/@open\/(\w+)$/.exec(address)?.[1] ?? null

/** What the browser loads for `app://zivel/…`; other addresses stay as they are. */
export const toBrowser = (address: string) => address.replace(/^app:\/\/zivel(?=\/|$)/, appOrigin)
export const fromBrowser = (address: string) =>
  address === appOrigin || address.startsWith(`${appOrigin}/`)
    ? `app://zivel${address.slice(appOrigin.length)}`
    : address
