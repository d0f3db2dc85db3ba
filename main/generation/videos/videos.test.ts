/*
 * Runs the whole path from a generate_video call or a direct request to the stored file, against a
 * practice service that records each submitted job. Words such as "!stall" or "!fails" in a prompt
 * select how that service behaves, so a row of a table is mostly an interface name plus such
 * words. The tests then compare three views of one run: the jobs the service received, the slots
 * and events shown to the user, and the text handed back to the model. A test sets its environment
 * and service switches before it makes the call they affect.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import type { ContentPart } from '../../../shared/models/provider-messages'
import type { ModelEntry } from '../../../shared/models/providers'
import type { FunctionTool } from '../../../shared/tools/tool'
import { practiceClip, practicePicture } from '../../../tests/services/media-files'
import { lookingPower, patience, picturePart, slotsIn, startGenerating } from '../generation.fixture'

// The stall limit is changed through the environment by one test below; without this it would stay
// in force for the tests after it.
afterEach(() => vi.unstubAllEnvs())

const wishes = { prompt: 'A lake', resolution: '1080p', ratio: '9:16', duration: 10 }
const data = expect.stringMatching(/^data:image\/png;base64,/)

// Each row gives the interface, words added to the prompt, the path that must be called, and the
// part of the body that matters. The same four wishes come out differently: "1080p" is sent as
// "1080P" to DashScope, and the duration goes as both seconds and duration to "/videos".
test.each<[string, Partial<ModelEntry>, string, string, object]>([
  [
    '"/videos"',
    { api: 'auto' },
    '',
    '/v1/videos',
    { resolution: '1080p', aspect_ratio: '9:16', seconds: 10, duration: 10 },
  ],
  [
    'a relay without "/videos"',
    { api: 'auto' },
    ' !old',
    '/v1/video/generations',
    { aspect_ratio: '9:16', duration: 10 },
  ],
  [
    'Ark',
    { api: 'ark' },
    ' !lost',
    '/v1/contents/generations/tasks',
    { content: [{ type: 'text' }], ratio: '9:16', duration: 10 },
  ],
  [
    'DashScope',
    { api: 'dashscope' },
    '',
    '/api/v1/services/aigc/video-generation/video-synthesis',
    { parameters: { resolution: '1080P', ratio: '9:16', duration: 10 } },
  ],
])('a video is made through %s', async (_, model, words, path, body) => {
  const making = await startGenerating({ models: [model] })
  const { slots, text } = await making.call('generate_video', { ...wishes, prompt: `A lake${words}` })
  // An array given to toMatchObject must have the same length, so this also proves that exactly
  // one job was recorded, even in the row where the relay lacks the first path.
  expect(making.jobs).toMatchObject([{ path, body, headers: { authorization: 'Bearer practice-key' } }])
  expect(slots).toMatchObject([{ status: 'done', taskId: 'task-1', w: 640, h: 360 }])
  expect(readFileSync(making.pathOf(slots[0]?.src)).equals(practiceClip)).toBe(true)
  expect(text).toMatch(
    /^Done: the video \(1080p, 9:16, 10 s\) now shown to the user below — v1 in the media list\. It was made from the prompt alone: no picture was used\. Don't/,
  )
  expect(await making.listed()).toEqual([])
})

// In the fourth column each letter is one attachment: "p" a picture, "v" a video. A body as the
// last value means the job is submitted; a pattern means the call is refused with that text.
test.each<[string, Partial<ModelEntry>, boolean, string, object | RegExp]>([
  [
    'a picture as a file of the form',
    { api: 'openai' },
    false,
    'p',
    { input_reference: 'reference.png image/png', seconds: '4' },
  ],
  [
    'uploaded media',
    { api: 'openai' },
    true,
    'pv',
    { images: [expect.stringMatching(/reference.png$/)], videos: [expect.stringMatching(/mp4$/)] },
  ],
  [
    'no video without uploads',
    { api: 'openai' },
    false,
    'v',
    /^Error: 「practice-video」的视频接口没法接收参考视频或音频.*再试。$/,
  ],
  [
    'a first frame',
    { api: 'ark' },
    false,
    'p',
    { ratio: 'adaptive', content: [{}, { role: 'first_frame', image_url: { url: data } }] },
  ],
  [
    'references',
    { api: 'ark' },
    false,
    'pp',
    { content: [{}, { role: 'reference_image' }, { role: 'reference_image' }] },
  ],
  ['a list of pictures', { api: 'relay' }, false, 'pp', { image: data, images: [data, data] }],
  ['several pictures at the second interface', { api: 'auto' }, false, 'pp', { image: data, images: [data, data] }],
  ['no video where the template has no place', { api: 'siliconflow' }, false, 'v', /的接口不支持参考视频（/],
])('what the user attached goes along: %s', async (_, model, takesUploads, kinds, expected) => {
  const making = await startGenerating({
    models: [model],
    media: { defaults: { resolution: '', ratio: '', duration: '' } },
  })
  making.service.media.takesUploads = takesUploads
  const picture = picturePart(await making.stored('a.png', await practicePicture(1)))
  const video: ContentPart = { type: 'video_url', video_url: { url: await making.stored('a.mp4', practiceClip) } }
  // Letters become parts in their order, and "pp" passes the very same picture twice. The rows
  // expect two entries for it, so equal references must not be merged into one.
  const { text } = await making.call(
    'generate_video',
    { prompt: 'Dance' },
    {},
    [...kinds].map(kind => (kind === 'p' ? picture : video)),
  )
  // Comparing the text together with an empty job list shows that the refusal comes before
  // anything is submitted.
  if (expected instanceof RegExp) expect([text, making.jobs]).toEqual([expect.stringMatching(expected), []])
  else expect(making.jobs).toMatchObject([{ body: expected }])
})

// The last column lists the range asked for by each download request in turn, undefined where the
// request had none. After a stall the second request starts at half the clip's length, rounded
// down, which is the first byte not yet received.
test.each<[string, ModelEntry['api'], string, unknown[]]>([
  ['stalls half-way', 'ark', '!stall', [undefined, `bytes=${Math.floor(practiceClip.length / 2)}-`]],
  ['comes from a server that ignores ranges', 'openai', '!stall !noranges', [undefined, expect.any(String)]],
  ['is an error page, but the service has a copy', 'openai', '!page', [undefined]],
  ['is announced in rarer words', 'openai', '!rarely', [undefined]],
  ['is announced in words that the template lacks', 'relay', '!rarely', [undefined]],
])('a download that %s still brings the video', async (_, api, prompt, downloads) => {
  vi.stubEnv('TAVRIN_VIDEO_STALL_MS', '1000')
  const making = await startGenerating({ models: [{ api }] })
  const { slots } = await making.call('generate_video', { prompt })
  // Comparing all bytes matters most where ranges are ignored: the second answer then starts at
  // byte 0 again, and adding it to the half already stored would give a file that is too long.
  expect(readFileSync(making.pathOf(slots[0]?.src)).equals(practiceClip)).toBe(true)
  expect(making.jobs).toMatchObject([{ downloads }])
})

test('a download that an earlier run has begun is gone on with', async () => {
  const making = await startGenerating({ models: [{ api: 'ark' }] })
  const [service] = making.program.settings.current.providers
  // The draft is found by the address of the download, so this must equal the address the service
  // will announce. The first job of a run is task-1, hence the name.
  const address = `${new URL(service?.baseURL ?? '').origin}/files/task-1.mp4`
  // Bytes 0 to 4999 are already there, so the one download request has to begin at offset 5000.
  writeFileSync(making.program.attachments.draftPath(address), practiceClip.subarray(0, 5000))
  const { slots } = await making.call('generate_video', { prompt: 'A lake' })
  expect(readFileSync(making.pathOf(slots[0]?.src)).equals(practiceClip)).toBe(true)
  expect(making.jobs).toMatchObject([{ downloads: ['bytes=5000-'] }])
})

// The optional last column is the task's id. It is left out where the failure comes before a task
// exists, and the expected number of jobs follows from it.
test.each<[string, ModelEntry['api'], string, string, string?]>([
  ['the content filter', 'openai', '!filter', '内容安全审核'],
  ['an unknown model, though a second interface is tried', 'auto', '!unknown', '这个服务没有「practice-video」'],
  ['a late failure, though it sounds busy', 'relay', '!fails', '生成失败：The renderer is overloaded.', 'task-1'],
  ['a failure in rarer words', 'openai', '!fails !rarely', '生成失败：The renderer is overloaded.', 'task-1'],
  ['a failure that the template lacks', 'ark', '!fails !rarely', '生成失败：The renderer is overloaded.', 'task-1'],
  ['error pages in place of the video', 'openai', '!gone', '结果下载失败', 'task-1'],
  ['an error page from a task service', 'ark', '!page', '结果下载失败', 'task-1'],
  ['an address that wants another key', 'ark', '!no401', '结果下载失败：API Key 无效或已过期（401）', 'task-1'],
  ['an address and a copy that refuse', 'openai', '!no400', '结果下载失败：请求参数有误（400）', 'task-1'],
  ['a download that breaks off', 'ark', '!breaks', '下载断了', 'task-1'],
  ['a template that was never written', 'custom', 'A lake', '接口模板还没填写'],
])('%s is told to the user and the model, and nothing is submitted twice', async (_, api, prompt, words, taskId) => {
  const making = await startGenerating({ models: [{ api }] })
  const { slots, text, meta } = await making.call('generate_video', { prompt })
  const failure = { error: expect.stringContaining(words), ...(taskId && { taskId }) }
  expect([slots[0], meta]).toMatchObject([{ status: 'error', ...failure }, failure])
  // The expected words go into the pattern unescaped. The brackets in "（401）" are full-width and
  // so stand for themselves; ASCII brackets in a new row would form a group instead.
  expect(text).toMatch(new RegExp(`^Error: .*${words}.*${taskId ?? ''}`))
  // A task that exists and did not fail has made its video, and just fetching it went wrong. So
  // "!gone" with task-1 gives true, "!fails" with task-1 gives false, and "!filter" without a task
  // gives false. Only in the first case must the slot be marked unfetched and the model be told
  // not to call again.
  const isPaid = taskId !== undefined && !prompt.includes('!fails')
  expect([slots[0]?.unfetched ?? false, text.includes("don't call generate_video for it again")]).toEqual([
    isPaid,
    isPaid,
  ])
  expect(making.jobs).toHaveLength(taskId ? 1 : 0)
})

// The default of 7 s set below appears where the model can take it, as within 2–15 or 4–8. The
// openai row offers just 4, 8 and 12, so its default is 4.
test.each<[Partial<ModelEntry>, string, string[] | undefined]>([
  [{ api: 'ark' }, 'duration (时长): 5 / 10 s (or any 2–15) (default 7).', ['16:9', 'adaptive']],
  [{ api: 'openai' }, 'duration (时长): 4 / 8 / 12 s (default 4).', ['16:9']],
  [{ api: 'relay', durations: '4-8' }, 'duration (时长): 5 s (or any 4–8) (default 7).', ['21:9']],
  [{ caps: { ratios: ['1:1'] } }, 'impossible — try it; fixed by the model: ratio 1:1.', undefined],
])('the model is told what %j can do', async (model, words, ratios) => {
  const making = await startGenerating({
    models: [model],
    media: { defaults: { resolution: '720p', ratio: '16:9', duration: '7' } },
  })
  await making.ask('Hello')
  // Reads the tool as the chat service received it, and relies on it being the first in the list.
  const [tool] = (making.service.requests[0]?.body.tools ?? []) as FunctionTool[]
  expect(tool?.function.description).toContain(words)
  // A ratio fixed by the model leaves nothing to choose, so in the last row the parameter must be
  // absent from the schema altogether.
  expect(tool?.function.parameters.properties?.ratio).toEqual(
    ratios && { type: 'string', enum: expect.arrayContaining(ratios) },
  )
})

test('settings that the user has not chosen are asked for first', async () => {
  const making = await startGenerating({ media: { ask: true } })
  // The number 720 is accepted and becomes "720p". The ratio "2:1" is not, so it counts as missing
  // just like the duration, which was not given at all.
  const { events, text, meta } = await making.call('generate_video', {
    prompt: 'A lake',
    resolution: 720,
    ratio: '2:1',
  })
  expect(text).toMatch(/^Not made yet: the user hasn't chosen aspect ratio \(画面比例\), duration \(时长\)\./)
  expect(meta).toMatchObject({ missing: ['ratio', 'duration'], params: { resolution: '720p' } })
  // Asking comes before any visible or paid step: no job is submitted and the page is not told
  // that a generation has begun.
  expect([making.jobs, events.filter(({ type }) => type === 'gen_start')]).toEqual([[], []])
})

// Nobody may be there to answer in such a run, so even with asking switched on the missing
// resolution and duration are filled in, here with 720p and 4 s.
test.each([{ taskId: 'task' }, { cronId: 'timer' }])(
  'a run of %j, which begins by itself, takes the usual ones',
  async request => {
    const making = await startGenerating({ media: { ask: true } })
    const { text } = await making.call('generate_video', { prompt: 'A lake', ratio: '9:16' }, request)
    expect(text).toMatch(/^Done: the video \(720p, 9:16, 4 s\)/)
  },
)

test('the count is cut to the power mode, one failure leaves the rest, and the model sees what was made', async () => {
  const making = await startGenerating()
  const frames = [await making.stored('frame.png', await practicePicture(1))]
  // Not awaited yet: the call waits for the page to describe the finished video, and that answer
  // is given only further down. Awaiting it here would block the test.
  const calling = making.call(
    'generate_video',
    { prompt: '!second', count: '3' },
    { power: { ...lookingPower, mode: 'save' } },
  )
  const [asked] = await vi.waitUntil(() => making.page.heardOn('facts:request')[0], patience)
  // The id from the request ties this answer to the waiting call.
  await making.page.invoke('facts:result', (asked as { id: string }).id, {
    frames,
    duration: 2,
    w: 640,
    h: 360,
    audio: false,
  })
  const { text, meta } = await calling
  // Three were asked for as text, the power mode cuts that to 2, and "!second" makes one of those
  // fail, which leaves 1.
  expect(meta).toMatchObject({ count: 2, made: 1 })
  expect(text).toMatch(
    /^Done: the video .* 1 of 2 failed: .*审核.* You are shown the video .*redos left for this request: 1/,
  )
  // The empty object matches whatever the first part is, but the array still has to hold exactly
  // these five parts in this order.
  expect(making.service.requests.at(-1)?.body.messages.at(-1)?.content).toMatchObject([
    {},
    { text: 'The video generate_video just made, as Tavrin sees and hears it:' },
    { text: 'The video: 2 s, 640×360 — 1 frames spread over it, in order:' },
    { type: 'image_url' },
    { text: 'No sound.' },
  ])
})

test('a service that says "too many tasks" gets its jobs one after the other', async () => {
  const making = await startGenerating()
  const { slots, events } = await making.call(
    'generate_video',
    { prompt: '!busy !lost', count: 3 },
    { power: { ...lookingPower, see: undefined } },
  )
  expect(slots.map(slot => slot.status)).toEqual(['done', 'done', 'done'])
  // Three videos leave three jobs, so trying again after a refusal must not add a fourth.
  expect(making.jobs).toHaveLength(3)
  expect(making.pauses).toContain(2000)
  expect(events).toContainEqual(
    expect.objectContaining({ job: expect.objectContaining({ label: '排队中', stage: 'queued' }) }),
  )
})

test('a large reference reaches the service whole', async () => {
  const making = await startGenerating({ models: [{ api: 'relay' }] })
  // The filler adds 5 MiB, which base64 turns into about 7 million characters in the body.
  const video = Buffer.concat([practiceClip, Buffer.alloc(5 * 1024 * 1024, 'frames')])
  const gen = {
    prompt: '',
    params: {},
    count: 1,
    images: [],
    videos: [await making.stored('a.mp4', video)],
    audios: [],
  }
  await making.ask('', { model: 'practice-video', providerId: 'practice0001', gen })
  const sent = JSON.stringify(making.jobs[0]?.body)
  // The quotation marks belong to the searched text, so a value that is cut short or has something
  // appended does not match. Checking a boolean keeps those millions of characters out of a
  // failure message.
  expect(sent.includes(`"data:video/mp4;base64,${video.toString('base64')}"`)).toBe(true)
})

// Here no tool is called: the request itself names the video model and carries the prompt, the
// count and the references in gen.
test('a video model of any name as the chat model makes its own videos, and its failure ends the answer', async () => {
  const making = await startGenerating({ models: [{ id: 'ep-1', api: 'ark' }] })
  const images = [await making.stored('a.png', await practicePicture(1))]
  const gen = { prompt: '@图片1 moves', params: { duration: '8' }, count: 2, images, videos: [], audios: [] }
  const request = { model: 'ep-1', providerId: 'practice0001', gen }
  const events = await making.ask('', request)
  expect(events[0]).toMatchObject({
    type: 'gen_start',
    prompt: '图片1 moves',
    count: 2,
    refs: { images: 1 },
    inputs: { images },
  })
  expect(slotsIn(events)).toMatchObject([{ status: 'done' }, { status: 'done' }])
  // Usage is reported once per video, not once per request, and counts 2 seconds each although 8
  // were asked for.
  expect(events.filter(event => event.type === 'usage')).toMatchObject(
    Array(2).fill({ usage: { videos: 1, videoSec: 2 } }),
  )
  const failing = await making.ask('', { ...request, gen: { ...gen, prompt: '!fails', count: 1 } })
  // The request before this one used up task-1 and task-2, so the failing job is the third.
  expect(failing.at(-1)).toMatchObject({
    type: 'error',
    message: '生成失败：The renderer is overloaded.',
    taskId: 'task-3',
  })
})
