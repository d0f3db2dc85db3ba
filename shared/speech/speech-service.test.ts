/*
 * Checks which provider and model turn speech into text. Each row gives the user's choice and a
 * list of providers, and the answer is flattened to one string that ends in "auto" where the
 * service was not the user's own pick. The order of the providers matters in several rows.
 */
import { expect, test } from 'vitest'
import type { ProviderEntry } from '../models/providers'
import { pickSpeechService } from './speech-service'

/** A model with "!" before it is switched off. */
function service(id: string, baseURL: string, models: string[], enabled = true): ProviderEntry {
  const entries = models.map(model => ({ id: model.replace('!', ''), enabled: !model.startsWith('!'), vision: false }))
  return { id, name: id, preset: 'custom', baseURL, apiKey: '', enabled, models: entries }
}

const chat = service('chat', 'https://notopenai.com/v1', ['laserjet', 'watts'])
const known = service('known', 'https://api.groq.com/openai/v1', ['llama'])
/**
 * Picked automatically, it gives its enabled model. Named by the user, it gives the first listed
 * one, even though that is switched off.
 */
const listed = service('listed', 'no address', ['!whisper-1', 'Qwen3-ASR'])
const openAi = service('openai', 'https://api.openai.com/v1', ['gpt-6', '!gpt-4o-transcribe', 'whisper-1'])
const off = service('off', 'https://api.openai.com/v1', ['whisper-1'], false)

// A listed speech model of any enabled provider goes before a known service's default, whatever
// their order. A named provider that is disabled, or has no model to offer, falls through to the
// automatic choice.
test.each<[string | null, string, ProviderEntry[], string | null]>([
  ['local', '', [], 'offline sense-voice'],
  [null, 'whisper-1', [chat, off], null],
  [null, '', [known, listed], 'listed Qwen3-ASR auto'],
  [null, '', [chat, known], 'known whisper-large-v3-turbo auto'],
  ['chat', ' omni ', [listed, chat], 'chat omni'],
  ['listed', '', [listed], 'listed whisper-1'],
  ['known', ' ', [listed, known], 'known whisper-large-v3-turbo'],
  ['chat', '', [chat, known], 'known whisper-large-v3-turbo auto'],
  ['off', 'whisper-1', [off, known], 'known whisper-large-v3-turbo auto'],
  [null, '', [openAi], 'openai gpt-transcribe auto'],
  ['openai', 'whisper-1', [openAi], 'openai gpt-transcribe'],
  ['openai', '', [openAi], 'openai gpt-transcribe'],
])('%s with the model "%s"', (providerId, model, providers, expected) => {
  const choice = pickSpeechService({ voice: { providerId, model, language: 'auto' }, providers })
  expect(choice && `${choice.provider?.id ?? 'offline'} ${choice.model}${choice.auto ? ' auto' : ''}`).toBe(expected)
})
