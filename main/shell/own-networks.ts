import { BlockList } from 'node:net'
import { networkInterfaces } from 'node:os'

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
