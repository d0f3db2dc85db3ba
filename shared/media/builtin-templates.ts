/*
 * Describes, as plain data, how video jobs are sent to several services, polled and read. Each
 * template joins a JSON body full of `{{…}}` placeholders with the places in the answers where the
 * job's id, state, video and error stand. The id from the first answer returns as `{{id}}` in the
 * poll request. Where a service wants different bodies for text alone, a starting picture or
 * references, small builders keep the variants alike. The bodies are built once, when the module
 * loads.
 */
import type { VideoApiTemplate } from '../models/providers'

/** What comes with the program. A service may want another body for another kind of video. */
export interface BuiltinTemplate extends VideoApiTemplate {
  /** With one picture, from which the video starts, and nothing else. Absent: the same as `body`. */
  framed?: string
  /** With several pictures, or with videos or sounds. Absent: the same as `framed`. */
  referring?: string
}

/** A part of an Ark request that is there when its variable is filled. */
const arkPart = (kind: string, variable: string, role: string) => ({
  $if: variable,
  type: `${kind}_url`,
  [`${kind}_url`]: { url: `{{${variable}}}` },
  role,
})

/**
 * Counts from 1, as the variables do: `upTo(3)` gives 1, 2, 3, and so `audio1` to `audio3`.
 */
const upTo = (count: number) => Array.from({ length: count }, (_, i) => i + 1)

/** Videos would have to lie on the web already. */
const arkReferences = [
  ...upTo(4).map(i => arkPart('image', `image${i}`, 'reference_image')),
  ...upTo(3).map(i => arkPart('audio', `audio${i}`, 'reference_audio')),
]

/**
 * The text comes first, then the media in the order given. `ratio` is a placeholder unless the
 * caller fixes it, as `arkAdaptive` does with the plain word "adaptive", which no later filling
 * changes.
 */
function arkBody(media: object[], ratio = '{{ratio}}'): string {
  return JSON.stringify({
    model: '{{model}}',
    content: [{ type: 'text', text: '{{prompt}}' }, ...media],
    resolution: '{{resolution}}',
    ratio,
    duration: '{{duration:number}}',
    watermark: false,
  })
}

/**
 * A starting picture is read from `image`, references from the numbered `image1` to `image4` and
 * `audio1` to `audio3`.
 */
export const ark: BuiltinTemplate = {
  url: '{{base}}/contents/generations/tasks',
  body: arkBody([]),
  framed: arkBody([arkPart('image', 'image', 'first_frame')]),
  referring: arkBody(arkReferences),
  id: 'id',
  pollUrl: '{{base}}/contents/generations/tasks/{{id}}',
  status: 'status',
  done: 'succeeded',
  failed: 'failed,cancelled,expired',
  result: 'content.video_url',
  error: 'error.message|error.code',
  interval: 3,
}

/** For models that give a video no other shape than that of its first picture. */
export const arkAdaptive: BuiltinTemplate = {
  ...ark,
  framed: arkBody([arkPart('image', 'image', 'first_frame')], 'adaptive'),
}

/**
 * What the newer and older Wan templates share; each has to add its own `body`. The paths start at
 * `{{origin}}`, as this interface doesn't lie below the base address.
 */
const wanJob = {
  url: '{{origin}}/api/v1/services/aigc/video-generation/video-synthesis',
  headers: { 'X-DashScope-Async': 'enable' },
  id: 'output.task_id',
  pollUrl: '{{origin}}/api/v1/tasks/{{id}}',
  status: 'output.task_status',
  done: 'SUCCEEDED',
  failed: 'FAILED,CANCELED,UNKNOWN',
  result: 'output.video_url',
  error: 'output.message|message|output.code',
  interval: 5,
}

/**
 * The position in `types` picks the variable: the second type is shown with `image2` and depends
 * on it. So a first frame is read from `image1` here, not from `image` as in `arkBody`. Without
 * types the `media` field is left out altogether, not sent as an empty list.
 */
function wanBody(types: string[] = []): string {
  const media = types.map((type, i) => ({ $if: `image${i + 1}`, type, url: `{{image${i + 1}}}` }))
  return JSON.stringify({
    model: '{{model}}',
    input: { prompt: '{{prompt}}', ...(media.length > 0 && { media }) },
    parameters: {
      resolution: '{{RESOLUTION}}',
      ratio: '{{ratio}}',
      duration: '{{duration:number}}',
      watermark: false,
    },
  })
}

const wanFrame = wanBody(['first_frame'])
const wanReferences = wanBody(upTo(4).map(() => 'reference_image'))

export const wan: BuiltinTemplate = { ...wanJob, body: wanBody(), framed: wanFrame, referring: wanReferences }
/**
 * With `framed` and `referring` absent, both fall back to `body`, so every request has the form
 * with a first frame.
 */
export const wanFromFrame: BuiltinTemplate = { ...wanJob, body: wanFrame }
/**
 * `framed` is absent and falls back to `body`, so even a single picture goes out as a reference,
 * not as the first frame.
 */
