/*
 * Runs the speech code against a small local HTTP server that plays the model service. Each case
 * sets up a service with fixed answers, has something transcribed, and then checks the text or the
 * error, the routes that were asked and what was booked as used. The program's `fetch` is replaced
 * after the start, so that invented internet addresses end at the local server too. Some cases
 * swap it again to break the line or to refuse a request.
 */
import { expect, test } from 'vitest'
import { encodeWav } from '../../../shared/media/wav'
import type { LanguageSetting } from '../../../shared/settings/settings'
import { speechRate } from '../../../shared/speech/speech-chunks'
import { modelFiles, siteThat, startSpeech } from '../speech.fixture'

/**
 * A bare string is sent as a success; the pair sets the status as well.
 */
type Answer = string | [status: number, body: string]

interface Service {
  model: string
  audio?: Answer
  chat?: Answer
  /** On the internet, as far as the program can tell. */
  remote?: boolean | `https://${string}`
  language?: LanguageSetting
  models?: Record<string, string>
}

/**
 * Both routes answer 404 unless a case says otherwise, so a request to an unexpected route shows
 * up as a refusal.
 */
async function start({ model, audio = [404, ''], chat = [404, ''], remote, language = 'auto', models }: Service) {
  const site = await siteThat(({ path }, reply) => {
    // Whatever isn't the audio endpoint gets the chat answer.
    const answer = path === '/v1/audio/transcriptions' ? audio : chat
    return typeof answer === 'string' ? reply.end(answer) : reply.writeHead(answer[0]).end(answer[1])
  })
  // The origin decides how the program treats the service: the server's own address counts as
  // local, `true` gives an internet name that it knows nothing of, and a string gives the host of
  // a particular service.
  const origin = remote === true ? 'https://speech.test' : remote || site.url
  const baseURL = `${origin}/v1/`
  // Neither name equals a model that the cases ask for; they serve as the near matches in the
  // advice on a missing model.
  const listed = ['Ears:latest', 'llama:8b'].map(id => ({ id, enabled: true, vision: false }))
  const providers = [{ id: 'p', name: 'Mine', preset: 'custom', baseURL, apiKey: 'key', enabled: true, models: listed }]
  const speech = await startSpeech({ models, settings: { providers, voice: { providerId: 'p', model, language } } })
  // The program still sees the invented origin in its settings and chooses its route by it. It is
  // swapped for the server's address just before the request leaves.
  speech.platform.net.fetch = (url, options) => fetch(url.replace(origin, site.url), options as RequestInit)
  // The third part of the path names the route: '/v1/audio/transcriptions' gives 'audio'. Two
  // requests read as 'audio,chat', in the order they came.
  const routes = () => site.requests.map(({ path }) => path.split('/')[2]).join()
  return { ...speech, site, routes, hear: () => speech.ask.transcribe(Buffer.from('sound'), 2) }
}

/**
 * The thinking block ends in the middle of the second piece, one event is not JSON, and the usage
 * comes last with no choices. What has to remain is 'hello', and 40 and 2 tokens.
 */
const stream = ['<think>a tr', 'ick?</think> hel', 'lo']
  .map(content => `data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n\n`)
  .concat('data: broken\n\n', 'data: {"choices":[],"usage":{"prompt_tokens":40,"completion_tokens":2}}\n\ndata: [DONE]')
  .join('')

// Each row holds a service and the routes it should be asked by. All of them must come down to
// 'hello', whether it arrives in another field, as a JSON string, as bare text, as a stream or as
// a whole chat answer.
test.each<[Service, string]>([
  [{ model: 'whisper-1', remote: true, audio: '{"text":null,"result":" hello "}' }, 'audio'],
  [{ model: 'whisper-1', audio: '"hello"' }, 'audio'],
  [{ model: 'ears', audio: 'hello\n' }, 'audio'],
  [{ model: 'ears', audio: [501, ''], chat: stream }, 'audio,chat'],
  [{ model: 'omni', remote: true, chat: '{"choices":[{"message":{"content":"hello"}}]}' }, 'chat'],
])('%j', async (service, way) => {
  const { hear, routes } = await start(service)
  expect(await hear()).toMatchObject({ text: 'hello', model: service.model, provider: 'Mine' })
  expect(routes()).toBe(way)
})

