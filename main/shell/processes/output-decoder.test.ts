/*
 * Feeds the decoder UTF-8, GB18030 and terminal escapes in one stream, cut into pieces of several
 * sizes.
 */
import { expect, test } from 'vitest'
import { OutputDecoder } from './output-decoder'

const gbk = (...bytes: number[]) => Buffer.from(bytes)

test('output is readable in any encoding and wherever it is cut', () => {
  const parts = [
    Buffer.from('\u001b[31m编译\u001b[0m 完成 👍\n'),
    gbk(0xc4, 0xe3, 0xba, 0xc3, 0x0a),
    Buffer.from('再见'),
  ]
  const bytes = Buffer.concat(parts)
  // Size 1 cuts through every character of several bytes and every escape; 1000 passes everything
  // at once.
  for (const size of [1, 2, 3, 5, 1000]) {
    const decoder = new OutputDecoder()
    let text = ''
    for (let i = 0; i < bytes.length; i += size) text += decoder.write(bytes.subarray(i, i + size))
    expect(text + decoder.end(), `pieces of ${size}`).toBe('编译 完成 👍\n你好\n再见')
  }
})
