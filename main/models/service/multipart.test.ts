/*
 * Checks `buildMultipart` by a round trip: a form with awkward names and contents is parsed again
 * and has to come out as it went in.
 */
import { expect, test } from 'vitest'
import { buildMultipart } from './multipart'

test("a form is read back by Node's own reader, whatever its names and contents", async () => {
  // Resembles a delimiter and holds a byte that isn't valid UTF-8, so joining the body as text
  // would alter it.
  const bytes = Buffer.from('\r\n--\x00\xff\r\n', 'latin1')
  const filename = '猫 "1"\r\nX-Evil: yes.png'
  const { body, type } = buildMultipart({ model: 'painter', prompt: '一只猫\r\n"asleep"' }, [
    { name: 'image[]', filename, mime: 'image/png', bytes },
    { name: 'image[]', filename: 'b.png', mime: 'image/png', bytes: new Uint8Array() },
  ])
  const form = await new Response(body, { headers: { 'Content-Type': type } }).formData()
  expect([...form.keys()]).toEqual(['model', 'prompt', 'image[]', 'image[]'])
  expect(form.get('prompt')).toBe('一只猫\r\n"asleep"')
  const file = form.get('image[]') as File
  expect([file.name, file.type, Buffer.from(await file.arrayBuffer())]).toEqual([filename, 'image/png', bytes])
})
