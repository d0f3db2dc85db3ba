/*
 * Runs picture generation as a whole against a practice service, from the call of a tool or the
 * message of a user to the stored file and the text that comes back. Marks in the prompt, such as
 * "!cut", steer how the service treats an order, and "#" words script what its chat model answers.
 * Orders for media are collected in `jobs`, so an empty list there shows that a picture came by
 * chat alone or was not ordered. Video cases stand beside the picture cases where both have to
 * behave alike.
 */
import { existsSync } from 'node:fs'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import { pictures } from '../../../desktop/system/pictures'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { MediaItem } from '../../../shared/media/media-item'
import type { ModelEntry } from '../../../shared/models/providers'
import type { MediaGenSettings } from '../../../shared/settings/settings'
import { practicePicture } from '../../../tests/services/media-files'
import { folderOf } from '../../agents/agents.fixture'
import { type Chat, textIn } from '../../chat/engine.fixture'
import { lookingPower, patience, picturePart, startGenerating } from '../generation.fixture'

/**
 * The picture lies in the answer itself as a data address, so nothing has to be downloaded from
 * elsewhere.
 */
const drawn = `#say Here. ![](data:image/png;base64,${(await practicePicture(1)).toString('base64')})`
const inWords = 'A lake\n\n（画面比例 16:9）'
/**
 * The path in `result` leads nowhere in the answer, so this template finds no picture unless a
 * test puts another path in.
 */
const template = { url: 'images/generations', body: '{"prompt": "{{prompt}}", "size": "{{size}}"}', result: 'missing' }

// The columns are the name, what the model's entry adds, the chat script, the bodies of the orders
// and the tool's result. `toMatchObject` compares the length of a list as well: `[]` means that
// the Images API made nothing, and `[{}]` that it got one order with whatever body.
test.each<[string, Partial<ModelEntry>, string, object[], string | RegExp]>([
  [
    'by size',
    { id: 'gpt-image-2' },
    '',
    [{ prompt: 'A lake', size: '1536x864', n: 1 }],
    /^Done: the picture \(16:9\).* i1 in the media list/,
  ],
  ['by ratio', { api: 'openai', caps: { ratios: ['16:9'] } }, '', [{ aspect_ratio: '16:9' }], 'Done'],
  [
    'by ratio from Seedream',
    { id: 'seedream-5', caps: { image: true, ratios: ['16:9'] } },
    '',
    [{ aspect_ratio: '16:9' }],
    'Done',
  ],
  ['in words', { api: 'openai' }, '', [{ prompt: inWords }], 'Done'],
  ['by chat', {}, drawn, [], 'Done'],
  ['by chat, whose line breaks behind it', {}, `${drawn} #cut`, [], 'Done'],
  ['by the Images API when the chat is refused', {}, '#error endpoint', [{ prompt: inWords }], 'Done'],
  ['by the Images API when the chat is refused behind a gateway', {}, '#error noChat', [{ prompt: inWords }], 'Done'],
  ['by the Images API when the chat only talks', {}, '#say I can not draw.', [{}], 'Done'],
  [
    'by chat alone when the user says so',
    { api: 'chat' },
    '#say I can not draw.',
    [],
    'Error: 图片模型没有画出图片，它说：I can not draw.',
  ],
  [
    'in vain when the chat names local files',
    { api: 'chat' },
    '#say ![](/home/me/run.sh) ![](file:///etc/passwd)',
    [],
    'Error: 图片模型没有返回图片',
  ],
  ['once only with a wrong key', {}, '#error auth', [], 'Error: API Key 无效'],
  [
    'by a template that does not find its result',
    { api: 'custom', template },
    '',
    [{ size: '1280x720' }],
    '没有返回任务 ID',
  ],
])('a picture is asked for %s', async (_, model, script, bodies, result) => {
  // The id "flux-1" says nothing about the way to ask, so a row that adds nothing tries the chat
  // first. "gpt-image-2" replaces it and goes to the Images API first.
  const making = await startGenerating({ models: [{ id: 'flux-1', ...model }], answer: () => script })
  const { text } = await making.call('generate_image', { prompt: 'A lake', ratio: '16:9' })
  expect(making.jobs.map(job => job.body)).toMatchObject(bodies)
  // A plain string only has to occur somewhere in the text, while the patterns also fix how it
  // begins.
  expect(text).toMatch(result)
})