test('the recording goes with key and language, and is booked by the count of the service or by ours', async () => {
  const form = await start({ model: 'whisper-1', language: 'zh', audio: '{"text":"好"}' })
  await form.hear()
  const { body, headers } = form.site.requests[0] ?? expect.unreachable()
  // A `Response` with the request's own headers can parse the form, since the boundary is in the
  // content type.
  const sent = await new Response(new Uint8Array(body), { headers: headers as Record<string, string> }).formData()
  const { file, ...fields } = Object.fromEntries(sent)
  expect(fields).toEqual({ model: 'whisper-1', response_format: 'json', language: 'zh' })
  expect([await (file as File).text(), headers.authorization]).toEqual(['sound', 'Bearer key'])
  // The answer had no usage, so the booked tokens are marked as estimated.
  expect(form.used).toMatchObject([{ estimated: true, audioSec: 2, kind: 'transcribe', providerId: 'p' }])

  const chat = await start({ model: 'omni', language: 'en', remote: true, chat: stream })
  await chat.hear()
  expect(JSON.parse(String(chat.site.requests[0]?.body)).messages[0].content).toEqual([
    { type: 'text', text: expect.stringMatching(/output nothing\. The speech is in English\.$/) },
    { type: 'input_audio', input_audio: { data: btoa('sound'), format: 'wav' } },
  ])
  // Here the numbers come from the last event of the stream.
  expect(chat.used).toMatchObject([{ input: 40, output: 2 }])
})

