/*
 * Checks how the planner reads the last sent message: as a new wish, as the answer to a question
 * just before it, or as nothing to plan. The fixtures give one video model and one waiting
 * question that lacks only its duration, and each test varies the words, the attachments or the
 * settings around them.
 */
import { expect, test } from 'vitest'
import {
  type Attachment,
  type Message,
  type MessagePart,
  newAnswerMessage,
  newSentMessage,
} from '../../../../shared/chat/conversation'
import type { GenParams } from '../../../../shared/chat/generation'
import type { ModelChoice } from '../../../../shared/models/providers'
import { type MediaGenSettings, settingsDefaults } from '../../../../shared/settings/settings'
import { planVideoRequest } from './plan-video'

/**
 * The provider and model ids together make the key "p|seedance-1" under which a picked ratio is
 * stored below.
 */
const choice: ModelChoice = {
  provider: {
    id: 'p',
    name: '',
    preset: 'volcengine',
    baseURL: 'https://a.test',
    apiKey: 'k',
    enabled: true,
    models: [],
  },
  model: { id: 'seedance-1', enabled: true, vision: false },
}
const video = { images: [], videos: [], audios: [] }

/** An answer that asked for the length of a video. */
function question(): Message {
  const answer = newAnswerMessage('seedance-1', 'Ark')
  const values = { resolution: '720p', ratio: '16:9' }
  // The planner takes only the prompt, the media and the values from this part. What is still
  // missing it works out again from the model's spec.
  const ask: MessagePart = {
    type: 'ask',
    id: 'ask',
    kind: 'video',
    model: 'seedance-1',
    prompt: 'a dancing cat',
    ...video,
    values,
    missing: ['duration'],
    params: [],
    adaptive: false,
    state: 'waiting',
  }
  return { ...answer, variants: [{ ...answer.variants[0], parts: [ask] }] }
}

/**
 * The new message comes last, so a question counts only as the last entry of "before".
 */
const plan = (text: string, before: Message[] = [], chosen?: GenParams) =>
  planVideoRequest([...before, newSentMessage({ text })], choice, settingsDefaults, chosen)

// With no question before it, the text isn't searched for settings: "4K", "10s" and "portrait"
// stay in the prompt and the usual values apply.
test('a first wish is made as the message box shows it, whatever numbers and places stand in its words', () => {
  const usual = { resolution: '720p', ratio: '16:9', duration: '5' }
  for (const prompt of ['A woman in her 20s on a town square, 4K', '0-3秒：她走进来', 'a cat, 10s, portrait']) {
    expect(plan(prompt)?.gen).toEqual({ ...video, prompt, count: 1, params: usual })
  }
})

// The empty choices give "adaptive" because a picture is attached; the stored 1:1 goes before
// that.
test('a video from a picture has the picture’s shape, unless another was picked for the model', () => {
  const attachments: Attachment[] = [{ id: 'a', kind: 'image', name: 'a.png', mime: '', size: 1, file: 'a.png' }]
  const ratioWith = (choices: MediaGenSettings['choices']) => {
    const settings = { media: { ...settingsDefaults.media, choices } }
    return planVideoRequest([newSentMessage({ text: 'She turns', attachments })], choice, settings)?.gen?.params.ratio
  }
  expect([ratioWith({}), ratioWith({ 'p|seedance-1': { ratio: '1:1' } })]).toEqual(['adaptive', '1:1'])
})

// In the second case "8 秒" is taken out as the duration, and the few words left are added to the
// old prompt. In the third, settings come from a card, so none of the text is added.
test.each<[string, GenParams | undefined, string, string]>([
  ['10秒', undefined, 'a dancing cat', '10'],
  ['好的，8 秒，慢一点', undefined, 'a dancing cat，好的，慢一点', '8'],
  ['480p · 5 秒', { duration: '5' }, 'a dancing cat', '5'],
])('"%s" answers the question before it', (text, chosen, prompt, duration) => {
  const before = question()
  const { answered, gen, ask } = plan(text, [before], chosen) ?? {}
  expect(answered).toMatchObject({ msgId: before.id, values: { duration, ratio: '16:9' } })
  // The duration was all that was open, so there is a generation and no further question.
  expect([ask, gen?.prompt, gen?.params.duration]).toEqual([undefined, prompt, duration])
})

test('an answer that leaves something open is asked again; a long text is a new wish', () => {
  // Two characters are short enough for an answer. As plain agreement they leave the prompt alone,
  // and the duration is still missing.
  expect(plan('好的', [question()])?.ask).toMatchObject({
    prompt: 'a dancing cat',
    missing: ['duration'],
    state: 'waiting',
  })
  // At 39 characters this is over the limit of 14 for words without settings, and even over the 30
  // allowed beside them.
  const anew = plan('a dog that runs along the beach at dawn', [question()])
  expect([anew?.answered, anew?.gen?.prompt]).toEqual([undefined, 'a dog that runs along the beach at dawn'])
})

// Without a video model there is no spec, and the planner gives undefined whatever the message
// says.
test('a model that talks has nothing to plan', () => {
  const talks = { ...choice, model: { ...choice.model, id: 'gpt-4o' } }
  expect(planVideoRequest([newSentMessage({ text: 'a video' })], talks, settingsDefaults)).toBeUndefined()
})
