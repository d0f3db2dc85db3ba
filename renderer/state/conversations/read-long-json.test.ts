import { expect, test } from 'vitest'
import { readLongJson } from './read-long-json'

const read = (text: string) => readLongJson(new TextEncoder().encode(text))

test('what is read piece by piece is what was written', async () => {
  const text = 'a "quoted\\" 行 {[ \\'
  const message = { id: 'a', text, parts: [{ at: 1, list: [{}, []] }], [text]: null }
  const whole = {
    title: text,
    at: { b: [{ c: text }] },
    messages: [message, 5, [message], {}, message],
    1: [],
    n: null,
  }
  for (const indent of [0, 2]) expect(await read(JSON.stringify(whole, null, indent))).toEqual(whole)
  for (const other of [[message], text, null]) expect(await read(JSON.stringify(other))).toEqual(other)
})

test.each(['', '{"messages":[{"text":"cut', '{"messages":[{"a":1}', '{"a":[{b}]}', '{}}'])(
  '%j is refused',
  async text => {
    await expect(read(text)).rejects.toThrow(SyntaxError)
  },
)
