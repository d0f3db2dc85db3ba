import { expect, test, vi } from 'vitest'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { MediaRoute } from '../../../shared/media/media-route'
import { HttpError } from '../../models/errors/http-error'
import { idleAreas, startChat, textIn } from '../engine.fixture'
import type { Generation, GenerationJob } from '../generation'

type Way = Pick<MediaRoute, 'kind' | 'api' | 'template'>

/** A generation area that notes its jobs. `make` may throw, or answer that nothing came. */
function generationOf(route: Way, make: (way: string) => boolean = () => true) {
  const ways: string[] = []
  const jobs: GenerationJob[] = []
  const maker = (way: string) => async (job: GenerationJob) => {
    ways.push(way)
    jobs.push(job)
    return make(way)
  }
  const generation: Generation = {
    resolveGenRoute: () => route as MediaRoute,
    startDirectVideoGeneration: maker('video'),
    generateViaTemplate: maker('template'),
    pictureViaImagesApi: maker('picture'),
    settleOrder: async (_route, { gen }) => ({
      prompt: gen?.prompt ?? '',
      params: {},
      images: [],
      videos: [],
      audios: [],
    }),
    explainGenError: () => ({ kind: 'server', message: 'explained', detail: '' }),
    addMediaUsage: usage => ({ ...usage, images: 1 }),
  }
  return { generation, ways, jobs }
}

const image = (api: MediaRoute['api'], template?: MediaRoute['template']): Way => ({
  kind: 'image',
  api,
  ...(template && { template }),
})
const edit = { edit: { image: 'zivel-file://att/a.png', marked: 'zivel-file://att/b.png', prompt: 'bluer' } }

test.each<[string, string, Way, Partial<ChatRequest>, string[]]>([
  ['a picture service with its own interface', 'seedream-4', image('ark', { url: '/x' }), {}, ['template']],
  ['a video service with its own interface', 'sora-2', { kind: 'video', api: 'openai' }, {}, ['video']],
  ['a plain picture interface', 'flux-1', image('openai'), {}, ['picture']],
  ['a picture to be changed', 'gpt-image-1', image('auto'), edit, ['picture']],
  ['a model that is asked by chat', 'gpt-image-1', image('chat'), {}, []],
])('%s', async (_, model, route, request, expected) => {
  const { generation, ways } = generationOf(route)
  const chat = await startChat({ generation })
  const events = await chat.ask('A lake', { model, ...request })
  expect(events.at(-1)?.type).toBe('done')
  expect(ways).toEqual(expected)
  expect(chat.service.requests).toHaveLength(expected.length ? 0 : 1)
})

test('when a media model can’t be asked by chat, the interface for media is tried', async () => {
  const { generation, ways, jobs } = generationOf(image('auto'))
  const chat = await startChat({ generation })
  const gen = { prompt: '#error endpoint', params: { ratio: '16:9', duration: '5' }, count: 2 }
  const request = { model: 'flux-1', gen: { ...gen, images: [], videos: [], audios: [] } }
  expect((await chat.ask('A lake', request)).at(-1)?.type).toBe('done')
  expect(ways).toEqual(['picture'])
  expect(jobs).toMatchObject([{ input: { prompt: '#error endpoint' }, count: 2 }])
  expect(chat.service.requests[0]?.body.messages[0]?.content).toBe('#error endpoint（16:9，5 秒）')
  await chat.ask('#finish stop', { model: 'flux-1' }) // an empty answer
  expect(ways).toEqual(['picture', 'picture'])
})

test('failures are explained, and a service without the interface leaves the first reason standing', async () => {
  const make = vi.fn<() => boolean>()
  const { generation } = generationOf(image('auto'), make)
  const chat = await startChat({ generation })
  make.mockImplementationOnce(() => {
    throw new HttpError(500, 'too blue')
  })
  expect((await chat.ask('#error request', { model: 'flux-1' })).at(-1)).toMatchObject({ message: 'explained' })
  make.mockImplementationOnce(() => {
    throw new HttpError(404, '')
  })
  expect((await chat.ask('#error filter', { model: 'flux-1' })).at(-1)).toMatchObject({ kind: 'filter' })
})

test('a change that was answered without a picture is not ordered once more', async () => {
  const { generation, ways } = generationOf(image('openai'), () => false)
  const chat = await startChat({ generation })
  const events = await chat.ask('Bluer', { model: 'gpt-image-1', ...edit })
  expect(events.at(-1)).toMatchObject({ type: 'error', kind: 'empty' })
  expect(ways).toEqual(['picture'])
})

test.each(['chat', 'openai'] as const)('a service that can’t change pictures gets them by chat: %s', async api => {
  const { generation, ways } = generationOf(image(api), () => {
    throw new HttpError(404, '')
  })
  const take = vi.fn(() => []) // news for the assistant are no wish for a picture
  const chat = await startChat({
    generation,
    notes: { ...idleAreas.notes, take },
  })
  const events = await chat.ask('#say Bluer now.', { model: 'gpt-image-1', ...edit })
  expect(events[0]).toMatchObject({ type: 'notice', message: expect.stringMatching(/^这个服务不支持图片编辑接口/) })
  expect(textIn(events)).toContain('Bluer now.')
  expect(ways).toEqual(['picture'])
  expect(take).not.toHaveBeenCalled()
})
