/*
 * Checks how generated media is laid out, put into words, stopped and made again, from plain
 * helper functions up to rendered cards. The card tests put a short conversation into the store,
 * render the card from that store and read the part back after a click, so a change counts when it
 * went through the state. The fake bridge stands in for the main process and is set up before the
 * card is shown. Small builders supply jobs and parts whose times and sizes the expected words are
 * worked out from.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { type AskPart, type Message, newVariant, type ToolPart } from '../../shared/chat/conversation'
import { type GenJob, type GenPart, stoppedGenJob } from '../../shared/chat/generation'
import { fakeBridge } from '../../tests/fake-bridge'
import { getStoreState, retryGenJob, setStoreState, useStore } from '../state'
import { galleryLayout, mediaAspect } from './gallery/gallery-layout'
import { detailRows, footTexts, otherRatio } from './gallery/gallery-texts'
import { MediaGenCard } from './gallery/MediaGenCard'
import { describeGenerateStep } from './generate-step'
import { VideoAskCard } from './VideoAskCard'

// `screen` searches the whole document, so a card left over from one test would give the next one
// double matches.
afterEach(cleanup)

const running: GenJob = { status: 'running' }
/**
 * The defaults agree with the part built below: 1280×720 is the 16:9 it asks for, and an end at
 * 5000 with a start at 0 reads as 5 seconds.
 */
const done = (w = 1280, h = 720): GenJob => ({ status: 'done', src: 'zivel-file://att/made.png', w, h, endedAt: 5000 })
const failed: GenJob = { status: 'error', error: 'Too blue', taskId: 'task-7', endedAt: 9000 }
const stopped = stoppedGenJob(2000)

/**
 * `more` is spread last and replaces whole fields. Passing `params: {}` therefore drops the 16:9
 * ratio instead of merging with it.
 */
const generation = (jobs: GenJob[], more: Partial<GenPart> = {}): GenPart => ({
  ...{ type: 'gen', id: 'gen', model: 'maker', prompt: 'A lake', params: { ratio: '16:9' }, startedAt: 0, jobs },
  ...more,
})

/** The card as it stands in a conversation, so that what is done on it comes back to it. */
function showCard(part: GenPart) {
  // Two files are attached, so that a part which refers to one image can be shown to send the
  // first and leave the second.
  const files = ['a.png', 'b.png'].map(file => ({ kind: 'image', name: file, file }))
  const variants = [{ ...newVariant('model', 'Service'), id: 'variant', parts: [part] }]
  // The answer has to stay at index 1 with the part first in its first variant, because that is
  // where `keptPart` looks.
  const messages = [
    { id: 'question', role: 'user', attachments: files },
    { id: 'answer', role: 'assistant', variants },
  ] as Message[]
  setStoreState(() => ({ currentId: 'chat', cache: { chat: { id: 'chat', messages } as never } }))
  render(<Card />)
}

/**
 * Reads the part from the store on each render. With the part passed in as a fixed prop, a stop or
 * a retry would change the store and leave the card as it was.
 */
function Card() {
  return <MediaGenCard part={useStore(keptPart)} msgId="answer" onRetry={retryGenJob} />
}

/**
 * The default argument lets this serve both as the selector given to `useStore` and as a plain
 * call that reads the present state after an action.
 */
function keptPart({ cache } = getStoreState()): GenPart {
  const answer = cache.chat?.messages[1]
  return (answer?.role === 'assistant' && answer.variants[0]?.parts[0]) as GenPart
}

// The foot stays empty while a slot is running, even when another is done, as in the last row.
// Time runs to the latest end: 5000 and 9000 give 9 seconds. The fourth row's pattern forbids a
// slash, so a stopped slot must bring no count such as 1/2. 1024×1024 shortens to 1:1, while
// 617×1000 has no short ratio and is shown in pixels.
test.each<[GenPart, object, string | undefined, RegExp]>([
  [generation([running], { params: { ratio: '9:16' } }), { columns: 1, width: 300 }, undefined, /^$/],
  [generation([running], { kind: 'image', params: {} }), { columns: 1, width: 420 }, undefined, /^$/],
  [generation([done(), failed]), { columns: 2 }, undefined, /^用时 9.* 完成 1\/2$/],
  [generation([stopped, done(1024, 1024)]), { columns: 2, width: 560 }, '1:1', /^已停止 · 用时 5[^/]*$/],
  [generation([done(617, 1000), ...Array(4).fill(running)]), { columns: 4, width: 840 }, '617×1000', /^$/],
])('the layout, the chip for another shape and the foot of card %#', (part, layout, other, foot) => {
  expect(galleryLayout(mediaAspect(part), part.jobs.length)).toEqual(layout)
  expect(otherRatio(part)).toBe(other)
  expect(footTexts(part).join(' ')).toMatch(foot)
})

