/*
 * Checks which services may name addresses of this network. The name lookup is replaced by a small
 * table, and a fake fetch catches the `mayReach` filter that `fetchFor` passes on for each row.
 */
import { expect, test, vi } from 'vitest'
import type { RequestOptions } from '../../desktop'
import { fetchFor } from './own-networks'

const names: Record<string, string[]> = {
  'nas.test': ['192.168.1.7', 'fd00::7'],
  'relay.test': ['192.168.1.7', '93.184.215.14'],
}
vi.mock('node:dns/promises', () => ({
  lookup: async (host: string) => (names[host] ?? []).map(address => ({ address })),
}))

test.each([
  ['an address of this network', 'https://[fd00::7]:8080/v1', [], true],
  ['one from outside', 'http://93.184.215.14', [], false],
  ['a name that has only led here', 'http://nas.test/v1', ['192.168.1.7'], true],
  ['one that has led here, too', 'https://relay.test/v1', ['192.168.1.7', '93.184.215.14'], false],
  ['behind a proxy, one that leads here', 'http://nas.test', [], true],
  ['behind a proxy, one that leads here, too', 'http://relay.test', [], false],
  ['one that nobody knows', 'https://unknown.test/v1', [], false],
  ['none at all', '', [], false],
])('who may name pictures of this network: %s', async (_, service, reached, may) => {
  let mayReach: RequestOptions['mayReach']
  const fetch = async (_: string, options: RequestOptions = {}) => {
    mayReach = options.mayReach
    return new Response()
  }
  await fetchFor(service, { fetch, addressesOf: () => reached })('http://192.168.1.9/camera.jpg')
  expect(mayReach?.('192.168.1.9') ?? true).toBe(may)
  expect(mayReach?.('93.184.215.14') ?? true).toBe(true)
})
