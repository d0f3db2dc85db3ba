/** The host of an address without "www."; a text that is no address stays as it is. */
export function siteOf(address: string): string {
  return URL.canParse(address) ? new URL(address).hostname.replace(/^www\./, '') : address
}

/** One key for addresses that mean the same page. Some sites name their pages behind a "#". */
export function normalizePageUrl(address: string): string {
  if (!URL.canParse(address)) return address.trim()
  const url = new URL(address)
  if (!/^#!?\//.test(url.hash)) url.hash = ''
  return url.href.replace(/\/$/, '')
}

export function isWebAddress(text: string): boolean {
  return /^https?:\/\//i.test(text)
}

/** The host and port of an address, or the text itself when it is none. */
export function urlHost(address: string): string {
  return (URL.canParse(address) && new URL(address).host) || address
}

/** Empty for what is no address. */
export function originOf(address: string): string {
  return URL.canParse(address) ? new URL(address).origin : ''
}

/** Everything that a page which a model wrote may want but our own origin: it reaches neither the window nor the user's files. */
export const previewSandbox =
  'allow-scripts allow-forms allow-modals allow-popups allow-popups-to-escape-sandbox allow-downloads allow-pointer-lock'
