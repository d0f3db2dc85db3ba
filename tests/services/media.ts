import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http'
import { buffer } from 'node:stream/consumers'
import type { ModelEntry } from '../../shared/models/providers'
import { practicePicture, sendClip } from './media-files'
import { hearingFault, qwenPictures, refusalOf } from './real-media'

/**
 * The practice service's pictures and videos. At the address of a real service it refuses what that one does. What goes wrong stands in the prompt: "A lake !busy".
 *
 *   !busy      "too many tasks" while another job runs     !filter    refused by the content filter
 *   !held      goes on until `finishHeld`                  !queued    the same, without having begun
 *   !mute      is taken, but the answer is held            !fails     fails at its end
 *   !lost      three polls answer 404                      !old       "/videos" does not exist
 *   !stall     the first download stops half-way           !noranges  and is then sent from its start
 *   !page      an error page at the result's address       !gone      there, and at the service's own copy
 *   !no401     the result's address answers 401, or any other status, until the prompt is changed
 *   !byurl     a picture comes as an address              !listed    the same, under "images"
 *   !politely  refused with a status that means success    !inlaid    a picture comes as a whole data address
 *   !signedout polls answer 401 until `finishHeld`
 *   !unknown   the model does not exist, nor does the second interface
 *   !shapeless a picture's size or ratio is refused
 *   !100mb     a video of that size                        !second    only the second job with this prompt is refused
 *   !rarely    its end is told in rarer words
 *   !cut       is taken, then the line breaks              !gateway   the same, as a gateway tells of it
 *   !breaks    every download breaks off
 */
export const practiceMediaModels: ModelEntry[] = [
  {
    id: 'practice-image',
    enabled: true,
    vision: true,
    api: 'openai',
    caps: { image: true, ratios: ['1:1', '16:9', '9:16', '3:4'] },
  },
  { id: 'practice-video', enabled: true, vision: true, api: 'openai' },
]

/** A request for a picture or a video that the service has taken. */
export interface PracticeJob {
  id: string
  path: string
  headers: IncomingHttpHeaders
  /** JSON, or the fields of a form; its files as "name.png image/png". */
  body: Record<string, unknown>
  prompt: string
  polls: number
  /** The Range header of each download. */
  downloads: (string | undefined)[]
  ended: boolean
}

type Stage = 'queued' | 'running' | 'done' | 'failed'

interface TaskApi {
  submit: string
  /** Followed by the id, unless that stands in the request. */
  poll: string
  states: Record<Stage, string>
  answer(task: { id: string; state: string; url?: string; error?: string; progress?: number }): object
}

const taskApis: TaskApi[] = [
  {
    submit: '/v1/videos',
    poll: '/v1/videos/',
    states: { queued: 'queued', running: 'in_progress', done: 'completed', failed: 'failed' },
    answer: ({ id, state, url, error, progress }) => ({
      id,
      status: state,
      progress,
      video_url: url,
      error: error && { message: error },
    }),
  },
  {
    submit: '/v1/video/generations',
    poll: '/v1/video/generations/',
    states: { queued: 'submitted', running: 'processing', done: 'SUCCESS', failed: 'FAILURE' },
    answer: ({ id, state, url, error, progress = 0 }) => ({
      data: { task_id: id, status: state, progress: `${progress}%`, url, fail_reason: error },
    }),
  },
  {
    submit: '/v1/contents/generations/tasks',
    poll: '/v1/contents/generations/tasks/',
    states: { queued: 'queued', running: 'running', done: 'succeeded', failed: 'failed' },
    answer: ({ id, state, url, error }) => ({
      id,
      status: state,
      content: { video_url: url },
      error: error && { message: error },
    }),
  },
  {
    submit: '/api/v1/services/aigc/video-generation/video-synthesis',
    poll: '/api/v1/tasks/',
    states: { queued: 'PENDING', running: 'RUNNING', done: 'SUCCEEDED', failed: 'FAILED' },
    answer: ({ id, state, url, error }) => ({
      output: { task_id: id, task_status: state, video_url: url, message: error },
    }),
  },
  {
    submit: '/v1/video/submit',
    poll: '/v1/video/status',
    states: { queued: 'InQueue', running: 'InProgress', done: 'Succeed', failed: 'Failed' },
    answer: ({ id, state, url, error }) => ({
      requestId: id,
      status: state,
      reason: error,
      results: { videos: [{ url }] },
    }),
  },
  {
    submit: '/v1/videos/generations',
    poll: '/v1/async-result/',
    states: { queued: 'PROCESSING', running: 'PROCESSING', done: 'SUCCESS', failed: 'FAIL' },
    answer: ({ id, state, url, error }) => ({
      id,
      task_status: state,
      video_result: url && [{ url }],
      error: error && { message: error },
    }),
  },
]

