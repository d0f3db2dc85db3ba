/*
 * Holds the token estimates to exact numbers, so any change to a weight, cap or rounding rule
 * shows up here. Texts and pictures are checked alone first, then a whole request that combines
 * them.
 */
import { expect, test } from 'vitest'
import {
  estimateAudioTokens,
  estimateMessageTokens,
  estimatePictureTokens,
  estimateTokenParts,
  estimateTokens,
} from './token-estimate'

test.each([
  ['', 0],
  ['hello world', 4],
  ['你好', 3],
  ['好'.repeat(100), 105],
  ['你好，hello', 5],
  ['𠀀𠀀', 3],
  ['😀😀', 1],
  ['한국', 3],
])('text %j takes %i tokens', (text, tokens) => {
  expect(estimateTokens(text)).toBe(tokens)
})

// For 5000 × 500 the scale is 2576 / 5000, which leaves 92 × 10 patches of 28 pixels, 920. A size
// of zero counts as unknown.
test.each([
  [1024, 1024, { 'gpt-4o': 1024, 'gemini-3': 1032, 'claude-4-5': 1399, 'claude-5': 1369, 'qwen-vl': 1282 }],
  [4000, 3000, { 'gpt-4o': 1536, 'gemini-3': 6192, 'claude-4-5': 1534, 'claude-5': 4784, 'qwen-vl': 1282 }],
  [384, 384, { 'gemini-3': 258 }],
  [5000, 500, { 'claude-fable-5-2': 920 }],
  [0, 0, { 'gpt-4o': 765, 'gemini-3': 765, 'claude-5': 765 }],
])('a picture of %i × %i', (width, height, byModel) => {
  for (const [model, tokens] of Object.entries(byModel))
    expect(estimatePictureTokens(model, width, height)).toBe(tokens)
})

test('a request is split by where its tokens come from', () => {
  expect(estimateMessageTokens([{ role: 'user', content: 'hi' }], [])).toBe(8)
  const parts = estimateTokenParts(
    [
      { role: 'system', content: 'be kind' },
      {
        role: 'user',
        content: [
          { type: 'text', text: 'hi' },
          { type: 'image_url', image_url: { url: 'data:image/png;base64,AAAA' } },
          { type: 'input_audio', input_audio: { data: 'AAAA', format: 'wav' } },
        ],
      },
      {
        role: 'assistant',
        content: null,
        tool_calls: [{ id: '1', type: 'function', function: { name: 'read', arguments: '{}' } }],
      },
    ],
    [{ type: 'function', function: { name: 'read', description: '', parameters: { type: 'object' } } }],
    'gpt-4o',
    data => (data.startsWith('data:') ? { w: 320, h: 32 } : { seconds: 3 }),
  )
  // Messages: 3 for the request, 4 + 1 for the user, 4 for the assistant, 2 + 3 for its call.
  // Media: ten 32-pixel patches, and 3 seconds at 10.
  expect(parts).toEqual({ system: 6, tools: 27, messages: 3 + 5 + 4 + 2 + 3, media: 10 + 30 })
  expect(estimateAudioTokens('gemini-3')).toBe(320)
})