test('a slot that is made again an hour later has not taken an hour', () => {
  // The part began at 0 but this slot began anew at 3,600,000. Counted from `since`, the end at
  // 3,609,000 is 9 seconds away; counted from the part's start it would be over an hour.
  const remade = generation([{ ...done(), since: 3_600_000, endedAt: 3_609_000 }])
  expect([footTexts(remade), detailRows(remade, 0).at(-1)]).toEqual([['用时 9 秒'], ['用时', '9 秒']])
})

test('tiles say where they stand in any language; only what the service has not taken can be stopped', async () => {
  fakeBridge({ genBgStop: () => false })
  // The first job has no `taskId`, which is what leaves it open to stopping. The second is still
  // called queued, yet its 37 percent makes it read as under way. In the third the 42% inside the
  // label wins over `pct: 100`.
  const jobs: Partial<GenJob>[] = [
    { stage: 'queued', label: 'Waiting in line' },
    { stage: 'queued', pct: 37, taskId: 'a' },
    { stage: 'downloading', label: 'Fetching 42%', pct: 100, taskId: 'b' },
  ]
  showCard(
    generation(
      jobs.map(job => ({ ...running, ...job })),
      { bg: true },
    ),
  )
  expect([...document.querySelectorAll('.gen-badge')].map(badge => badge.textContent)).toEqual([
    '排队中',
    '37%造梦中',
    '即将完成 · 42%',
  ])
  // `getByRole` throws on more than one match, so this line also proves that a single stop button
  // is offered for the three slots.
  await act(async () => fireEvent.click(screen.getByRole('button', { name: '停止等待' })))
  // The first slot ends up stopped even though the bridge answers false to `genBgStop`; the two
  // with a task are untouched.
  expect(keptPart().jobs.map(job => job.stopped)).toEqual([true, undefined, undefined])
})

test('a slot is made again from the user’s attachments; a refusal stands on its tile', async () => {
  // The rejection plays a service that refuses the new attempt, after the request itself has been
  // put together correctly.
  const genRetry = vi.fn(() => Promise.reject(new Error('The model has gone')))
  fakeBridge({ genRetry })
  showCard(generation([done(), failed], { refs: { images: 1 } }))
  await act(async () => fireEvent.click(screen.getByRole('button', { name: '重新生成' })))
  // The part names no kind, and the request still says video. `index` is the failed slot's place
  // among the jobs, and the one reference image is taken from the start of the user's attachments.
  const expected = {
    convId: 'chat',
    variantId: 'variant',
    index: 1,
    kind: 'video',
    taskId: 'task-7',
    images: ['zivel-file://att/a.png'],
  }
  expect(genRetry).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(expected))
  // The new refusal replaces the old "Too blue", and the finished slot beside it keeps its result.
  expect(keptPart()).toMatchObject({ bg: true, jobs: [{ status: 'done' }, { error: 'The model has gone' }] })
})

test('a result whose file is gone says so, and can be fetched again', async () => {
  const genRetry = vi.fn(async () => true)
  const main = fakeBridge({ genRetry })
  // The picture's error event is followed here by a 404 for its file, which is what the card
  // reports as a file that is gone.
  vi.stubGlobal('fetch', async () => new Response(null, { status: 404 }))
  showCard(generation([{ ...done(), taskId: 'task-7' }]))
  await act(async () => fireEvent.error(screen.getByAltText('视频')))
  expect(screen.getByText('文件已不在了')).toBeTruthy()
  await act(async () => fireEvent.click(screen.getByRole('button', { name: '重新生成' })))
  expect(genRetry).toHaveBeenCalledWith(expect.objectContaining({ taskId: 'task-7' }))
  // A crash just now must not leave a card that takes no result, or doesn't know what is paid for.
  expect(JSON.stringify(main.callsOf('saveConv'))).toMatch(/"status":"running"[^}]*"taskId":"task-7"/)
  vi.unstubAllGlobals()
})

