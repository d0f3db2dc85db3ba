/*
 * Runs a generate_video call from the settings the chat model named to the answer it reads. The
 * call ends early, before anything is reserved, if a setting is still open or the model is set to
 * the chat interface. Otherwise items are reserved, the generation is announced and runVideoJobs
 * reports how each slot came out. In the background the answer tells what has started; in the
 * foreground it tells what was made and may add a look at the videos.
 */
import { asText } from '../../../shared/basics/values'
import type { GenParamKey, GenParams, GenStepMeta } from '../../../shared/chat/generation'
import type { ChatErrorInfo } from '../../../shared/chat/turn-events'
import type { MediaItem } from '../../../shared/media/media-item'
import type { MediaRoute } from '../../../shared/media/media-route'
import { unknownLimits } from '../../../shared/media/video-interfaces'
import { coerceGenParam } from '../../../shared/media/video-spec'
import type { MediaGenSettings } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { mostMediaPerCall, type Turn } from '../../chat'
import { announceGeneration } from '../jobs/announce'
import { explainGenError } from '../service/errors'
import type { Workshop } from '../services'
import { leavesVideos, runVideoJobs, type VideoOutcome } from '../videos/video-slots'
import { generateVideoToolDef, paramNames } from './declarations'
import {
  basisOf,
  closingWords,
  errorResult,
  type GenerationCall,
  type GenerationTool,
  generationTool,
  madeIds,
  metaOf,
  notAgain,
  reserveMediaItems,
  settleCall,
  settleMediaItem,
} from './generation-call'
import { SelfCheck, videoLookParts } from './self-check'

export function videoTool(workshop: Workshop, turn: Turn, route: MediaRoute): GenerationTool {
  const { power, target } = turn.request
  // With ask switched off where nobody would answer, so the description doesn't tell the chat
  // model to ask. runGenerateVideo derives the same settings again for settleCall.
  const media = videoSettings(turn)
  const background = leavesVideos(turn.settings, turn.request)
  // Who doesn't wait for videos has none made again by itself, in a scheduled task either.
  const check = media.background && target ? null : SelfCheck.of('video', power)
  const terms = { route, maxCount: mostMediaPerCall[power?.mode ?? 'save'].videos, check }
  const declaration = generateVideoToolDef(terms, media, background)
  // The run gets the same background value as the declaration, so the answer matches what the
  // description promised.
  return generationTool(declaration, { ...terms, workshop, turn }, call => runGenerateVideo(call, background))
}

/** Nobody answers the question of an agent, nor, maybe for a day, that of a task or timer. */
function videoSettings({ settings: { media }, sub, request }: Turn): MediaGenSettings {
  return { ...media, ask: media.ask && !sub && !request.taskId && !request.cronId }
}

/** A generation that has begun, and how far its slots have come when the turn hears of them. */
interface Begun {
  /**
   * Ties later gen_job events to the card that was announced.
   */
  genId: string
  meta: GenStepMeta
  items: MediaItem[]
  /**
   * In the order of the items: outcome i belongs to item i.
   */
  outcomes: VideoOutcome[]
  /** Slots that have not failed. */
  made: number
  /**
   * The first failure, explained. It can be set although other slots were made.
   */
  failure: ChatErrorInfo | undefined
}

async function runGenerateVideo(call: GenerationCall, background: boolean): Promise<ToolResult> {
  const { workshop, turn, route, count } = call
  const { params } = route.spec ?? unknownLimits
  const input = await settleCall(call, { params: namedSettings(call), asks: videoSettings(turn).ask })
  // Looked up after settleCall, so only settings that still have no value then count as missing.
  const missing = params.filter(({ key }) => !input.params[key]).map(({ key }) => key)
  // Returns before items are reserved or a job is sent, so a question to the user leaves no empty
  // card behind.
  if (missing.length > 0) return askFirst(metaOf(call, input), missing)
  const meta = metaOf(call, input)
  if (route.api === 'chat') {
    const message = translate(
      '这个视频模型设成了用对话接口调用，没法在对话里代为生成。直接选它作为模型来用，或者在「模型服务」里改它的接口。',
    )
    return errorResult(call, meta, { kind: 'other', message, detail: '' })
  }

  // Calls emit on the turn, so it keeps its object when handed on as a plain function.
  const emit: Turn['emit'] = event => turn.emit(event)
  // Reserved before the announcement, which already carries the ids.
  const items = reserveMediaItems(call)
  const ids = items.map(({ id }) => id)
  const genId = announceGeneration(workshop, emit, { route, input, count, callId: call.id, ids, bg: background })
  // A request without a target of its own takes the place of the agent it runs in, if there is
  // one.
  const { convId, target = turn.sub?.agent.at } = turn.request
  const outcomes = await runVideoJobs(
    workshop,
    { genId, route, input, convId, target, inAgent: turn.sub !== null, background, emit },
    count,
    turn.signal,
  )
  // In the background some slots may be neither done nor failed yet. Their items stay as reserved.
  for (const [i, outcome] of outcomes.entries()) {
    if (outcome.state === 'done') settleMediaItem(items[i], { ref: outcome.src })
    if (outcome.state === 'failed') settleMediaItem(items[i], { failed: true })
  }

  const failed = outcomes.filter(outcome => outcome.state === 'failed')
  // Only the first failure is explained. The input goes along because reference sounds can be the
  // likely cause of a refusal.
  const failure = failed[0] && explainGenError(failed[0].error, route.model.id, input)
  // Counted from the failures, because background slots may still be running: 3 asked for and 1
  // failed gives 2, finished or not.
  const begun = { genId, meta, items, outcomes, made: count - failed.length, failure }
  if (failure && begun.made === 0) return errorResult(call, meta, failure)
  return background ? startedResult(call, begun) : doneResult(call, begun)
}

