import { effortRequestFields, isEffortRejection, pickEffort, type ThinkingFields } from '../../../shared/models/effort'
import { isClaude } from '../../../shared/models/effort-profiles'
import type { ModelFacts } from '../../../shared/models/model-facts'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import type { ApiFormat, ProbeState, ProbeStep } from '../../../shared/models/providers'
import type { StepResult, ToolDeclaration } from '../../../shared/tools/tool'

/** What a request asks of a model. */
export interface Question {
  messages: ProviderMessage[]
  stream?: boolean
  tools?: ToolDeclaration[]
  think?: ThinkingFields
  maxTokens?: number
  /** Mark what the service may keep for the next request. */
  cache?: boolean
}

/** One thing to find out about a model, by a request that shows it. */
export interface Trial {
  question: Question
  /** Ask twice, and judge the second answer. */
  again?: boolean
  judge(answer: StepResult): ProbeState | [state: ProbeState, note: string]
  /**
   * What a failure means. Usually a refusal says that the model can't, and trouble of the service or the network
   * (status 0) says nothing.
   */
  failed?(status: number, body: string): ProbeState
}

const say = (content: string): ProviderMessage[] => [{ role: 'user', content }]
export const plainQuestion: Question = { messages: say('Reply with just the word OK.') }

const clock: ToolDeclaration = {
  type: 'function',
  function: {
    name: 'get_time',
    description: 'Returns the current time. Call it whenever the user asks for the time.',
    parameters: { type: 'object', properties: {} },
  },
}

/** 32 × 32 pixels of red. */
const redPicture =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAACAAAAAgCAIAAAD8GO2jAAAAKElEQVR42u3NQQkAAAgAsesf1Bym8CEM9l9TpxIIBAKBQCAQCARfggVrMpguoai4CwAAAABJRU5ErkJggg=='

const sentence =
  'Reference notes for the cache check: the quick brown fox jumps over the lazy dog, and every sentence here stays exactly the same between two requests. '
/** Nearly 5000 tokens. For some models, services keep nothing below 4096. */
const longText = `You are a careful assistant. ${sentence.repeat(170)}`

/** It answers at all. */
export const chatTrial: Trial = {
  question: plainQuestion,
  judge: answer => (hasWords(answer) || isCutOff(answer) ? 'ok' : ['no', 'empty answer']),
  failed: () => 'no',
}

/** It calls a tool when it is told to. */
export const toolTrial: Trial = {
  question: { messages: say('What time is it? Use the get_time tool.'), tools: [clock] },
  judge: answer => {
    if (answer.toolCalls.length > 0) return 'ok'
    return [isCutOff(answer) ? 'unknown' : 'no', 'answered without calling the tool']
  },
}

/** In the order in which they are made. Null: there is nothing to find out with this model. */
export function trialsFor(model: string, facts: ModelFacts, format: ApiFormat): Record<ProbeStep, Trial | null> {
  const think = thinkingFor(facts)
  return {
    chat: chatTrial,
    stream: {
      question: { messages: say('Count from 1 to 5, separated by spaces.'), stream: true },
      judge: answer => {
        const chunks = answer.raw.split(/^data:/m).length - 1
        return hasWords(answer) || isCutOff(answer) ? 'ok' : ['no', `${chunks} chunks, no text`]
      },
      failed: () => 'no',
    },
    tools: toolTrial,
    thinking: think && {
      question: {
        messages: say('Is 391 a prime number? Think it through, then answer yes or no.'),
        think,
        maxTokens: Math.max(4096, think.minMaxTokens ?? 0),
      },
      judge: answer => {
        if (hasThought(answer)) return 'ok'
        const state = answer.content.trim() || isCutOff(answer) ? 'unknown' : 'no'
        return [state, 'answered, but no thinking came back (the service may drop it)']
      },
      failed: (status, body) => (isEffortRejection(status, body) ? 'no' : 'unknown'),
    },
    vision: {
      question: {
        messages: [
          {
            role: 'user',
            content: [
              { type: 'text', text: 'What colour is this picture? Answer with one English word.' },
              { type: 'image_url', image_url: { url: redPicture } },
            ],
          },
        ],
      },
      judge: answer => {
        if (/red|红/i.test(answer.content)) return 'ok'
        return [isCutOff(answer) ? 'unknown' : 'no', `said: ${answer.content.slice(0, 60)}`]
      },
    },
    cache:
      format === 'anthropic' || isClaude(model)
        ? {
            question: { messages: [{ role: 'system', content: longText }, ...plainQuestion.messages], cache: true },
            again: true,
            judge: ({ usage }) => {
              if (!usage) return ['unknown', 'the service reported no token counts']
              return usage.cached ? 'ok' : ['no', 'the second request read nothing from the cache']
            },
            failed: (_, body) => (body.includes('cache_control') ? 'no' : 'unknown'),
          }
        : null,
  }
}

/** An effort that should bring thinking back. Models without a choice show theirs in the other trials. */
function thinkingFor({ effort: profile }: ModelFacts): ThinkingFields | null {
  if (profile.kind !== 'levels') return null
  const depths = profile.stops.filter(stop => stop !== 'none')
  const usual = profile.default === 'none' ? 'medium' : profile.default
  // Those that decide themselves how long may not think at all when told to be quick.
  const decides = profile.fields[depths[0] ?? 'none']?.body.thinking?.type === 'adaptive'
  return effortRequestFields(profile, pickEffort({ ...profile, stops: depths }, decides ? usual : 'low')) ?? null
}

function hasThought({ reasoning, blocks }: StepResult): boolean {
  return reasoning !== '' || blocks?.some(block => block.type === 'thinking') === true
}

/** It has thought until there was no room left for an answer: that says nothing of what it can. */
function isCutOff({ finish }: StepResult): boolean {
  return finish === 'length'
}

function hasWords(answer: StepResult): boolean {
  return answer.content.trim() !== '' || hasThought(answer)
}
