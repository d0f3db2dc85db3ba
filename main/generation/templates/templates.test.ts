/*
 * Tests how templates for media services are filled in, sent and explained when they fail.
 * Rendering, path lookup, address filling and error wording are called directly with small inputs.
 * The two tests in the middle run a whole generate_video call on a practice setup, then check the
 * jobs, requests and log it left behind.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { ark, sampleVideoTemplate } from '../../../shared/media/builtin-templates'
import { HttpError } from '../../models'
import { openMainLog } from '../../shell/log'
import { startGenerating } from '../generation.fixture'
import { findMediaUrl, pickPath } from '../service/answers'
import { explainGenError, MediaApiError } from '../service/errors'
import { fillAddress, renderTemplateBody } from './render'

/**
 * The prompt holds quotes and text that looks like a placeholder, so it shows whether filled-in
 * words are escaped and left unfilled themselves. The id has 19 digits, more than a JavaScript
 * number keeps exactly, so it must come out as a string.
 */
const vars = { prompt: 'Say "{{n}}"', n: '5', yes: '1', list: '["a"]', id: '7301234567890123457', empty: '' }

// In quotes a plain {{n}} stays the text '5', while bare it becomes the number 5. A key whose
// placeholder has no usable value is dropped, but a literal null stays. An inherited name such as
// toString counts as unknown.
test.each<[string, unknown]>([
  [
    '{"a": "{{n:number}}", "b": "{{ yes : bool }}", "c": "{{list:json}}", "d": "{{n}}"}',
    { a: 5, b: true, c: ['a'], d: '5' },
  ],
  [
    '{"a": {{n:number}}, "b": {{prompt}}, "c": "\\"{{n}}\\" s", "d":{"e":{{n}}, "f": {{ id }}}}',
    { a: 5, b: 'Say "{{n}}"', c: '"5" s', d: { e: 5, f: '7301234567890123457' } },
  ],
  ['{"a": "{{empty}}", "b": "{{prompt:number}}", "c": "{{prompt:json}}", "d": "{{toString}}", "e": null}', { e: null }],
  ['[{"$if": "empty", "a": 1}, {"$if": "n", "a": 2}, "{{unknown}}", "-{{unknown}}"]', [{ a: 2 }, '-']],
])('the body %s', (body, expected) => expect(renderTemplateBody(body, vars)).toStrictEqual(expected))

test('results are found by their paths, or else by their looks', () => {
  const answer = {
    id: '',
    data: [{ n: 0, page: 'https://a.test/p', cover: 'https://a.test/c.JPG?x', video: ['https://a.test/v'] }],
  }
  // A bar separates alternatives, and 0 counts as found: the first path passes over id and ends at
  // data[0].n. Inherited members such as constructor are not reachable.
  expect(['id|data[0].n', 'data.0.none|id', 'data.constructor', ''].map(path => pickPath(answer, path))).toEqual([
    0,
    undefined,
    undefined,
    undefined,
  ])
  // The picture is known by its ending, despite upper case and a query. The video has no ending
  // and is found under its key.
  expect([findMediaUrl(answer, 'image'), findMediaUrl(answer, 'video')]).toEqual([
    'https://a.test/c.JPG?x',
    'https://a.test/v',
  ])
})

test('a template of the user’s own puts key and words where it says, and neither into the log', async () => {
  const apiKey = 'k/+ y'
  const template = {
    ...sampleVideoTemplate,
    url: '/video/generations?key={{apiKey}}&q={{prompt}}',
    headers: { 'X-Api-Key': '{{apiKey}}' },
    body: '{"prompt": {{prompt}}, "token": "Key {{apiKey}}", "width": {{width:number}}}',
    pollUrl: 'video/generations/{{id}}',
  }
  const making = await startGenerating({ models: [{ id: 'ep-1', api: 'custom', template }], provider: { apiKey } })
  openMainLog(making.program.dataDir)
  const { text } = await making.call('generate_video', { prompt: 'a&b #c', resolution: '480p' })
  expect(text).toMatch(/^Done: the video \(480p, 16:9\)/)
  // 480 lines at 16:9 are 853.3 pixels wide, and the nearest multiple of 16 is 848. Header and
  // body carry the key as it is, without percent-encoding.
  expect(making.jobs).toMatchObject([
    { headers: { 'x-api-key': apiKey }, body: { token: `Key ${apiKey}`, width: 848 } },
  ])
  // The template's own headers take the place of the usual key header.
  expect(making.jobs[0]?.headers).not.toHaveProperty('authorization')
  expect(readFileSync(join(making.program.dataDir, 'main.log'), 'utf8')).toContain(
    '/v1/video/generations?key=…&q=… {"prompt":"…","token":"Key …","width":848}',
  )
  // Percent-encoding keeps & and # in the prompt from splitting or ending the query.
  expect(fillAddress('v?q={{prompt}}', { base: '', prompt: 'a&b #c' })).toBe('/v?q=a%26b%20%23c')
})

test('the headers of a template fetch the result, too, where it lies at the same service', async () => {
  const template = {
    ...ark,
    url: '{{base}}/contents/generations/tasks',
    headers: { 'X-Key': '{{apiKey}}' },
  }
  const making = await startGenerating({ models: [{ api: 'custom', template }] })
  // The spy is set after the start, so it sees the requests of the call, the download of the
  // result among them.
  const fetching = vi.spyOn(making.program.platform.net, 'fetch')
  await making.call('generate_video', { prompt: 'A lake' })
  const download = fetching.mock.calls.find(([url]) => url.endsWith('/files/task-1.mp4'))
  expect(download?.[1]?.headers).toMatchObject({ 'x-key': 'practice-key' })
})

test('a refused setting is told in the words of the service, which alone knows what it takes', () => {
  const refused = new HttpError(400, '{"error":{"message":"Invalid value: 12. Supported values are: 4, 8."}}')
  expect(explainGenError(refused, 'm')).toMatchObject({ message: expect.stringContaining('4, 8'), detail: '' })
})

test('failures name a refund, and reference sounds as a likely cause', () => {
  // The refund is counted in millionths: 500,000 is told as ¥0.50.
  const moderated = Object.assign(new MediaApiError(400, '', 'Rejected by moderation'), {
    refunded: 500_000,
    taskId: 't',
  })
  expect(explainGenError(moderated, 'm')).toMatchObject({
    kind: 'filter',
    message: expect.stringMatching(/审核.*¥0\.50/),
    taskId: 't',
  })
  expect(explainGenError(new HttpError(429, ''), 'm').kind).toBe('quota')
  // Sounds are named as the likely cause when a 400 says nothing itself. A message from the
  // service, as in the last line, wins over that guess.
  const sounds = { images: [], videos: [], audios: [{ bytes: new Uint8Array(), mime: '', ext: '' }] }
  expect(explainGenError(new HttpError(400, ''), 'm', sounds).message).toContain('这次带了参考音频')
  expect(explainGenError(new MediaApiError(400, '', '不支持'), 'm', sounds).message).toBe('不支持')
})
