/*
 * Checks that the translation between the program's own addresses and the browser's can be undone:
 * toBrowser must yield the second column and fromBrowser must lead back to the first. Foreign
 * addresses, even with one of ours inside them, pass both ways unchanged.
 */
import { expect, test } from 'vitest'
import { fromBrowser, throughServer, toBrowser } from './addresses'

const key = '/~0123'

test.each([
  ['app://zivel/index.html?dark=1', 'http://app.zivel.localhost/index.html?dark=1'],
  ['app://zivel/__capture/2', 'http://app.zivel.localhost/~0123/app/~0123/zivel/__capture/2'],
  ['zivel-file://att/a b.png', 'http://app.zivel.localhost/~0123/zivel-file/~0123/att/a b.png'],
  ['zivel-icon://example.org/', 'http://app.zivel.localhost/~0123/zivel-icon/~0123/example.org/'],
  ['zivel-preview://artifact/x?r=2', 'http://artifact.zivelpreview.localhost/x?r=2'],
  ['https://example.org/app://zivel/', 'https://example.org/app://zivel/'],
  ['data:text/plain,app://zivel/', 'data:text/plain,app://zivel/'],
  ['about:blank', 'about:blank'],
])('%s is %s in the browser', (ours, browsers) => {
  expect(toBrowser(ours, key)).toBe(browsers)
  expect(fromBrowser(browsers, key)).toBe(ours)
})

test('a medium of the web is found on our server, under its own address', () => {
  const address = 'https://example.org/a b/../c.png?d=%20#e'
  // The whole address must fit into one path segment. Unescaped, its ".." would be resolved away
  // and its "#e" would never reach the server.
  expect(throughServer(address, key)).toMatch(/^http:\/\/app\.zivel\.localhost\/~0123\/web\/~0123\/[^/?#]+$/)
  expect(fromBrowser(throughServer(address, key), key)).toBe(address)
})
