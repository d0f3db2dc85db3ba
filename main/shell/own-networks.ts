import { lookup } from 'node:dns/promises'
import { BlockList, isIP } from 'node:net'
import { networkInterfaces } from 'node:os'
import type { Net } from '../../desktop'
import { within } from '../../shared/pacing/within'

/** Neither 198.18.0.0/15 nor fc00::/8: some proxies answer every name with an address from there. */
const ownNetworks = new BlockList()
const ranges = ['0.0.0.0/8', '10.0.0.0/8', '100.64.0.0/10', '127.0.0.0/8', '169.254.0.0/16', '172.16.0.0/12']
for (const range of [...ranges, '192.168.0.0/16', '::/127', 'fd00::/8', 'fe80::/10']) {
  const [start = '', bits] = range.split('/')
  ownNetworks.addSubnet(start, Number(bits), start.includes(':') ? 'ipv6' : 'ipv4')
}

/** Whether the address, in numbers, is one of this computer or its network. Its own may be one of the internet. */
export const isInOwnNetwork = (address: string) =>
  ownNetworks.check(address, address.includes(':') ? 'ipv6' : 'ipv4') ||
  Object.values(networkInterfaces()).some(found => found?.some(own => own.address === address))

const lookupTakesMs = 3000

/** In numbers. None for a name that only a proxy knows. */
export async function addressesOfName(host: string): Promise<string[]> {
  if (isIP(host)) return [host]
  const found = lookup(host, { all: true }).catch(() => [])
  return (await within(lookupTakesMs, found, () => [])).map(({ address }) => address)
}

/**
 * Fetches what a service names. Nothing on this computer or in its network is a stranger's to name: its answers would go
 * to them. A service that lies there itself may.
 */
export function fetchFor(service: string, net: Pick<Net, 'fetch' | 'addressesOf'>): Net['fetch'] {
  return async (address, options) => {
    const isNear = URL.canParse(service) && (await liesNear(new URL(service).hostname.replace(/^\[|\]$/g, ''), net))
    return net.fetch(address, { ...options, ...(!isNear && { mayReach: found => !isInOwnNetwork(found) }) })
  }
}

/**
 * Whoever has a name can let it lead anywhere, also here. So what counts is where our connections went, all of them.
 * Behind a proxy, which alone knows that, it is where all of the name leads.
 */
async function liesNear(host: string, { addressesOf }: Pick<Net, 'addressesOf'>): Promise<boolean> {
  const reached = addressesOf(host)
  const addresses = reached.length > 0 ? reached : await addressesOfName(host)
  return addresses.length > 0 && addresses.every(isInOwnNetwork)
}