test('newer models are told the language, and those of Alibaba the recording, in their own way', async () => {
  const openAi = await start({ model: 'gpt-transcribe', language: 'zh', audio: '{"text":"好"}' })
  expect(await openAi.hear()).toMatchObject({ text: '好' })
  // The pattern collects every field whose name begins with 'lang', so a single match also proves
  // that the older `language` field was not sent beside the new one.
  expect(String(openAi.site.requests[0]?.body).match(/name="lang\S*\s+zh/g)).toEqual(['name="languages[]"\r\n\r\nzh'])

  const answer = '{"choices":[{"message":{"content":"好"}}]}'
  const remote = 'https://dashscope.aliyuncs.com'
  const alibaba = await start({ model: 'qwen3-asr-flash', language: 'zh', remote, chat: answer })
  expect(await alibaba.hear()).toMatchObject({ text: '好' })
  // Compared as a whole, so that a prompt or a `stream` field sent to this model would fail the
  // test.
  expect(alibaba.site.requests.map(({ body }) => JSON.parse(String(body)))).toEqual([
    {
      model: 'qwen3-asr-flash',
      messages: [
        {
          role: 'user',
          content: [{ type: 'input_audio', input_audio: { data: `data:audio/wav;base64,${btoa('sound')}` } }],
        },
      ],
      asr_options: { language: 'zh' },
    },
  ])
})

test('a recording that is too long for its service is heard in pieces, and each is paid for once', async () => {
  const remote = 'https://open.bigmodel.cn'
  const { ask, site, used, platform } = await start({ model: 'glm-asr-2512', remote, audio: '{"text":"heard"}' })
  // Seventy seconds of a tone that is silent at the start of each second, which gives the
  // recording regular pauses.
  const samples = Float32Array.from(
    { length: 70 * speechRate },
    (_, i) => Math.sin(i / 5) * Number(i % speechRate > 4000),
  )
  const { fetch } = platform.net
  let sent = 0
  // Just the third request fails. By then two pieces are heard and booked, and the second call to
  // `hear` must go on from the third.
  platform.net.fetch = (...request) => (++sent === 3 ? Promise.reject(new Error('offline')) : fetch(...request))
  const hear = () => ask.transcribe(encodeWav(samples, speechRate), 70)
  await expect(hear()).rejects.toThrow()
  expect(await hear()).toMatchObject({
    text: expect.stringMatching(/^heard( heard)+$/),
  })
  // At two bytes a sample this is the size of 31 seconds, form fields included.
  expect(site.requests.every(({ body }) => body.length < 31 * 2 * speechRate)).toBe(true)
  // Had the second try sent the first two pieces again, the sum would be well above 70. The
  // precision of 0 allows for less than half a second of rounding.
  expect(used.map(({ audioSec = 0 }) => audioSec).reduce((sum, one) => sum + one)).toBeCloseTo(70, 0)
})

/**
 * The stream breaks off after 'hel' with a finish reason that is no proper end. It must reject,
 * not return the half word.
 */
const half = 'data: {"choices":[{"delta":{"content":"hel"},"finish_reason":"network_error"}]}\n\ndata: [DONE]'

// Each row holds a service, a part of the message expected for it, and the routes asked on the
// way. 'whisper' stops after the audio route although that answers 404, because its name marks it
// as a speech model; 'ears' goes on to chat and reports the refusal from there.
test.each<[Service, string, string]>([
  [{ model: 'omni', remote: true, chat: half }, 'network_error', 'chat'],
  [{ model: 'ears', audio: [500, 'Failed to load model'] }, '「Mine · ears」加载不了', 'audio'],
  [{ model: 'ears:v2', audio: [404, "model 'ears:v2' not found"] }, '你下载的是不是「Ears:latest」', 'audio'],
  [{ model: 'whisper', audio: [400, 'model_not_found'] }, '没有「whisper」这个模型。检查一下', 'audio'],
  [{ model: 'whisper' }, '「Mine · whisper」不支持语音转文字', 'audio'],
  [{ model: 'ears', chat: [401, ''] }, 'API Key 无效', 'audio,chat'],
  [{ model: 'whisper-1', audio: '{"error":{"message":"No money"}}' }, 'No money', 'audio'],
  [{ model: 'whisper-1', audio: '<!DOCTYPE html><h1>Log in' }, '接口返回的内容无法解析', 'audio'],
])('a refusal says what to do: %j', async (service, advice, way) => {
  const { hear, routes, used } = await start(service)
  await expect(hear()).rejects.toThrow(advice)
  // A refused request must leave nothing booked.
  expect([routes(), used]).toEqual([way, []])
})

/**
 * Plain words stand in for sound: the offline recogniser of the fixture hands them back as the
 * text, which shows who did the hearing.
 */
const pieces = ['one', 'two'].map(text => ({ wav: Buffer.from(text), seconds: 1 }))

test('subtitles go to a service only without an offline model, the sound of an attached video never', async () => {
  const service = { model: 'whisper-1', audio: 'heard' }
  const online = await start(service)
  // A service is set up and would answer, yet the result is null: the sound of a video is not sent
  // there.
  expect(await online.ask.hearVideo(Buffer.from('private'), 1)).toEqual({ text: null, why: 'model' })
  // Cancelled before it began, this must not reach the service; the two requests counted below
  // belong to the next call.
  await expect(online.transcriber.transcribeSubtitles(pieces, AbortSignal.abort())).rejects.toThrow('aborted')
  let done = 0
  const onHeard = (count: number) => void (done = count)
  expect(await online.transcriber.transcribeSubtitles(pieces, undefined, onHeard)).toEqual({
    texts: ['heard', 'heard'],
    via: 'Mine · whisper-1',
  })
  expect([online.routes(), done]).toEqual(['audio,audio', 2])

  const offline = await start({ ...service, models: modelFiles('own') })
  // The offline model has to be found as installed first, or the calls below would see none.
  await expect.poll(offline.installed).toEqual(['own'])
  expect(await offline.ask.hearVideo(Buffer.from('private'), 1)).toEqual({ text: 'private' })
  done = 0
  expect(await offline.transcriber.transcribeSubtitles(pieces, undefined, onHeard)).toEqual({
    texts: ['one', 'two'],
    via: 'own',
  })
  // The same online service is still the choice in the settings, but it got no request.
  expect([offline.routes(), done]).toEqual(['', 2])

  await expect((await startSpeech()).transcriber.transcribeSubtitles(pieces)).rejects.toThrow('还没有语音识别：')
})

test('subtitles wait for a service that takes only so many requests a minute', async () => {
  const { transcriber, platform, routes } = await start({ model: 'whisper-1', audio: 'heard' })
  const { net } = platform
  const { fetch } = net
  // Refuses once and puts the real `fetch` back while doing so. The refusal doesn't reach the
  // server, so `routes` counts just the two requests that succeeded.
  net.fetch = async () => {
    net.fetch = fetch
    return new Response('Rate limit reached for requests', { status: 429 })
  }
  expect(await transcriber.transcribeSubtitles(pieces)).toMatchObject({ texts: ['heard', 'heard'] })
  expect(routes()).toBe('audio,audio')
})

test('pieces that a service has heard before the line broke are not paid for again', async () => {
  const { transcriber, platform, routes } = await start({ model: 'whisper-1', audio: 'heard' })
  const { net } = platform
  const { fetch } = net
  // Passed as `onHeard`, this cuts the line right after the first piece. The second try then takes
  // 'one' from memory and sends 'two', which makes two requests in all.
  const breakLine = () => void (net.fetch = () => Promise.reject(new Error('offline')))
  await expect(transcriber.transcribeSubtitles(pieces, undefined, breakLine)).rejects.toThrow()
  net.fetch = fetch
  expect(await transcriber.transcribeSubtitles(pieces)).toMatchObject({ texts: ['heard', 'heard'] })
  expect(routes()).toBe('audio,audio')
})

test('the test speaks Chinese whatever the user does, and to hear nothing is to fail', async () => {
  const deaf = await start({ model: 'whisper-1', language: 'en', audio: '{}' })
  // An answer without any text is no error of the service, so the test result still names the
  // model.
  expect(await deaf.ask.voiceTest()).toMatchObject({ ok: false, error: '能连上，但什么也没听出来', model: 'whisper-1' })
  expect(String(deaf.site.requests[0]?.body)).toContain('name="language"\r\n\r\nzh')
  // An offline choice without a downloaded model is turned down before any recognition starts.
  const { ask } = await startSpeech({ settings: { voice: { providerId: 'local', model: '', language: 'auto' } } })
  expect(await ask.voiceTest()).toEqual({ ok: false, error: '这个离线模型还没下载' })
})
