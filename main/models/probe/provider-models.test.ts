import { expect, test } from 'vitest'
import { listProviderModels } from './provider-models'

/** Asks the service at this address for its models to talk with. */
async function list(baseURL: string, data: object[]) {
  let asked = ''
  const fetch = async (url: string) => {
    asked = url
    return new Response(JSON.stringify({ data }))
  }
  const local = { ollamaCaps: async (_: string, id: string) => ({ chat: id !== 'bge-m3' }) }
  const service = { baseURL, apiKey: 'key', chat: true }
  const models = await listProviderModels(service, { fetch: fetch as never, local })
  return { query: new URL(asked).search, models }
}

const ids = ({ models }: Awaited<ReturnType<typeof list>>) => models.map(({ id }) => id)

test('a list begins with the models that a user most likely wants', async () => {
  const dated = [{ id: 'a', created: 1 }, { id: 'c', created: 3 }, { id: 'b', created: 2 }, { id: 'd' }]
  expect(ids(await list('https://api.openai.com/v1', dated))).toEqual(['c', 'b', 'a', 'd'])

  const popular = await list('https://openrouter.ai/api/v1', [{ id: '~latest', alias_target: 'c' }, ...dated])
  expect([popular.query, ...ids(popular)]).toEqual([
    '?supported_parameters=tools&sort=most-popular',
    ...['a', 'c', 'b', 'd', '~latest'],
  ])
  expect((await list('https://api.siliconflow.cn/v1', dated)).query).toBe('?sub_type=chat')
})

test('what Ollama keeps to itself in its list is asked of each model', async () => {
  const { models } = await list('http://localhost:11434/v1', [{ id: 'bge-m3' }, { id: 'qwen3' }])
  expect(models.map(({ caps }) => caps?.chat)).toEqual([false, true])
})
