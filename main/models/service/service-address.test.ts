/*
 * Checks that whatever form of a service's address is pasted, with spaces, a slash at the end or
 * the path of one interface, the same addresses are built from it.
 */
import { expect, test } from 'vitest'
import { joinApiUrl, messagesModelsUrl, messagesUrl } from './service-address'

test.each([
  ' https://a.test/v1/ ',
  'https://a.test/v1/chat/completions',
  'https://a.test/v1/messages/',
  'https://a.test/v1/responses',
])('an address pasted as "%s" leads to all that its service has', address => {
  // Both ways to the model list are compared, as each builds its address by itself.
  const found = ['/chat/completions', '/models', '/images/generations'].map(path => joinApiUrl(address, path))
  expect([...found, messagesUrl(address), messagesModelsUrl(address)]).toEqual(
    ['chat/completions', 'models', 'images/generations', 'messages', 'models'].map(path => `https://a.test/v1/${path}`),
  )
})
