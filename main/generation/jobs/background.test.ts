/*
 * Puts picture and video generation through its failures and interruptions, against a practice
 * service whose `jobs` show what was really ordered. Marks in a prompt, such as `!held` or
 * `!gone`, choose how that service behaves, so a test can catch a job halfway, change something
 * and let it go on. Many tests order something, spoil it, invoke `gen:retry` or a `gen:bg:`
 * channel, and then look at the outcomes from `ended`. The length of `jobs` tells a result that
 * was fetched again from one that was ordered twice.
 */
import { existsSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { GenRetryRequest } from '../../../shared/chat/generation'
import type { ModelEntry } from '../../../shared/models/providers'
import { practicePicture } from '../../../tests/services/media-files'
import { patience, picturePart, slotsIn, startGenerating } from '../generation.fixture'
import { BackgroundGenJobs } from './background-jobs'

type MediaTask = Awaited<ReturnType<typeof startGenerating>>

/**
 * The stored jobs as they lie on disk. Tests read and write the text itself, since that is what a
 * restart would find.
 */
const fileOf = ({ program }: MediaTask) => join(program.dataDir, 'jobs.json')
/**
 * Sent as a chat message, this text leads to a tool call with these arguments, so a test can start
 * a job from within an answer and then abort that answer.
 */
const call = (args: object) => `#call generate_video ${JSON.stringify(args)}`

// With one place and two videos, the first runs as task-1 while the second waits in line. That
// lets one order show both states.
test('in the background the turn goes on at once; a result is kept until a page has taken it', async () => {
  const making = await startGenerating({ media: { background: true }, provider: { maxJobs: 1 } })
  const { text, meta } = await making.call('generate_video', { prompt: '!held', count: 2 })
  expect(text).toMatch(/^Started: the video model is making 2 videos .* 1 of them wait for a free place/)
  expect(meta).toMatchObject({ bg: true, count: 2 })
  expect(await making.listed()).toMatchObject([{ job: { taskId: 'task-1' } }, { job: { stage: 'queued' } }])
  expect(making.program.work.count('running')).toBe(1) // quitting would lose the second
  const written = readFileSync(fileOf(making), 'utf8')
  // The match also fixes the length: only the job that has a ticket from its service is in the
  // file. The queued one has no id to be followed by.
  expect(JSON.parse(written)).toMatchObject([{ ticket: { id: 'task-1', via: 'videos' } }])
  expect(written).not.toContain('practice-key')

  // Finishing the held jobs once would not do. The second is submitted only after the first has
  // given back the single place, so this has to be repeated until the second has ended too.
  await vi.waitUntil(() => {
    making.service.media.finishHeld()
    return making.jobs[1]?.ended
  }, patience)
  const [first, second] = await making.ended(2)
  expect(first).toMatchObject({ job: { status: 'done' }, usage: { videos: 1 } })
  expect(first?.job).not.toHaveProperty('label')
  // A plain acknowledgement keeps the file, one with `true` drops it. The first result is taken
  // before the drop arrives and so stays; the second is dropped straight away, hence `[true,
  // false]`.
  await making.page.invoke('gen:bg:ack', first?.key)
  await making.page.invoke('gen:bg:ack', first?.key, true) // too late to drop it
  await making.page.invoke('gen:bg:ack', second?.key, true)
  expect([first, second].map(event => existsSync(making.pathOf(event?.job.src)))).toEqual([true, false])
  // Polled, because the emptied list may reach the disk some time after the acknowledgement was
  // answered.
  await vi.waitUntil(() => readFileSync(fileOf(making), 'utf8') === '[]', patience)
})

// The background setting is on here as well, yet the `taskId` of a scheduled task makes the call
// wait: its text begins with "Done", not "Started", and its slot is already complete.
test('a scheduled task is not done before its videos are, and learns that one has failed', async () => {
  const making = await startGenerating({ media: { background: true } })
  const task = { taskId: 'nightly' }
  const made = await making.call('generate_video', { prompt: 'A lake' }, task)
  expect([made.text, made.slots]).toEqual([
    expect.stringMatching(/^Done/),
    [expect.objectContaining({ status: 'done' })],
  ])
  expect((await making.call('generate_video', { prompt: '!fails' }, task)).text).toContain('overloaded')
  const gen = { prompt: '!fails', params: {}, count: 1, images: [], videos: [], audios: [] }
  // This time the task asks for the generation directly, without a tool call in between. The
  // failure then has to be the last event of the run, as there is no tool text to carry it.
  const events = await making.ask('', { ...task, model: 'practice-video', providerId: 'practice0001', gen })
  expect(events.at(-1)).toMatchObject({ type: 'error', message: expect.stringContaining('overloaded') })
})

// The third column tells when the state under test is reached: a job that has been polled is being
// made, while one that merely exists under `!mute` is still being handed in. Aborting sooner could
// catch the first job while it waits for its place, which is the other case.
test.each([
  ['is being made', '!held', (making: MediaTask) => making.jobs[0]?.polls],
  ['is being handed in', '!mute', (making: MediaTask) => making.jobs[0]],
])('stopping the answer gives up a job that waits, but not one that %s', async (_, prompt, isReached) => {
  const making = await startGenerating({ provider: { maxJobs: 1 } })
  const requestId = await making.send(call({ prompt, count: 2 }))
  await vi.waitUntil(() => isReached(making), patience)
  // Without the background setting a job belongs to its answer and is not listed. The abort is
  // what leaves the running one to finish on its own, and its result then arrives with its target.
  expect(await making.listed()).toEqual([])
  await making.page.invoke('chat:abort', requestId)
  expect((await making.until(requestId)).at(-1)?.type).toBe('aborted')
  making.service.media.finishHeld()
  expect(await making.ended()).toMatchObject([
    { target: { msgId: 'message', index: 0 }, job: { status: 'done', taskId: 'task-1' } },
  ])
  // Two were asked for, but the one in line was given up before the service heard of it.
  expect(making.jobs).toHaveLength(1)
})

test.each([
  ['is being made', '!held', (making: MediaTask) => making.jobs[0]?.polls],
  ['is being handed in', '!mute', (making: MediaTask) => making.jobs[0]],
])(
  'what waits in line ends with its answer, but not what %s, nor what another answer wants',
  async (_, prompt, isReached) => {
    const making = await startGenerating({ media: { background: true }, provider: { maxJobs: 1 } })
    const other = { convId: 'conversation', msgId: 'message', variantId: 'stays' }
    // Not awaited, because the test has to act while this job is still on its way.
    void making.call('generate_video', { prompt, count: 2 })
    await vi.waitUntil(() => isReached(making), patience)
    void making.call('generate_video', { prompt: 'A lake' }, { target: other })
    // Three jobs share one place: one that has reached the service and one in line for `variant`,
    // and one in line for `stays`. Abandoning `variant` must take out just the middle one.
    await vi.waitUntil(async () => (await making.listed()).length === 3, patience)
    await making.page.invoke('gen:bg:abandon', 'conversation', ['variant'])
    making.service.media.finishHeld()
    expect((await making.ended(3)).map(({ job }) => [job.status, job.stopped])).toEqual([
      ['done', undefined],
      ['error', true],
      ['done', undefined],
    ])
    // The abandoned job never reached the service; the other answer's job moved up and was made.
    expect(making.jobs).toHaveLength(2)
  },
)

// By the time the conversation is deleted its three jobs are in three states: the first stopped,
// the second still held, the third done with a file. The deletion has to deal with each of them.
test('a job can be stopped, and deleting its conversation leaves no job and no file', async () => {
  const making = await startGenerating({ media: { background: true } })
  await making.call('generate_video', { prompt: '!held', count: 2 })
  await making.call('generate_video', { prompt: 'A lake' })
  const [first] = await making.listed()
  expect(await making.page.invoke('gen:bg:stop', first?.key)).toBe(true)
  expect(await making.ended(2)).toMatchObject([
    { job: { status: 'error', stopped: true } },
    { job: { status: 'done' } },
  ])
  // The job has ended by now, so there is nothing left to stop and the answer is false. The key
  // alone does not make it succeed.
  expect(await making.page.invoke('gen:bg:stop', first?.key)).toBe(false)

  const [, made] = await making.ended(2)
  await making.page.invoke('gen:bg:ack', made?.key) // and then its message is taken back, and the program killed
  making.program.conversations.deleteConversation('conversation')
  expect(await making.listed()).toEqual([])
  expect(readdirSync(join(making.program.dataDir, 'attachments'))).toEqual([])
  await vi.waitUntil(() => readFileSync(fileOf(making), 'utf8') === '[]', patience)
})

// The first attempt fails on its key. The retry must then combine two sources: inputs remembered
// from the old run, and settings read anew.
test('a slot is made again from the same inputs, with the service as it is set now', async () => {
  const making = await startGenerating({ provider: { apiKey: 'wrong' } })
  const picture = await making.stored('a.png', await practicePicture(1))
  const { events, slots } = await making.call('generate_image', { prompt: 'Bluer' }, {}, [picturePart(picture)])
  expect(slots).toMatchObject([{ status: 'error', error: expect.stringContaining('API Key') }])
  const { settings } = making.program
  settings.replace({
    ...settings.current,
    providers: settings.current.providers.map(one => ({ ...one, apiKey: 'mended' })),
  })

  const { id: genId = '', inputs } = events.find(event => event.type === 'gen_start') ?? {}
  const place = { convId: 'conversation', msgId: 'message', variantId: 'variant', index: 0 }
  // This request names no images. They can only come from what was remembered under `genId`, and
  // the picture that the service receives proves that they did.
  const retry: GenRetryRequest = {
    ...place,
    genId,
    kind: 'image',
    model: 'practice-image',
    prompt: 'Bluer',
    params: {},
  }
  await making.page.invoke('gen:retry', retry)
  await making.ended()
  // Of an earlier run nothing is known but what its card has kept.
  const earlier = { ...retry, genId: 'earlier', kind: 'video', model: 'practice-video', ...inputs }
  await making.page.invoke('gen:retry', earlier)
  expect(await making.ended(2)).toMatchObject(Array(2).fill({ job: { status: 'done', since: expect.any(Number) } }))
  // There are two entries and not three, as the order with the wrong key made no job. The image
  // and the video model take the picture under different field names.
  expect(making.jobs.map(({ body }) => body.image ?? body.input_reference)).toEqual([
    'image-1.png image/png',
    'reference.png image/png',
  ])
  // The one real picture comes first and the missing file second, so the message has to name
  // picture 2. Both refusals reject the invoke itself and do not turn into a job that fails later.
  const images = [...(inputs?.images ?? []), 'zivel-file://att/gone.png']
  await expect(making.page.invoke('gen:retry', { ...earlier, images })).rejects.toThrow('图片2：文件已经不在了')
  await expect(making.page.invoke('gen:retry', { ...retry, model: 'removed' })).rejects.toThrow('找不到做它的模型了')
})

// `later` rewrites the prompt of the job at the service and so changes how it behaves from then
// on. `paid` is the number of orders in the end: 1 when task-1 is fetched again, 2 when it has
// failed for good and a new one is needed.
test.each<[string, ModelEntry['api'], string, (prompt: string) => string, number]>([
  ['of "/videos" is fetched again', 'openai', '!gone', () => '', 1],
  ['of Ark is fetched again', 'ark', '!gone', () => '', 1],
  ['of DashScope is fetched again', 'dashscope', '!gone', () => '!held', 1],
  ['that was refused is fetched again', 'ark', '!no401', () => '', 1],
  ['that has failed at its service is made anew', 'openai', '!fails', prompt => prompt, 2],
])('a video %s', async (_, api, prompt, later, paid) => {
  const making = await startGenerating({ models: [{ api }] })
  const { slots } = await making.call('generate_video', { prompt })
  expect(slots).toMatchObject([{ status: 'error', taskId: 'task-1' }])
  for (const job of making.jobs) job.prompt = later(job.prompt)
  const place = { convId: 'conversation', msgId: 'message', variantId: 'variant', genId: 'earlier', index: 0 }
  const order = { kind: 'video', model: 'practice-video', prompt: 'A lake', params: {}, taskId: 'task-1' }
  await making.page.invoke('gen:retry', { ...place, ...order })
  // Needed for the DashScope row, whose job is turned into a held one and is therefore still at
  // work when it is asked about again.
  making.service.media.finishHeld()
  expect(await making.ended()).toMatchObject([{ job: { status: 'done' } }])
  expect(making.jobs).toHaveLength(paid)
})

// None of these answers proves that the video has failed, so none may lead to a new order. Status
// 0 leaves the service as it is, and `!gone` goes on spoiling the download.
test.each<[string, ModelEntry['api'], number, string]>([
  ['a hotel’s login', 'openai', 200, '<!doctype html><html><h1>Welcome, guest</h1></html>'],
  ['a hotel’s login', 'ark', 404, '<!doctype html><html><h1>Welcome, guest</h1></html>'],
  ['a service that is still at work', 'ark', 400, '{"error":{"message":"The task is still in progress"}}'],
  ['an error page in the video’s place', 'ark', 0, ''],
  ['a service with a riddle', 'openai', 200, '{"message":"See you later"}'],
  ['a service that knows nothing of it yet', 'ark', 404, '{"error":{"message":"No such task"}}'],
  ['a service that knows nothing of it yet', 'dashscope', 200, '{"output":{"task_status":"UNKNOWN"}}'],
])('no paid video is ordered twice because of %s (%s, %s)', async (_, api, status, body) => {
  const making = await startGenerating({ models: [{ api }] })
  const { slots } = await making.call('generate_video', { prompt: '!gone' })
  expect(slots).toMatchObject([{ status: 'error', taskId: 'task-1' }])
  // Replaced only after the first call, so that the order itself has really reached the service
  // and there is a paid job to lose.
  if (status) making.program.platform.net.fetch = async () => new Response(body, { status })
  const place = { convId: 'conversation', msgId: 'message', variantId: 'variant', genId: 'earlier', index: 0 }
  const order = { kind: 'video', model: 'practice-video', prompt: 'A lake', params: {}, taskId: 'task-1' }
  await making.page.invoke('gen:retry', { ...place, ...order })
  // The task id stays with the failed job, and `unfetched` sets it apart from a video that could
  // not be made. A later retry can still ask for it.
  expect(await making.ended()).toMatchObject([{ job: { status: 'error', taskId: 'task-1', unfetched: true } }])
  expect(making.jobs).toHaveLength(1)
})

test('a video that is fetched once more, as its file was deleted, is not counted twice', async () => {
  const making = await startGenerating({ models: [{ api: 'openai' }] })
  const { slots } = await making.call('generate_video', { prompt: 'A lake' })
  const place = { convId: 'conversation', msgId: 'message', variantId: 'variant', genId: 'earlier', index: 0 }
  const order = { kind: 'video', model: 'practice-video', prompt: 'A lake', params: {}, taskId: slots[0]?.taskId }
  // `booked` says that this video is in the usage already. The fetch then reports an output of 0
  // and no `videos`, where a fresh one reports `videos: 1`.
  await making.page.invoke('gen:retry', { ...place, ...order, booked: true })
  const [fetched] = await making.ended()
  expect(fetched).toMatchObject({ job: { status: 'done' }, usage: { output: 0 } })
  expect(fetched?.usage).not.toHaveProperty('videos')
  expect(making.jobs).toHaveLength(1)
})

/**
 * Describes a service for the `custom` API: the `id` from the first answer is put into `pollUrl`,
 * which is asked until `status` reads `succeeded`. The result's address is then at
 * `content.video_url`, for pictures too.
 */
const tasks = {
  url: 'contents/generations/tasks',
  body: '{"prompt": "{{prompt}}"}',
  id: 'id',
  pollUrl: 'contents/generations/tasks/{{id}}',
  status: 'status',
  done: 'succeeded',
  result: 'content.video_url',
}

test.each<[string, Partial<ModelEntry>]>([
  ['at once', { api: 'openai' }],
  ['by a task', { api: 'custom', template: tasks }],
])('a picture made %s whose address refused is fetched again, and no model orders it anew', async (_, model) => {
  const making = await startGenerating({ models: [{ id: 'practice-image', caps: { image: true }, ...model }] })
  const { slots, events, text } = await making.call('generate_image', { prompt: '!byurl !no401' })
  expect(slots).toMatchObject([{ status: 'error', error: expect.stringContaining('结果下载失败') }])
  // The model has to be told as well, or it could call the tool again and order a second picture
  // while the first can still be fetched.
  expect(text).toContain("don't call generate_image for it again")
  const taskId = slots[0]?.taskId
  for (const job of making.jobs) job.prompt = ''
  const genId = events.find(event => event.type === 'gen_start')?.id
  const place = { convId: 'conversation', msgId: 'message', variantId: 'variant', genId, index: 0 }
  const order = { kind: 'image', model: 'practice-image', prompt: '', params: {}, taskId }
  await making.page.invoke('gen:retry', { ...place, ...order })
  expect(await making.ended()).toMatchObject([{ job: { status: 'done' } }])
  expect(making.jobs).toHaveLength(1)
})

test.each<['image' | 'video', ModelEntry['api']]>([
  ['image', 'custom'],
  ['video', 'ark'],
])('a paid %s can still be fetched when the user wanted another one and that was refused', async (kind, api) => {
  const caps = { [kind]: true }
  const making = await startGenerating({ models: [{ id: 'maker', caps, api, template: tasks }] })
  await making.call(`generate_${kind}`, { prompt: '!no401' })
  for (const job of making.jobs) job.prompt = ''
  const place = { convId: 'conversation', msgId: 'message', variantId: 'variant', genId: 'earlier', index: 0 }
  const order = { ...place, kind, model: 'maker', params: {}, taskId: 'task-1' }
  // `anew` asks for a new order although a task id is known. The service refuses it, and the
  // failed job must still carry task-1, or the video or picture already paid for would be out of
  // reach.
  await making.page.invoke('gen:retry', { ...order, prompt: '!filter', anew: true })
  const [refused] = await making.ended()
  expect(refused?.job).toMatchObject({ status: 'error', error: expect.stringContaining('审核'), taskId: 'task-1' })
  await making.page.invoke('gen:retry', { ...order, prompt: '' })
  expect(await making.ended()).toMatchObject([{ job: { status: 'done' } }])
  expect(making.jobs).toHaveLength(1)
})

// Unlike the stopped videos above, this picture is brought in by a retry. That works only if the
// aborted answer's slots still hold the task id.
test('a picture that a service was still making when the answer was stopped is fetched, not paid for again', async () => {
  const model: Partial<ModelEntry> = { id: 'practice-image', caps: { image: true }, api: 'custom', template: tasks }
  const making = await startGenerating({ models: [model] })
  const requestId = await making.send('#call generate_image {"prompt": "A lake !held"}')
  await vi.waitUntil(() => making.jobs[0]?.polls)
  await making.page.invoke('chat:abort', requestId)
  const events = await making.until(requestId)
  const genId = events.find(event => event.type === 'gen_start')?.id
  making.service.media.finishHeld()
  const place = { convId: 'conversation', msgId: 'message', variantId: 'variant', genId, index: 0 }
  const order = { kind: 'image', model: 'practice-image', prompt: 'A lake', taskId: slotsIn(events)[0]?.taskId }
  await making.page.invoke('gen:retry', { ...place, ...order })
  expect(await making.ended()).toMatchObject([{ job: { status: 'done' } }])
  expect(making.jobs).toHaveLength(1)
})

test.each(['generate_image', 'generate_video'])('what %s has brought waits while the disk is full', async tool => {
  const making = await startGenerating()
  const { attachments } = making.program
  const drafts: string[] = []
  // Bound before the spy takes its place, so that the mock can still ask the real method for a
  // path.
  const draftPath = attachments.draftPath.bind(attachments)
  const full = vi.spyOn(attachments, 'draftPath').mockImplementation(() => {
    const path = draftPath()
    // Every write to `/dev/full` fails for want of space, so a draft linked to it meets a full
    // disk without one being filled.
    symlinkSync('/dev/full', path)
    drafts.push(path)
    return path
  })
  const made = making.call(tool, { prompt: 'A lake' })
  // Ten seconds is the pause between two looks for room, so seeing it proves that the sink has met
  // the full disk. Only then are the links removed, which leaves the device itself alone.
  await vi.waitUntil(() => making.pauses.includes(10_000), patience)
  full.mockRestore()
  for (const path of drafts) rmSync(path, { force: true })
  const { events, slots } = await made
  expect(slots).toMatchObject([{ status: 'done', src: expect.stringContaining('zivel-file://') }])
  expect(events).toContainEqual(expect.objectContaining({ job: expect.objectContaining({ stage: 'full' }) }))
  expect(making.jobs).toHaveLength(1)
})

test('of a stored file, what can be used is followed or offered', async () => {
  const file = fileOf(await startGenerating())
  const target = { convId: 'c', msgId: 'm', variantId: 'v', genId: 'g', index: 0 }
  const ticket = { baseURL: 'http://service.test', model: 'm', via: 'videos', id: 'task' }
  // Starts a new job list over the given text, as a restart would. The callback only notes which
  // tickets are followed, and `flush` writes the file at once so that it can be read back.
  const read = (text: string) => {
    const followed: string[] = []
    writeFileSync(file, text)
    const jobs = new BackgroundGenJobs(file, { announce() {}, keep() {}, discard() {} })
    jobs.start(async ({ id }) => void followed.push(id))
    jobs.flush()
    return { followed, listed: jobs.list().map(({ key, job }) => `${key} ${job.status}`) }
  }
  const stored = [
    null,
    { key: 'running', target, ticket },
    { key: 'ended', target, ticket, job: { status: 'done' }, ended: 1 },
    { key: 'never taken', target, job: { status: 'running' } },
    { key: 'broken ticket', target, ticket: { id: 5 } },
    { key: 'nowhere', ticket },
  ]
  // Its `via` is unknown here, so the job is neither followed nor listed. It still has to be
  // written back whole, for a version that does know it.
  const later = { key: 'later', target, ticket: { ...ticket, via: 'a way of a later version' } }
  const outcome = read(JSON.stringify([later, ...stored]))
  expect(outcome).toEqual({ followed: ['task'], listed: ['running running', 'ended done'] })
  expect(JSON.parse(readFileSync(file, 'utf8'))).toContainEqual(later)
  // The first text does not parse, the second parses but is no list. Each is copied aside before
  // the file is written over, and sorting gives this same order, as "[" comes before "{".
  const damaged = ['[{"key":', '{}']
  for (const text of damaged) expect(read(text)).toEqual({ followed: [], listed: [] })
  const copies = readdirSync(dirname(file)).filter(name => name.startsWith('jobs.json.damaged-'))
  expect(copies.map(name => readFileSync(join(dirname(file), name), 'utf8')).sort()).toEqual(damaged)
})