// In these cases nobody knows whether the service finished its work. Asking again could cost the
// user twice, so one order has to be the end of it.
test.each([
  ['generate_image', '!cut'],
  ['generate_image', '!gateway'],
  ['generate_video', '!cut'],
])('%s: what may be paid for (%s) is ordered once, and the user is told', async (tool, prompt) => {
  const making = await startGenerating()
  const { text, slots } = await making.call(tool, { prompt })
  expect(making.jobs).toHaveLength(1)
  expect(text).toContain('服务商可能已经做好并照常计费')
  // The model reads the text and the user sees the slot, so the warning has to reach both.
  expect(slots[0]?.error).toContain('服务商可能已经做好并照常计费')
})

test.each(['generate_image', 'generate_video'])('%s: a model that its service no longer has is told of', async tool => {
  const making = await startGenerating({ answer: () => '#error model' })
  await making.call(tool, { prompt: '!unknown' })
  const model = tool === 'generate_image' ? 'practice-image' : 'practice-video'
  // The whole list is compared, so the news is told just once and names only the model that was
  // asked.
  expect(making.page.heardOn('models:news')).toEqual([[{ providerId: 'practice0001', model, gone: true }]])
})

// The service sends data and an address in one item, and the data has to win. Format and height
// are read back from the stored file, not from what the service claims.
test('a picture is stored as one, also where its data comes with an address of its own', async () => {
  const making = await startGenerating()
  const { slots } = await making.call('generate_image', { prompt: '!inlaid' })
  expect(await sharp(making.pathOf(slots[0]?.src)).metadata()).toMatchObject({ format: 'png', height: 360 })
})

// With "!politely" the request itself succeeds and only the body tells of a failure. The service's
// own words have to get through for pictures and videos alike.
test.each([
  ['generate_image', '!politely', 'Error: 图片模型没有画出图片，它说：Your account is in arrears'],
  ['generate_video', '!politely', 'Error: 生成失败：Your account is in arrears'],
  ['generate_image', '!listed', 'Done'],
])('%s: the service answers in its own way (%s)', async (tool, prompt, result) => {
  const making = await startGenerating()
  expect((await making.call(tool, { prompt })).text).toContain(result)
})

// Here no tool stands between the user and the failure: the error is the last event of the turn,
// and no picture Markdown or usage follows it.
test('a picture model as the chat model says why it refuses, though its answer means success', async () => {
  const making = await startGenerating()
  const events = await making.ask('!politely', { model: 'practice-image', providerId: 'practice0001' })
  expect(events.at(-1)).toMatchObject({ type: 'error', message: expect.stringContaining('in arrears') })
})

/**
 * Spread over `template`, these fields turn it into one that polls: `id` and `pollUrl` lead to the
 * task, and the result is read from `video_url`. The body stays the same.
 */
const tasks = { url: 'videos', id: 'id', pollUrl: 'videos/{{id}}', status: 'status', result: 'video_url' }

test.each<[string, Partial<ModelEntry>]>([
  ['by its interface', { api: 'openai' }],
  ['by a template', { api: 'custom', template: { ...template, result: 'data[0].url' } }],
  ['by a template for tasks', { api: 'custom', template: { ...template, ...tasks } }],
])(
  'a picture of the chat model asked %s keeps its address where that fails for now, and is fetched by another try where that refuses, also after a restart',
  async (_, model) => {
    // Both starts share this folder, so the second program finds the owed picture that the first
    // one wrote to its file.
    const dataDir = folderOf()
    const start = () => startGenerating({ models: [{ id: 'gpt-image-2', ...model }], dataDir })
    const ask = ({ ask }: Chat, prompt: string) => ask(prompt, { model: 'gpt-image-2', providerId: 'practice0001' })
    const before = await start()
    // The download fails only for now, so the answer keeps the service's own web address, which
    // may work later.
    expect(textIn(await ask(before, '!byurl !no503'))).toMatch(/^\s*!\[图片\]\(http:.*\/files\/task-1\.mp4\)\s*$/)
    // A refused download ends in an error instead, and the address is put among the owed pictures.
    expect((await ask(before, '!byurl !no401')).at(-1)).toMatchObject({ type: 'error' })

    const making = await start()
    // The second service has not made these files, so it is given the jobs of the first. Their
    // prompts are emptied because the marks in them would make the downloads fail again.
    making.jobs.push(...before.jobs.map(job => ({ ...job, prompt: '' })))
    // The prompt has to be the very same as before, since it is part of the digest by which an
    // owed picture is found. This time the address is that of a stored file.
    expect(textIn(await ask(making, '!byurl !no401'))).toMatch(/^\s*!\[图片\]\(zivel-file:.*\)\s*$/)
    // These are the two jobs copied in above, so nothing new was ordered.
    expect(making.jobs).toHaveLength(2)
  },
)

