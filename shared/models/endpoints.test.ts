import { expect, test } from 'vitest'
import { apiFormatOf } from './api-format'
import { isLocalEndpoint, isLocalServer, isOllamaEndpoint, isThisComputer, ollamaOrigin } from './endpoints'

test.each([
  ['http://localhost:1234/v1', 'custom', [true, true, false, true]],
  ['http://127.0.0.2/v1', 'custom', [true, true, false, false]],
  ['http://192.168.1.5:11434', 'custom', [true, true, true, false]],
  ['http://192.168.1.5:8080', 'ollama', [true, false, true, false]],
  ['http://127.0.0.1:8000/v1', 'kilnor', [false, false, false, true]],
  ['https://localhost.example.com/v1', 'custom', [false, false, false, false]],
])('%s of preset "%s"', (address, preset, expected) => {
  expect([
    isLocalEndpoint(address, preset),
    isLocalServer(address, preset),
    isOllamaEndpoint(address, preset),
    isThisComputer(address),
  ]).toEqual(expected)
})

test.each([
  ['http://192.168.1.5:11434/v1', undefined, 'http://192.168.1.5:11434'],
  [' https://ollama.test/', 'ollama', 'https://ollama.test'],
  ['https://me:key@firm.test/ai/ollama/v1/chat/completions', 'ollama', 'https://me:key@firm.test/ai/ollama'],
  ['localhost:11434/v1', 'ollama', null],
  ['https://api.test/v1', 'custom', null],
])('Ollama itself answers for %s', (address, preset, origin) => {
  expect(ollamaOrigin(address, preset)).toBe(origin)
})

test.each([
  [{ preset: 'custom', baseURL: 'https://api.anthropic.com/v1' }, 'anthropic'],
  [{ preset: 'custom', baseURL: 'https://api.anthropic.com.test/v1' }, 'openai'],
  [{ preset: 'anthropic', baseURL: 'https://relay.test' }, 'anthropic'],
  [{ preset: 'anthropic', baseURL: 'https://relay.test', format: 'openai' as const }, 'openai'],
])('the call style of %j', (provider, format) => {
  expect(apiFormatOf(provider)).toBe(format)
})