export const wanFromReferences: BuiltinTemplate = { ...wanJob, body: wanReferences, referring: wanReferences }

/**
 * The shape is asked for as `size` without a picture and as `resolution` with one, so the caller
 * passes that part. `duration` stands after the spread and wins over one in `parameters`.
 */
const oldWanBody = (input: object, parameters: object) =>
  JSON.stringify({
    model: '{{model}}',
    input: { prompt: '{{prompt}}', ...input },
    parameters: { ...parameters, duration: '{{duration:number}}', prompt_extend: true },
  })

/** Up to Wan 2.6. */
export const oldWan: BuiltinTemplate = {
  ...wanJob,
  body: oldWanBody({}, { size: '{{size}}' }),
  framed: oldWanBody({ img_url: '{{image}}' }, { resolution: '{{RESOLUTION}}' }),
}

/**
 * One body serves with and without a picture, as the frame hangs on `image`. The result is an
 * address made from the job's id, not a place in the answer.
 */
export const openRouter: BuiltinTemplate = {
  url: '{{base}}/videos',
  body: JSON.stringify({
    model: '{{model}}',
    prompt: '{{prompt}}',
    resolution: '{{resolution}}',
    aspect_ratio: '{{ratio}}',
    duration: '{{duration:number}}',
    frame_images: [{ $if: 'image', type: 'image_url', image_url: { url: '{{image}}' }, frame_type: 'first_frame' }],
  }),
  id: 'id',
  pollUrl: '{{base}}/videos/{{id}}',
  status: 'status',
  done: 'completed',
  failed: 'failed,cancelled,expired',
  result: '{{base}}/videos/{{id}}/content',
  error: 'error.message|error',
}

/**
 * The poll address is the same for all jobs; the id travels in the body of a POST.
 */
export const siliconFlow: BuiltinTemplate = {
  url: '{{base}}/video/submit',
  body: JSON.stringify({ model: '{{model}}', prompt: '{{prompt}}', image_size: '{{size}}', image: '{{image}}' }),
  id: 'requestId',
  pollUrl: '{{base}}/video/status',
  pollMethod: 'POST',
  pollBody: JSON.stringify({ requestId: '{{id}}' }),
  status: 'status',
  done: 'Succeed',
  failed: 'Failed',
  result: 'results.videos[0].url',
  error: 'reason|message',
}

export const zhipu: BuiltinTemplate = {
  url: '{{base}}/videos/generations',
  body: JSON.stringify({
    model: '{{model}}',
    prompt: '{{prompt}}',
    image_url: '{{image}}',
    size: '{{size}}',
    duration: '{{duration:number}}',
  }),
  id: 'id',
  pollUrl: '{{base}}/async-result/{{id}}',
  status: 'task_status',
  done: 'SUCCESS',
  failed: 'FAIL',
  result: 'video_result[0].url',
  error: 'error.message|message',
}

/**
 * Names many places and state words, because answers of this form differ: an id may stand at the
 * top or inside `data`. A single picture and whole lists have fields of their own.
 */
export const relay: BuiltinTemplate = {
  url: '{{base}}/video/generations',
  body: JSON.stringify({
    model: '{{model}}',
    prompt: '{{prompt}}',
    image: '{{image}}',
    images: '{{images:json}}',
    videos: '{{videos:json}}',
    audios: '{{audios:json}}',
    resolution: '{{resolution}}',
    aspect_ratio: '{{ratio}}',
    duration: '{{duration:number}}',
  }),
  id: 'task_id|id|data.task_id|data.id',
  pollUrl: '{{base}}/video/generations/{{id}}',
  status: 'status|data.status|task_status|state',
  done: 'success,succeeded,completed,complete,done,finished',
  failed: 'failed,failure,error,cancelled,canceled,expired',
  result:
    'video_url|data.video_url|url|data.url|result.video_url|output.video_url|content.video_url|data.output|video.url',
  error: 'error.message|error|message|fail_reason|data.fail_reason',
  interval: 4,
}

/** What the user's own template starts from. */
export const sampleVideoTemplate: VideoApiTemplate = {
  url: '{{base}}/video/generations',
  method: 'POST',
  headers: { Authorization: 'Bearer {{apiKey}}' },
  body: JSON.stringify(
    {
      model: '{{model}}',
      prompt: '{{prompt}}',
      image: '{{image}}',
      resolution: '{{resolution}}',
      aspect_ratio: '{{ratio}}',
      duration: '{{duration:number}}',
    },
    null,
    2,
  ),
  id: 'task_id|id|data.task_id',
  pollUrl: '{{base}}/video/generations/{{id}}',
  status: 'status|data.status',
  done: 'success,succeeded,completed',
  failed: 'failed,failure,error,cancelled',
  result: 'video_url|data.video_url|url|data.url',
  error: 'error.message|error|message',
  interval: 4,
}