type Outcome = [status: number, answer: object]

const refusal = (status: number, message: string): Outcome => [status, { error: { message } }]

export class PracticeMedia {
  /** Oldest first. */
  readonly jobs: PracticeJob[] = []
  /** What was wrong with orders that came to the address of a real service. */
  readonly faults: string[] = []
  /** Reference media can be uploaded. */
  takesUploads = false
  /** In pixels. Small pictures are quick to paint. */
  pictureHeight = 360
  private asked: string[] = []
  private held = Promise.resolve()
  private release: (() => void) | null = null

  constructor() {
    this.hold()
  }

  /** Jobs that are held now come to their end; later ones are held again. */
  finishHeld(): void {
    for (const job of this.jobs) job.prompt = job.prompt.replace(/!(held|queued|signedout)/, '')
    this.release?.()
    this.hold()
  }

  /** False: the request is for something else. */
  async answer(request: IncomingMessage, reply: ServerResponse): Promise<boolean> {
    const path = new URL(request.url ?? '', 'http://localhost').pathname
    const job = this.jobs.find(({ id }) => path.split(/[/.]/).includes(id))
    if (job && /^\/files\/|\/content$/.test(path)) {
      await this.download(job, request, reply)
      return true
    }
    const outcome = await this.outcomeOf(path, request, job)
    if (outcome) reply.writeHead(outcome[0], { 'Content-Type': 'application/json' }).end(JSON.stringify(outcome[1]))
    return outcome !== null
  }

  private async outcomeOf(
    path: string,
    request: IncomingMessage,
    job: PracticeJob | undefined,
  ): Promise<Outcome | null> {
    const origin = `http://${request.headers.host}`
    if (path === '/v1/audio/transcriptions') {
      const fault = hearingFault(request.headers.host ?? '', await bodyOf(request))
      return fault ? refusal(...fault) : [200, { text: '你好' }]
    }
    const api = taskApis.find(({ submit }) => submit === path)
    const polled = !api && taskApis.find(({ poll }) => path.startsWith(poll))
    if (polled) {
      const asked = job ?? (request.method === 'POST' && this.jobNamed((await bodyOf(request)).requestId))
      return asked ? pollOf(polled, asked, origin) : refusal(404, 'No such task')
    }
    if (path === '/api/upload/video' && this.takesUploads) {
      return [200, { data: { url: `${origin}/uploads/${String((await bodyOf(request)).file).split(' ')[0]}` } }]
    }
    const isPictures = /^\/v1\/images(\/(generations|edits))?$/.test(path) || path === qwenPictures
    return api || isPictures ? this.submit(path, request, api) : null
  }

  private jobNamed(id: unknown): PracticeJob | undefined {
    return this.jobs.find(job => job.id === id)
  }

  private async submit(path: string, request: IncomingMessage, api: TaskApi | undefined): Promise<Outcome> {
    const body = await bodyOf(request)
    const refused = refusalOf(request.headers.host ?? '', path, body)
    if (refused?.[0] === 400) this.faults.push(refused[1])
    if (refused) return refusal(...refused)
    const prompt = /"(?:prompt|text)":("(?:[^"\\]|\\.)*")/.exec(JSON.stringify(body))?.[1] ?? ''
    const has = (word: string) => prompt.includes(`!${word}`)
    this.asked.push(prompt)
    const isSecond = has('second') && this.asked.filter(one => one === prompt).length === 2
    if (has('unknown')) {
      const isFirst = path === '/v1/videos' || path === '/v1/images/generations'
      return refusal(404, isFirst ? 'The model `practice` does not exist.' : `Invalid URL (POST ${path})`)
    }
    if (has('old') && path === '/v1/videos') return refusal(404, 'Invalid URL (POST /v1/videos)')
    if (has('filter') || isSecond) return refusal(400, 'Your request was rejected by the safety system.')
    if (has('politely')) return [200, { code: 1113, msg: 'Your account is in arrears' }]
    if (has('shapeless') && (body.size || body.aspect_ratio)) return refusal(400, 'Unknown parameter: size')
    if (has('busy') && this.jobs.some(job => !job.ended)) return refusal(429, 'Too many tasks are running.')