// An answer that broke off or was ended by its service counts as an answer, not as a sign that the
// model can't be reached by chat. If it led on to the Images API, the same picture could be paid
// for a second time.
test.each([
  ['#error gateway', '照常计费'],
  ['#say Drawing… #finish network_error', '照常计费'],
  ['#say Drawing… #error unnamed', '照常计费'],
  ['#say Drawing… #finish content_filter', '内容安全审核'],
])('a picture that may be paid for by chat is not ordered again by the Images API: %s', async (answer, told) => {
  const making = await startGenerating({ models: [{ id: 'flux-1' }], answer: () => answer })
  expect((await making.call('generate_image', { prompt: 'A lake' })).text).toContain(told)
  expect(making.jobs).toEqual([])
})

test('a picture that an answer only names, and nobody has, is not told as made', async () => {
  let origin = ''
  const making = await startGenerating({
    models: [{ id: 'flux-1' }],
    // The address is put together only when the model is asked, as the service's origin is not
    // known before it has started.
    answer: () => `#say ![A lake](${origin}/none.png)`,
  })
  origin = new URL(making.service.remoteURL).origin
  const { text, slots } = await making.call('generate_image', { prompt: 'A lake' })
  // A web address in an answer passes for a picture until its download fails. That failure has to
  // reach the slot too, or the card would show a picture that doesn't exist.
  expect([text, slots[0]?.status]).toEqual([expect.stringMatching(/^Error: 结果下载失败/), 'error'])
  expect(making.jobs).toEqual([])
})

test('a shape that the service refuses is asked for in words', async () => {
  const making = await startGenerating({ models: [{ id: 'gpt-image-2' }] })
  await making.call('generate_image', { prompt: '!shapeless', ratio: '3:4' })
  // The refused request leaves no job, so only the second one is listed. `toEqual` also shows that
  // it carries no field for a size or ratio any more.
  expect(making.jobs.map(job => job.body)).toEqual([
    { model: 'gpt-image-2', prompt: '!shapeless\n\n（画面比例 3:4）', n: 1 },
  ])
})

// Ten are asked for and four are begun. One of them fails, so three are made, and the text has to
// name both numbers.
test('several are made at once; one that fails leaves the others, and each is booked', async () => {
  const making = await startGenerating()
  const { text, meta, slots, events } = await making.call('generate_image', {
    prompt: '!second',
    ratio: '9:16',
    count: 10,
  })
  expect(text).toMatch(/^Done: 3 pictures \(9:16\) .* — i\d, i\d, i\d in .* 1 of 4 failed: .*审核/)
  expect(meta).toMatchObject({ count: 4, made: 3 })
  // At a height of 360 a ratio of 9:16 gives a width of 202.5, which is stored as 203.
  expect(slots.filter(slot => slot.status === 'done')).toMatchObject(Array(3).fill({ w: 203, h: 360 }))
  const booked = events.flatMap(event => (event.type === 'usage' && event.usage.images ? event.usage : []))
  // Less than 64 output tokens for a picture is taken as not counted. The estimate for the drawn
  // picture is then added and the usage marked as estimated, which is what has to hold for the
  // three.
  expect(booked.map(({ output, estimated }) => output > 64 && estimated)).toEqual([true, true, true])
})

test('a picture that is stored just as the answer stops goes with its conversation', async () => {
  const making = await startGenerating()
  const { attachments, conversations } = making.program
  // Bound before the spy takes its place, as the replacement below still has to store the file for
  // real.
  const store = attachments.adoptAttachment.bind(attachments)
  const stored = vi.spyOn(attachments, 'adoptAttachment').mockImplementation(async (...file) => {
    // The stop is awaited before the file is stored, so the file surely arrives in a turn that has
    // already been stopped.
    await making.page.invoke('chat:abort', requestId)
    return store(...file)
  })
  const requestId = await making.send('#call generate_image {"prompt": "A lake"}')
  await making.until(requestId)
  const path = attachments.attachmentPath((await stored.mock.results[0]?.value) ?? '') ?? ''
  expect(existsSync(path)).toBe(true)
  // The conversation may learn of the file only a little after the stop, so it is deleted again
  // and again until the file is gone with it.
  await vi.waitUntil(() => {
    conversations.deleteConversation('conversation')
    return !existsSync(path)
  }, patience)
})