/**
 * Reads only the settings the spec lists and turns each into a value the setting accepts. What
 * comes out empty is dropped, so it counts as not named and settleCall can deal with it.
 */
function namedSettings({ route, args }: GenerationCall): GenParams {
  const { params } = route.spec ?? unknownLimits
  const named = params.map(param => [param.key, coerceGenParam(param, asText(args[param.key]))])
  return Object.fromEntries(named.filter(([, value]) => value))
}

/**
 * Reported as ok because nothing went wrong: the chat model is to ask and then call again. The
 * open keys go into meta as well.
 */
function askFirst(meta: GenStepMeta, missing: GenParamKey[]): ToolResult {
  const names = missing.map(key => paramNames[key]).join(', ')
  return {
    ok: true,
    text: `Not made yet: the user hasn't chosen ${names}. Ask them in one short message, listing the options and the defaults, then call generate_video again with their answer — or with the defaults if they want you to choose.`,
    meta: { ...meta, missing },
  }
}

function startedResult(call: GenerationCall, begun: Begun): ToolResult {
  const { meta, outcomes, made, failure } = begun
  const waiting = outcomes.filter(({ state }) => state === 'waiting').length
  // With 3 videos under way and 2 waiting it says "2 of them wait". If all of them wait, it is "It
  // waits" or "They wait".
  const who = waiting < made ? `${waiting} of them wait` : made === 1 ? 'It waits' : 'They wait'
  // Sentences that don't apply come out as false or undefined and are filtered out before joining.
  const sentences = [
    `Started: the video model is making ${subjectOf(begun)} in the background.${basisOf(meta)}`,
    waiting > 0 && `${who} for a free place at the video service first (it makes only so many at once).`,
    failure &&
      `${outcomes.length - made} of ${outcomes.length} could not be started: ${failure.message}.${notAgain(call, failure)}`,
    `${made === 1 ? 'It shows' : 'Each shows'} up in its card by itself when done (usually within a few minutes), and the user can keep chatting meanwhile. Tell the user that in one short sentence. Don't wait for it, don't call generate_video again for it, and don't paste links or Markdown.`,
  ]
  return { ok: true, text: sentences.filter(Boolean).join(' '), meta: { ...meta, bg: true } }
}

async function doneResult(call: GenerationCall, begun: Begun): Promise<ToolResult> {
  const { workshop, turn, count, check } = call
  const { meta, items, made, failure } = begun
  // Looks only when a self-check is on. Its instruction and the look parts are added only if at
  // least one video could be read.
  const seen = check ? await lookAt(turn, begun) : []
  const shown = `Done: ${subjectOf(begun)} now shown to the user below — ${madeIds(items)} in the media list.${basisOf(meta)}`
  return {
    ok: true,
    text: shown + closingWords(call, made, failure) + (check && seen.length > 0 ? check.instruction(seen.length) : ''),
    meta: { ...meta, ...(made < count && { made }) },
    ...(seen.length > 0 && { look: await videoLookParts(workshop, seen) }),
  }
}

/** Has the window look at the made videos. What it finds stays with their slots. */
async function lookAt(turn: Turn, { genId, items }: Begun) {
  // Videos are looked at side by side. A slot without an address or without facts gives an empty
  // list, which flat() removes, so the result can be shorter than the items.
  const found = items.map(async (item, index) => {
    const facts = item.ref ? await turn.videoFacts(item.ref) : null
    if (!facts) return []
    // Written into the item itself: a finished video was settled with its address alone, so its
    // length and size come from here.
    Object.assign(item, { duration: facts.duration, w: facts.w, h: facts.h })
    // The index is that of the slot, not of the facts found, so a failed video before it doesn't
    // shift them to another slot.
    turn.emit({ type: 'gen_job', id: genId, index, job: { facts } })
    return [facts]
  })
  return (await Promise.all(found)).flat()
}

/** "2 videos (720p, 16:9, 5 s)" */
function subjectOf({ made, meta: { params } }: Begun): string {
  // Settings without a value are left out, so 720p and 5 seconds without a ratio read "(720p, 5
  // s)". With none at all the brackets go too.
  const settings = [params.resolution, params.ratio, params.duration && `${params.duration} s`].filter(Boolean)
  const named = settings.length > 0 ? ` (${settings.join(', ')})` : ''
  return `${made === 1 ? 'the video' : `${made} videos`}${named}`
}
