/*
 * Checks how ids for upstreams and models are derived from names and addresses, and how they avoid
 * those already taken.
 */
import { expect, test } from 'vitest'
import { newUpstreamId, uniqueCatalogModelId } from './names'

test.each([
  ['https://api.alpha.example/v1', '', 'alpha-3'],
  ['https://www.shop.co.uk', '', 'co'],
  ['https://api.360ai.cn', '', 'ai'],
  ['http://10.0.0.1:3000', '某某', 'upstream'],
  ['http://[fe80::1]', 'My Relay', 'myrelay'],
])('the upstream at %s, named "%s", gets the id %s', (address, name, id) => {
  expect(newUpstreamId([{ id: 'alpha' }, { id: 'alpha-2' }], name, address)).toBe(id)
})

test.each([
  ['通义/v2.5', '通义/v2.5'],
  ['one', 'one@alpha-2'],
  ['(a  b)', 'a-b'],
  ['!!', 'model'],
  ['x'.repeat(85), `${'x'.repeat(74)}@alpha`],
])('the model %s gets the id %s', (name, id) => {
  expect(uniqueCatalogModelId(new Set(['one', 'one@alpha', 'x'.repeat(80)]), name, 'alpha')).toBe(id)
})