// Both answers lead to a request. Saying no doesn't cancel the retry; it sends `anew: false` with
// the old task id.
test.each([true, false])('before a video that may be paid for is ordered anew, the user is asked (%s)', async anew => {
  const genRetry = vi.fn(async () => true)
  fakeBridge({ genRetry })
  showCard(generation([{ ...failed, unfetched: true, since: 1 }]))
  await act(async () => fireEvent.click(screen.getByRole('button', { name: '取回' })))
  // Nothing may be sent while the question is still open.
  expect(genRetry).not.toHaveBeenCalled()
  // Resolving the confirmation kept in the store plays the user's choice in the dialog.
  await act(async () => getStoreState().confirm?.resolve(anew))
  expect(genRetry).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ taskId: 'task-7', anew }))
})

test('a result of unknown size gets that of its picture', () => {
  fakeBridge()
  showCard(generation([done(0, 0)]))
  const picture = screen.getByAltText('视频')
  // The test DOM loads no picture, so its natural size is defined by hand before the load event is
  // fired. 300×400 shortens to 3:4, which differs from the 16:9 asked for and so is shown as the
  // actual shape.
  fireEvent.load(Object.defineProperties(picture, { naturalWidth: { value: 300 }, naturalHeight: { value: 400 } }))
  expect(keptPart().jobs[0]).toMatchObject({ w: 300, h: 400 })
  expect(screen.getByText('实际 3:4')).toBeTruthy()
})

// Once there are jobs, they decide the line over the call's own status. A call that is done reads
// as background while a slot runs, and as failed when one failed beside stopped ones. A call that
// ended in an error still reads as done when one slot holds a result. Without jobs, `made: 2` wins
// over `count: 3`.
test.each<[ToolPart['status'], object, GenJob[] | undefined, string, string]>([
  ['done', { count: 3, made: 2 }, undefined, 'done', '生成了 2 个视频'],
  ['done', { redo: true, media: 'image' }, undefined, 'done', '重新生成了图片'],
  ['done', { missing: ['ratio'] }, undefined, 'asking', '生成视频前先问你'],
  ['done', { bg: true }, [done(), running], 'background', '正在后台生成视频'],
  ['done', { bg: true }, [stopped, stopped, failed], 'failed', '生成视频 Too blue'],
  ['done', { bg: true }, [stopped, stopped], 'stopped', '生成视频'],
  ['error', { kind: 'other', error: '已停止' }, [done(), stopped], 'done', '生成了 1 个视频'],
  ['error', { error: 'No key' }, [failed], 'failed', '生成视频 No key'],
])('the line of a call that is %s with %j', (status, meta, jobs, phase, words) => {
  const part: ToolPart = {
    type: 'tool',
    id: 'call',
    name: 'generate_video',
    args: '{}',
    status,
    startedAt: 0,
    meta: { kind: 'gen', ...meta },
  }
  // `jobs &&` passes undefined where the row has no jobs, which is the case of a call without a
  // card.
  const step = describeGenerateStep(part, jobs && generation(jobs), false)
  // An empty failure leaves a space after the title, which `trim` takes off.
  expect([step.phase, `${step.title} ${step.failure}`.trim()]).toEqual([phase, words])
})

test('the question for a video’s settings starts from what is known, and shrinks once it is past', () => {
  // Each setting covers one case. The missing ratio starts at following the picture, not at its
  // default 16:9. Duration 7 isn't among the options but is known, so it is offered and chosen.
  // Resolution has a value and no entry in `params`, so it is told as fixed.
  const part = {
    ...{ model: 'maker', prompt: 'A lake', state: 'waiting', adaptive: true, missing: ['ratio'] },
    values: { resolution: '1080p', duration: '7' },
    params: [
      { key: 'ratio', options: ['16:9'], default: '16:9' },
      { key: 'duration', options: ['5', '10'], default: '5' },
    ],
  } as AskPart
  const { rerender, container } = render(<VideoAskCard part={part} live />)
  expect(screen.getAllByRole('radio', { checked: true }).map(chosen => chosen.textContent)).toEqual([
    '跟随图片',
    '7 秒',
  ])
  expect(container.textContent).toContain('这个模型固定：1080p')
  rerender(<VideoAskCard part={part} live={false} />)
  // `toBe` on the whole text proves that the options are gone and a single line is left, saying
  // that no answer came.
  expect(container.textContent).toBe('生成视频前需要确认设置（没有回答）')
})