// The extension in the expected names tells which picture was sent: png and jpg are the attached
// ones, webp is the one from the media list. The type is image/png throughout, because the bytes
// are the same whatever the name.
test.each<[string, object, string | undefined]>([
  ['all that are attached', {}, 'image-1.png image/png, image-2.jpg image/png'],
  ['all, where empty names name none', { pictures: [], refs: [''] }, 'image-1.png image/png, image-2.jpg image/png'],
  ['the one picked by number', { pictures: '图片2' }, 'image-1.jpg image/png'],
  ['none', { use_image: false }, undefined],
  ['the one picked in the media list', { use_image: false, refs: '@i1' }, 'image-1.webp image/png'],
  ['both kinds', { pictures: [1], refs: ['i1'] }, 'image-1.png image/png, image-2.webp image/png'],
])('reference pictures: %s', async (_, args, expected) => {
  const making = await startGenerating()
  const store = async (name: string) => making.stored(name, await practicePicture(1))
  const media: MediaItem[] = [{ id: 'i1', kind: 'image', ref: await store('listed.webp'), from: 'gen' }]
  const attached = [await store('a.png'), await store('b.jpg')].map(picturePart)
  await making.call('generate_image', { prompt: 'Bluer', ...args }, { media }, attached)
  // One picture arrives under `image` and several under `image[]`, so both are looked at. Without
  // a picture neither exists, and the request goes to the address for new ones.
  expect(making.jobs[0]?.body['image[]'] ?? making.jobs[0]?.body.image).toBe(expected)
  expect(making.jobs[0]?.path).toBe(expected ? '/v1/images/edits' : '/v1/images/generations')
})

