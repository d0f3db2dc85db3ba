/*
 * Serves a page that shows a number in several ways, takes a picture of it for three numbers and
 * compares the pictures. Two cards must look the same, and a number that is no card must not.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { browserForTests } from '../browser.fixture'

const visit = browserForTests()

/** Fields with a number, which a shop's own page may have drawn in a component, and the card that it draws beside. */
const fieldWith = (number: string) => `<body style="font: 30px monospace">
  <input value="${number}" style="font: inherit; width: 600px">
  <x-part><template shadowrootmode="open"><div contenteditable>${number}</div></template></x-part>
  <p>${number.replace(/\d+/g, '<b>$&</b>')}</p>`

test('pictures show dots in place of a bank card, also in frames of other sites, and the user sees the card', async () => {
  const server = createServer(({ url = '' }, reply) => {
    const number = decodeURIComponent(url.slice(2))
    const frame = url.startsWith('/s')
      ? `<iframe src="http://localhost:${port}/f${number}" width="700" height="200">`
      : ''
    reply.setHeader('content-type', 'text/html').end(fieldWith(number) + frame)
  })
  await new Promise<void>(resolve => server.listen(0, resolve))
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  const pictureOf = async (number: string) => {
    const { tab } = await visit(`http://127.0.0.1:${port}/s${number}`)
    const png = await (await tab.capture())?.png()
    const shown = 'getComputedStyle(document.querySelector("input")).webkitTextSecurity'
    // Once the picture is taken, the field must be readable again.
    expect(await tab.page.run(shown)).toBe('none')
    return Buffer.from(png ?? []).toString('base64')
  }
  const [visa, other, order] = ['4111 1111 1111 1111', '4000 0000 0000 0002', '4111 1111 1111 1112'].map(pictureOf)
  // A failed capture gives an empty string, and two of those would pass as equal below.
  expect((await visa)?.length).toBeGreaterThan(1000)
  expect((await visa) === (await other)).toBe(true)
  expect((await visa) === (await order)).toBe(false)
})
