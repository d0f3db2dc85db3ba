/*
 * Checks which orders go out for given models at several picture and video services, and which
 * calls are refused before any order exists. A test starts its own `making` from an address and a
 * model list, stores practice media in it, and generates through `call` or, for a marked edit,
 * through `ask`. The outcome is read from two sides: the text or events that come back, and
 * `making.jobs` with the bodies that were ordered. Jobs add up within one `making`, so reading
 * `jobs[0]` relies on nothing having been ordered earlier.
 */
import { expect, test } from 'vitest'
import { isPictureModel } from '../../shared/models/model-kinds'
import { practiceClip, practicePicture } from '../../tests/services/media-files'
import { picturePart, startGenerating } from './generation.fixture'

const openAi = 'http://api.openai.com/v1'
const alibaba = 'http://dashscope.aliyuncs.com/v1'
const ark = 'http://ark.cn-beijing.volces.com/v1'
const openRouter = 'http://openrouter.ai/v1'
const siliconFlow = 'http://api.siliconflow.cn/v1'
const zhipu = 'http://open.bigmodel.cn/v1'

/**
 * One entry is one run, true with a picture attached. `either` therefore makes two runs, first
 * from words alone.
 */
const words = [false]
const picture = [true]
const either = [false, true]

// The optional last column is spread over the common wishes, so a row can add a duration; rows
// without it ask for none.
test.each<[address: string, model: string, withPicture: boolean[], args?: object]>([
  [openAi, 'gpt-image-2.6-flare', either],
  [alibaba, 'qwen-image-3.0', either],
  [ark, 'doubao-seedream-5-0-pro-260628', either],
  [openRouter, 'black-forest-labs/flux.2-pro', either],
  [siliconFlow, 'Qwen/Qwen-Image', either],
  [siliconFlow, 'Kwai-Kolors/Kolors', words],
  [zhipu, 'glm-image', words],
  [alibaba, 'wan2.6-t2v', words],
  [alibaba, 'wan2.7-t2v', words],
  [alibaba, 'wan2.7-i2v', picture],
  [alibaba, 'wan2.7-r2v', picture],
  [alibaba, 'wan3.0-video', either],
  [alibaba, 'happyhorse-1.1-t2v', words],
  [ark, 'doubao-seedance-2-5-260628', either, { duration: 30 }],
  [ark, 'doubao-seedance-2-0-fast-260128', either, { duration: 3 }],
  [ark, 'doubao-seedance-1-5-pro-251215', either, { duration: 15 }],
  [openRouter, 'google/veo-3.1', either],
  [siliconFlow, 'Wan-AI/Wan2.2-I2V-A14B', either],
  [zhipu, 'cogvideox-3', either],
])('at %s %s makes what it is asked for, without a refusal', async (address, id, ways, more) => {
  for (const isAttached of ways) {
    // Started anew for each run: with a shared one, the second run of `either` would count two
    // jobs and read the body of the first.
    const making = await startGenerating({ address, models: [{ id }] })
    const attached = isAttached ? [picturePart(await making.stored('a.png', await practicePicture(1)))] : []
    const tool = isPictureModel(id) ? 'generate_image' : 'generate_video'
    const wishes = { prompt: 'A lake', ratio: '16:9', resolution: '1080p', ...more }
    const { text, slots } = await making.call(tool, wishes, {}, attached)
    expect(text).toMatch(/^Done/)
    expect(slots).toMatchObject([{ status: 'done', src: expect.stringMatching(/^zivel-file:/) }])
    expect(making.jobs).toHaveLength(1)
    expect(making.service.media.faults).toEqual([])
    // A picture shows in the body as a data URL or under a file name. Comparing with `isAttached`
    // also proves that a run from words sends none.
    expect(/data:image|image-1\.png/.test(JSON.stringify(making.jobs[0]?.body))).toBe(isAttached)
  }
})

// `most` is the highest count that is still accepted; 0 stands for a model that takes no pictures.
test.each<[address: string, model: string, most: number]>([
  [siliconFlow, 'Qwen/Qwen-Image-Edit-2509', 3],
  [siliconFlow, 'Qwen/Qwen-Image-Edit', 1],
  [zhipu, 'glm-image', 0],
  [alibaba, 'qwen-image-3.0', 3],
  [ark, 'doubao-seedance-1-0-pro-250528', 4],
  [siliconFlow, 'Wan-AI/Wan2.2-I2V-A14B', 1],
])('at %s %s gets up to %i pictures, and is not asked with more', async (address, id, most) => {
  const making = await startGenerating({ address, models: [{ id }] })
  const picture = picturePart(await making.stored('a.png', await practicePicture(1)))
  const tool = isPictureModel(id) ? 'generate_image' : 'generate_video'
  // The same picture is repeated, so duplicates count towards the limit: with `most` 3, four
  // copies are refused and three go out.
  const draw = (count: number) => making.call(tool, { prompt: 'A lake' }, {}, Array(count).fill(picture))
  // The refused call has to come first. It leaves no job behind, so `jobs[0]` below belongs to the
  // accepted call.
  expect((await draw(most + 1)).text).toMatch(most ? `takes at most ${most} at once` : 'takes no pictures')
  expect(making.jobs).toEqual([])
  expect((await draw(most)).text).toMatch(/^Done/)
  // `match` gives null when nothing is found, as in the row with 0.
  expect(JSON.stringify(making.jobs[0]?.body).match(/data:image/g) ?? []).toHaveLength(most)
  expect(making.service.media.faults).toEqual([])
})