    const id = `task-${this.jobs.length + 1}`
    const job = { id, path, headers: request.headers, body, prompt, polls: 0, downloads: [], ended: false }
    const number = this.jobs.push(job)
    if (has('cut')) request.socket.destroy()
    if (has('gateway')) return [504, {}]
    if (has('mute') || (!api && has('held'))) await this.held
    if (api) return [200, api.answer({ id, state: api.states.queued })]
    const [w = 1, h = 1] = (
      /^\d+[x:]\d+$/.exec(String(body.size ?? body.image_size ?? body.aspect_ratio))?.[0] ?? '1:1'
    )
      .split(/[x:]/)
      .map(Number)
    const picture = await practicePicture(number, w / h, this.pictureHeight)
    job.ended = true
    const list = [{ url: `http://${job.headers.host}/files/${id}.mp4` }]
    if (has('listed')) return [200, { images: list }]
    if (has('byurl')) return [200, { data: list }]
    if (path === qwenPictures) {
      return [200, { output: { choices: [{ message: { content: [{ image: list[0]?.url }] } }] } }]
    }
    const start = has('inlaid') ? 'data:image/png;base64,' : ''
    return [200, { data: [{ b64_json: start + picture.toString('base64') }] }]
  }

  private async download(job: PracticeJob, request: IncomingMessage, reply: ServerResponse): Promise<void> {
    const has = (word: string) => job.prompt.includes(`!${word}`)
    const refused = Number(/!no(\d+)/.exec(job.prompt)?.[1])
    if (refused) {
      reply.writeHead(refused, { 'Content-Type': 'application/json' }).end('{"message":"Not for you"}')
      return
    }
    if (has('gone') || (has('page') && request.url?.startsWith('/files/'))) {
      reply.writeHead(200, { 'Content-Type': 'text/html' }).end(`<h1>Not available</h1>${' '.repeat(2000)}`)
      return
    }
    if (job.path.startsWith('/v1/images') || job.path === qwenPictures) {
      reply.writeHead(200, { 'Content-Type': 'image/png' }).end(await practicePicture(1))
      return
    }
    const isFirst = job.downloads.push(request.headers.range) === 1
    if (has('breaks')) return void request.socket.destroy()
    const megabytes = Number(/!(\d+)mb/.exec(job.prompt)?.[1] ?? 0)
    await sendClip(request, reply, { megabytes, ignoresRanges: has('noranges'), stalls: isFirst && has('stall') })
  }

  private hold(): void {
    this.held = new Promise(resolve => {
      this.release = resolve
    })
  }
}

function pollOf(api: TaskApi, job: PracticeJob, origin: string): Outcome {
  const { id, prompt } = job
  const say = (stage: Stage, more = {}): Outcome => [200, api.answer({ id, state: api.states[stage], ...more })]
  if (++job.polls <= 3 && prompt.includes('!lost')) return refusal(404, 'No such task')
  if (prompt.includes('!signedout')) return refusal(401, 'Sign in first')
  if (prompt.includes('!queued')) return say('queued')
  if (prompt.includes('!held')) return say('running', { progress: Math.min(90, 30 + 7 * job.polls) })
  job.ended = true
  const isRare = prompt.includes('!rarely')
  if (prompt.includes('!fails')) {
    return say('failed', { error: 'The renderer is overloaded.', ...(isRare && { state: 'Fail' }) })
  }
  return say('done', { url: `${origin}/files/${id}.mp4`, ...(isRare && { state: 'succeed' }) })
}

/** Forms are read by the runtime's own parser, which knows nothing of how the program writes them. */
async function bodyOf(request: IncomingMessage): Promise<Record<string, unknown>> {
  const type = request.headers['content-type'] ?? ''
  const body = new Response(await buffer(request), { headers: { 'Content-Type': type } })
  if (!type.startsWith('multipart/')) return (await body.json()) as Record<string, unknown>
  const fields: Record<string, string> = {}
  for (const [name, value] of await body.formData()) {
    const text = typeof value === 'string' ? value : `${value.name} ${value.type}`
    fields[name] = fields[name] ? `${fields[name]}, ${text}` : text
  }
  return fields
}
