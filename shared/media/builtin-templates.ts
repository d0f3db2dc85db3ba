import type { GenerationApi, VideoApiTemplate } from '../models/providers'

/** A part of an Ark request that is there when its variable is filled. */
const arkPart = (type: string, variable: string, role: string) => ({
  $if: variable,
  type,
  [type]: { url: `{{${variable}}}` },
  role,
})

const arkReferences = (kind: string, count: number) =>
  Array.from({ length: count }, (_, i) => arkPart(`${kind}_url`, `${kind}${i + 1}`, `reference_${kind}`))

const arkWith = (media: object[]): VideoApiTemplate => ({
  url: '{{base}}/contents/generations/tasks',
  body: JSON.stringify({
    model: '{{model}}',
    content: [{ type: 'text', text: '{{prompt}}' }, ...media],
    resolution: '{{resolution}}',
    ratio: '{{ratio}}',
    duration: '{{duration:number}}',
    watermark: false,
  }),
  id: 'id',
  pollUrl: '{{base}}/contents/generations/tasks/{{id}}',
  status: 'status',
  done: 'succeeded',
  failed: 'failed,cancelled,expired',
  result: 'content.video_url',
  error: 'error.message|error.code',
  interval: 3,
})

/** Ark takes either one picture as the first frame, or any media as references. */
export const arkReferenceTemplate = arkWith([
  ...arkReferences('image', 4),
  ...arkReferences('video', 3),
  ...arkReferences('audio', 3),
])

export const builtinVideoTemplates: Partial<Record<GenerationApi, VideoApiTemplate>> = {
  ark: arkWith([arkPart('image_url', 'image', 'first_frame')]),
  dashscope: {
    url: '{{origin}}/api/v1/services/aigc/video-generation/video-synthesis',
    headers: { 'X-DashScope-Async': 'enable' },
    body: JSON.stringify({
      model: '{{model}}',
      input: { prompt: '{{prompt}}', img_url: '{{image}}' },
      parameters: {
        size: '{{size}}',
        resolution: '{{RESOLUTION}}',
        duration: '{{duration:number}}',
        prompt_extend: true,
      },
    }),
    id: 'output.task_id',
    pollUrl: '{{origin}}/api/v1/tasks/{{id}}',
    status: 'output.task_status',
    done: 'SUCCEEDED',
    failed: 'FAILED,CANCELED,UNKNOWN',
    result: 'output.video_url',
    error: 'output.message|message|output.code',
    interval: 5,
  },
  relay: {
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
  },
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
