/*
 * Checks how a service's models are asked for, ordered and given their abilities, with made-up
 * answers in place of the network. The helper runs one listing and hands back both the query that
 * was sent and the models that came of it, so a test can check the question along with the answer.
 */
import { expect, test } from 'vitest'
import { listProviderModels } from './provider-models'

/** Asks the service at this address for its models to talk with. */
async function list(baseURL: string, data: object[]) {
  let asked = ''
  const fetch = async (url: string) => {
    asked = url
    return new Response(JSON.stringify({ data }))
  }
  // Just one id is said not to chat, which shows whether each model was asked about by its own
  // name.
  const local = { ollamaCaps: async (_: string, id: string) => ({ chat: id !== 'bge-m3' }) }
  const service = { baseURL, apiKey: 'key', chat: true }
  const models = await listProviderModels(service, { fetch: fetch as never, local })
  return { query: new URL(asked).search, models }
}

const ids = ({ models }: Awaited<ReturnType<typeof list>>) => models.map(({ id }) => id)

test('a list begins with the models that a user most likely wants', async () => {
  // The dates 3, 2, 1 give c, b, a. The entry without a date counts as 0 and comes last.
  const dated = [{ id: 'a', created: 1 }, { id: 'c', created: 3 }, { id: 'b', created: 2 }, { id: 'd' }]
  expect(ids(await list('https://api.openai.com/v1', dated))).toEqual(['c', 'b', 'a', 'd'])

  // Here the service's own order a, c, b, d has to stay in spite of the dates. Only the alias
  // moves, from first to last.
  const popular = await list('https://openrouter.ai/api/v1', [{ id: '~latest', alias_target: 'c' }, ...dated])
  expect([popular.query, ...ids(popular)]).toEqual([
    '?supported_parameters=tools&sort=most-popular',
    ...['a', 'c', 'b', 'd', '~latest'],
  ])
  expect((await list('https://api.siliconflow.cn/v1', dated)).query).toBe('?sub_type=chat')
})

test('OpenRouter is asked for what makes pictures and videos, too, and for what its videos can be', async () => {
  const video = { id: 'veo', architecture: { output_modalities: ['video'] } }
  const lists: Record<string, object[]> = {
    '/api/v1/models?output_modalities=all&sort=most-popular': [{ id: 'chat' }, video],
    '/api/v1/videos/models': [
      { id: 'veo', supported_durations: [4, 8], supported_aspect_ratios: ['16:9'], supported_resolutions: ['1080p'] },
    ],
  }
  // An address that isn't among the lists gets an answer without data, which reads as an empty
  // list, so a wrong query makes the comparison fail.
  const fetch = async (url: string) =>
    new Response(JSON.stringify({ data: lists[url.slice('https://openrouter.ai'.length)] }))
  const service = { baseURL: 'https://openrouter.ai/api/v1', apiKey: 'key' }
  expect(await listProviderModels(service, { fetch: fetch as never, local: { ollamaCaps: async () => ({}) } })).toEqual(
    [
      { id: 'chat' },
      { id: 'veo', caps: { chat: false, video: true, durations: [4, 8], ratios: ['16:9'], resolutions: ['1080p'] } },
    ],
  )
})

test('OpenRouter’s list is open to all, so a wrong key is tried where it is refused', async () => {
  const fetch = async (url: string) =>
    url.endsWith('/key')
      ? new Response('{"error":{"message":"No user"}}', { status: 401 })
      : new Response('{"data":[]}')
  const ask = (apiKey: string) =>
    listProviderModels(
      { baseURL: 'https://openrouter.ai/api/v1', apiKey },
      { fetch: fetch as never, local: { ollamaCaps: async () => ({}) } },
    )
  await expect(ask('wrong')).rejects.toThrow('No user')
  // Without a key nothing is asked at /key, so its 401 can't spoil the list.
  expect(await ask('')).toEqual([])
})

test('what Ollama keeps to itself in its list is asked of each model', async () => {
  const { models } = await list('http://localhost:11434/v1', [{ id: 'bge-m3' }, { id: 'qwen3' }])
  expect(models.map(({ caps }) => caps?.chat)).toEqual([false, true])
})