// One name that can't be used stops the order, even beside a good one such as i3. Leaving it out
// silently would cost money for a picture that the user didn't mean.
test('where one of the named pictures can’t be used nothing is ordered, and the answer says which and why', async () => {
  const making = await startGenerating()
  const url = await making.stored('a.png', await practicePicture(1))
  const media: MediaItem[] = [
    { id: 'i1', kind: 'image', ref: 'zivel-file://att/gone.png', from: 'gen' },
    { id: 'i2', kind: 'image', ref: '', from: 'gen', pending: true },
    { id: 'i3', kind: 'image', ref: url, from: 'gen' },
    { id: 'i4', kind: 'image', ref: url, from: 'draw', undone: true },
    { id: 'v1', kind: 'video', ref: url, from: 'gen' },
  ]
  for (const [args, fault] of [
    [{ refs: ['i1'] }, /^Error: i1 can't be used \(the file is gone\)/],
    [{ refs: ['i3', 'i2'] }, /^Error: i2 can't be used \(still being made\)/],
    [{ refs: 'i4' }, /i4 can't be used \(undone/],
    [{ refs: ['i3', 'i9', 'v1'] }, /i9 can't be used \(there is no such.*v1 can't be used \(it is no picture/],
    [{ pictures: [1, 2] }, /^Error: 2 can't be used \(the user attached only 1\)/],
  ] as const) {
    const { text } = await making.call('generate_image', { prompt: 'Bluer', ...args }, { media }, [picturePart(url)])
    expect(text).toMatch(fault)
  }
  // Looked at after the whole loop: none of the calls has ordered anything.
  expect(making.jobs).toEqual([])
})

// This model takes pictures as data addresses inside the JSON, at the address for new pictures and
// not the one for edits. One picture goes as a string, two go as a list.
test('Seedream gets the pictures that it is to change in its plain request', async () => {
  const making = await startGenerating({ models: [{ id: 'doubao-seedream-4-0', api: 'openai' }] })
  const picture = picturePart(await making.stored('a.png', await practicePicture(1)))
  const data = expect.stringMatching(/^data:image\/png;base64,/)
  await making.call('generate_image', { prompt: 'Bluer' }, {}, [picture])
  await making.call('generate_image', { prompt: 'Bluer' }, {}, [picture, picture])
  expect(making.jobs).toMatchObject([
    { path: '/v1/images/generations', body: { prompt: 'Bluer', image: data } },
    { path: '/v1/images/generations', body: { image: [data, data] } },
  ])
})

test('a camera’s photo, which lies on its side in its file, goes to the service upright', async () => {
  const making = await startGenerating({ models: [{ id: 'doubao-seedream-4-0', api: 'openai' }] })
  // The real picture code takes the place of the fixture's, since turning the photo upright is
  // what is tested here.
  Object.assign(making.program.platform, { pictures })
  const photo = sharp({ create: { width: 40, height: 30, channels: 3, background: 'red' } })
  // Orientation 6 says that the stored 40 × 30 has to be turned by a quarter to be seen properly,
  // which makes it 30 × 40.
  const ref = await making.stored('a.jpg', await photo.withMetadata({ orientation: 6 }).jpeg().toBuffer())
  const media: MediaItem[] = [{ id: 'i1', kind: 'image', ref, from: 'folder' }]
  await making.call('generate_image', { prompt: 'Bluer', refs: ['i1'] }, { media })
  const sent = await fetch(String(making.jobs[0]?.body.image)).then(data => data.arrayBuffer())
  // A file without the note counts as upright, so a missing orientation is read as 1.
  const { width, height, orientation = 1 } = await sharp(sent).metadata()
  expect([width, height, orientation]).toEqual([30, 40, 1])
})

test('the model looks at its picture and may redo it as often as the power mode says', async () => {
  const making = await startGenerating()
  // Only the second and third calls say that they are a redo. "#then" puts them in later steps, so
  // the model gets each result before its next call.
  const script = ['a', 'b', 'c'].map((prompt, i) => `#call generate_image ${JSON.stringify({ prompt, redo: i > 0 })}`)
  await making.ask(script.join(' #then '), { power: lookingPower })
  // The last request repeats the whole turn, so the results of the three calls can be read from it
  // alone.
  const messages = making.service.requests.at(-1)?.body.messages ?? []
  expect(messages.filter(({ role }) => role === 'tool').map(({ content }) => content)).toEqual([
    expect.stringContaining('(redos left for this request: 1)'),
    expect.stringContaining('No redos are left for this request'),
    expect.stringMatching(/^Not made: no redos are left/),
  ])
  // The pattern wants the picture right behind its announcement. Two are found because the third
  // call was turned down before anything was made.
  expect(JSON.stringify(messages).match(/The picture generate_image just made:"},{"type":"image_url"/g)).toHaveLength(2)
  expect(making.jobs).toHaveLength(2)
})

test('a picture model as the chat model edits a marked picture, with the others that were sent along', async () => {
  const making = await startGenerating({ models: [{ id: 'gpt-image-2' }] })
  const [cat, image, mask, marked] = await Promise.all(
    ['cat.jpg', 'a.png', 'mask.png', 'marked.png'].map(async name => making.stored(name, await practicePicture(1))),
  )
  // Storing may give nothing by its type. This stops the test there and lets the lines below use
  // the addresses as strings.
  if (!cat || !image || !marked) expect.unreachable()
  const edit = { image, mask, marked, prompt: 'Put the cat here' }
  // The marked copy goes along in the message but must not reach the service, as the mask already
  // says where to change. The picture to edit comes first in the order and the cat second, though
  // the message has them the other way round.
  const messages = [{ role: 'user' as const, content: [cat, image, marked].map(picturePart) }]
  const events = await making.ask('', { model: 'gpt-image-2', providerId: 'practice0001', edit, messages })
  const files = { 'image[]': 'image-1.png image/png, image-2.jpg image/png', mask: 'mask.png image/png' }
  // The prompt comes from the edit, because the message itself has no text.
  expect(making.jobs).toMatchObject([{ body: { prompt: 'Put the cat here', ...files } }])
  expect(textIn(events)).toMatch(/^\s*!\[图片\]\(zivel-file:\/\/att\/\w+\.png\)\s*$/)
})

test.each<[string, Partial<MediaGenSettings>, boolean, string[]]>([
  ['an online model gets both', {}, false, ['generate_video', 'generate_image']],
  ['a model on this computer gets none', {}, true, []],
  ['unless the user allows it', { local: true, video: 'off' }, true, ['generate_image']],
  ['a named model that has gone is not replaced', { image: 'practice0001|gone' }, false, ['generate_video']],
])('tools: %s', async (_, media, isLocal, expected) => {
  const making = await startGenerating({ media })
  // The same service has two addresses, and asking by this one makes the chat model count as one
  // on this computer.
  const request: Partial<ChatRequest> = isLocal ? { baseURL: making.service.baseURL } : {}
  const { text } = await making.call('generate_image', { prompt: 'A lake' }, request)
  const tools = (making.service.requests[0]?.body.tools ?? []) as { function: { name: string } }[]
  expect(tools.map(tool => tool.function.name)).toEqual(expected)
  // The tool is called even where it was not offered. It must then tell how to set up a model
  // instead of making a picture with another one.
  expect(text).toMatch(expected.includes('generate_image') ? /^Done/ : 'set one up in Settings')
})
