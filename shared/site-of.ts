/** The host of an address without "www."; a text that is no address stays as it is. */
export function siteOf(address: string): string {
  return URL.canParse(address) ? new URL(address).hostname.replace(/^www\./, '') : address
}