// `pictures` is how many reach the service: the original and the marked copy, or just one where
// the model takes no more.
test.each<[address: string, model: string, pictures: number]>([
  [ark, 'doubao-seedream-5-0-pro-260628', 2],
  [alibaba, 'qwen-image-3.0', 2],
  [openRouter, 'black-forest-labs/flux.2-pro', 2],
  [siliconFlow, 'Qwen/Qwen-Image-Edit-2509', 2],
  [siliconFlow, 'Qwen/Qwen-Image-Edit', 1],
])('at %s %s sees what the user has marked', async (address, model, pictures) => {
  const making = await startGenerating({ address, models: [{ id: model }] })
  const stored = async (i: number) => making.stored(`${i}.png`, await practicePicture(i))
  const [image, marked] = [await stored(1), await stored(2)]
  const edit = { image, marked, mask: image, prompt: '改成白色' }
  const sent = [image, marked].map(picturePart)
  const content = [{ type: 'text' as const, text: '第 2 张图用红色色块标出了位置。修改要求：改成白色' }, ...sent]
  const request = { model, providerId: 'practice0001', edit, messages: [{ role: 'user' as const, content }] }
  expect((await making.ask('', request)).at(-1)).toMatchObject({ type: 'done' })
  const order = JSON.stringify(making.jobs[0]?.body)
  expect(order.match(/data:image/g)).toHaveLength(pictures)
  // Picture 2 is the marked copy, so where a single picture is sent, it must be this one and not
  // the original.
  expect(order).toContain((await practicePicture(2)).toString('base64'))
  // With one picture the words can't speak of a second; they must say instead that the coloured
  // blocks are no part of the image.
  expect(order).toMatch(
    pictures === 1 ? /色块只标出需要修改的位置，不是画面的一部分.*：改成白色/ : /第 2 张图.*：改成白色/,
  )
})

test('usual settings that a model does not know are left to it', async () => {
  const defaults = { resolution: '1080p', ratio: '16:9', duration: '30' }
  const models = [{ id: 'doubao-seedance-2-0-fast-260128' }]
  const making = await startGenerating({ address: ark, models, media: { defaults } })
  expect((await making.call('generate_video', { prompt: 'A lake' })).text).toMatch(/^Done/)
  // The call names neither value, so 1080p and 30 come from the defaults alone, yet the order
  // carries 720p and 5.
  expect(making.jobs).toMatchObject([{ body: { resolution: '720p', duration: 5 } }])
})

test('a model of OpenRouter that draws in its answers is asked for pictures there', async () => {
  const data = (await practicePicture(1)).toString('base64')
  const making = await startGenerating({
    address: openRouter,
    models: [{ id: 'google/gemini-3-flash-image', caps: { chat: true } }],
    answer: () => `#say ![](data:image/png;base64,${data})`,
  })
  expect((await making.call('generate_image', { prompt: 'A lake' })).text).toMatch(/^Done/)
  // Requests without `modalities` are dropped first, so exactly one may have asked for pictures.
  expect(making.service.requests.map(({ body }) => body.modalities).filter(Boolean)).toEqual([['image', 'text']])
  expect(making.jobs).toEqual([])
})

test('a reference video for Seedance is refused before the order, with the reason, and goes nowhere', async () => {
  const making = await startGenerating({ address: ark, models: [{ id: 'doubao-seedance-2-0-260128' }] })
  const url = await making.stored('a.mp4', practiceClip)
  const { text } = await making.call('generate_video', { prompt: 'Dance' }, {}, [
    { type: 'video_url', video_url: { url } },
  ])
  // The end of the pattern allows no full-width bracket after the reason, so a bracketed addition
  // would fail here.
  expect(text).toMatch(/^Error: 「doubao-seedance-2-0-260128」不支持这台电脑上的参考视频，只收公开网址上的。[^（]*$/)
  expect(making.jobs).toEqual([])
})
