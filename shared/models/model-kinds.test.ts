import { afterEach, expect, it } from 'vitest'
import {
  isMediaModel,
  isPictureModel,
  isVideoModel,
  isVideoModelEntry,
  mediaKindOf,
  registerModelCaps,
  seesByName,
  watchesByName,
} from './model-kinds'
import type { ModelCaps, ProviderEntry } from './providers'

const model = (id: string, caps?: ModelCaps) => ({ id, enabled: true, vision: false, caps })

afterEach(() => registerModelCaps([]))

it.each([
  ['picture', 'gpt-image-1', 'dall-e-3', 'flux-pro', 'seedream-4', 'black-forest/image', 'SDXL-turbo'],
  ['video', 'sora-2', 'veo-3', 'kling-v2', 'wan2.1-t2v', 'seedance-1-pro', 'hailuo_720p', 'sd-2.0-fast', 'wan2.7-r2v'],
  ['video', 'happyhorse-1.1-i2v', 'happyhorse-2', 'wan2.2-kf2v-flash'],
  ['sound', 'tts-1', 'cosyvoice-v2'],
  ['chat', 'gpt-4o', 'deepseek-chat', 'qwen-vl-image-understanding', 'word2vec', 'video-understanding', ''],
])('knows %s models by name', (kind, ...ids) => {
  for (const id of ids) {
    expect([id, isPictureModel(id), isVideoModel(id), isMediaModel(id)]).toEqual([
      id,
      kind === 'picture',
      kind === 'video',
      kind !== 'chat',
    ])
  }
})

it.each([
  ['pictures and videos', 'qwen4-max', 'qwen3.8-flash', 'kimi-k3.1-pro', 'glm-5.3-flash', 'glm-4.5v', 'glm-4v-flash'],
  ['pictures', 'gpt-6.2-sol', 'claude-fable-5-2', 'deepseek-flash', 'glm-5.4', 'o3', 'o4-mini', 'doubao-1.5-vision'],
  ['words', 'deepseek-v4-pro', 'deepseek-v3', 'glm-5.3', 'glm-4-flash', 'moonshot-v1-32k', 'gpt-oss:20b', 'solo3x'],
])('knows by name which models take %s', (kinds, ...ids) => {
  const facts = [kinds !== 'words', kinds.includes('videos')]
  expect(ids.map(id => [id, seesByName(id), watchesByName(id)])).toEqual(ids.map(id => [id, ...facts]))
})

it('believes what services report more than names', () => {
  const models = [model('sora-still', { image: true }), model('flux-moves', { image: true, video: true })]
  registerModelCaps([{ models } as ProviderEntry])
  expect([isPictureModel('sora-still'), isVideoModel('sora-still')]).toEqual([true, false])
  expect([isPictureModel('flux-moves'), isVideoModel('flux-moves')]).toEqual([false, true])
})

it('takes a model with a generation interface for a video model, unless its name says pictures', () => {
  expect(isVideoModelEntry({ ...model('ep-2025'), api: 'ark' })).toBe(true)
  expect(isVideoModelEntry({ ...model('ep-2025'), api: 'chat' })).toBe(false)
  expect(isVideoModelEntry({ ...model('seedream-4'), api: 'ark' })).toBe(false)
})

it.each([
  ['https://host/clip.MP4?size=1.png', '', 'video'],
  ['data:IMAGE/png;base64,AA', '', 'image'],
  ['song.mp4', 'audio/ogg', 'audio'],
  ['/music.mp3/readme', '', null],
  ['mp3', '', null],
  ['notes.txt', 'text/plain', null],
])('finds the medium of %s (%s): %s', (source, mime, kind) => {
  expect(mediaKindOf(source, mime)).toBe(kind)
})
