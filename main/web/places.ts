/** Places that addresses lead to, as people and programs name them. */

/** In numbers, IPv6 stands without its brackets, and IPv4 never inside it. */
export function hostOf(address: string): string {
  const host = new URL(address).hostname.replace(/^\[|\]$|\.$/g, '')
  const [, high = '', low = ''] = /^::ffff:([\da-f]+):([\da-f]+)$/.exec(host) ?? []
  if (!high) return host
  const [first, second] = [Number.parseInt(high, 16), Number.parseInt(low, 16)]
  return [first >> 8, first & 255, second >> 8, second & 255].join('.')
}

export const isThisComputer = (host: string) => /(?:^|\.)localhost$|^127\.|^0\.|^::1?$/.test(host)

/** Programs of this computer are told apart by their ports, and it has many names. */
export function placeOf(address: string): string {
  const host = hostOf(address)
  const { port, protocol } = new URL(address)
  return isThisComputer(host) ? `port ${port || (/s:$/.test(protocol) ? 443 : 80)}` : host
}

const webAddresses = /\b(?:http|ws)s?:\/\/[!-~]+/g
const addressesHere = /(?:\blocalhost|\b127(?:\.\d+){3}|\b0\.0\.0\.0|\[::1?\])(?::(\d+))?/g
const ports = /\bports?(?: (?:number|no\.?|is))*\W{0,3}(\d+)|端口[^\d\n]{0,4}(\d+)|(\d+) ?号?端口/g
const names = /[\w-]+(?:\.[\w-]+)*/g

/** All that a text names. `numbersArePorts`, as in the output of a server. */
export function placesIn(text: string, numbersArePorts = false): string[] {
  const places: string[] = []
  const words = text.toLowerCase().replace(webAddresses, written => {
    const address = written.replace(/[.,;:!?)'"]+$/, '')
    if (URL.canParse(address)) places.push(placeOf(address)) // what follows its host may be anybody's words
    return ' '
  })
  for (const [, port = 80] of words.matchAll(addressesHere)) places.push(`port ${port}`)
  for (const [, ...found] of words.matchAll(ports)) places.push(`port ${found.find(Boolean)}`)
  for (const [word] of words.matchAll(names)) {
    if (!/^\d+$/.test(word)) places.push(word)
    else if (numbersArePorts) places.push(`port ${word}`)
  }
  return places
}
