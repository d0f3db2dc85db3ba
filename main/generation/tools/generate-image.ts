/*
 * Makes the pictures of a generate_image call and words the answer for the chat model. The input
 * is settled first, then a media item is reserved for each picture, and the generation is
 * announced with their ids. All pictures are made at the same time, each reporting its own
 * progress and settling its own item, from which the answer is then written. One finished picture
 * makes the call a success.
 */
import { asText } from '../../../shared/basics/values'
import { doneGenJob, type GenJob } from '../../../shared/chat/generation'
import type { ChatErrorInfo } from '../../../shared/chat/turn-events'
import type { MediaRoute } from '../../../shared/media/media-route'
import { pictureRatiosOf } from '../../../shared/media/picture-services'
import type { ToolResult } from '../../../shared/tools/tool'
import { mostMediaPerCall, type Turn } from '../../chat'
import { announceGeneration } from '../jobs/announce'
import { makePicture } from '../pictures/make-picture'
import { explainGenError, failedGenJob } from '../service/errors'
import type { Workshop } from '../services'
import { generateImageToolDef } from './declarations'
import {
  basisOf,
  closingWords,
  errorResult,
  type GenerationCall,
  type GenerationTool,
  generationTool,
  madeIds,
  metaOf,
  reserveMediaItems,
  settleCall,
  settleMediaItem,
} from './generation-call'
import { pictureLookParts, SelfCheck } from './self-check'

export function imageTool(workshop: Workshop, turn: Turn, route: MediaRoute): GenerationTool {
  const { power } = turn.request
  // A request without a power mode gets the limits of "save".
  const terms = {
    route,
    maxCount: mostMediaPerCall[power?.mode ?? 'save'].pictures,
    check: SelfCheck.of('picture', power),
  }
  return generationTool(generateImageToolDef(terms), { ...terms, workshop, turn }, runGenerateImage)
}

async function runGenerateImage(call: GenerationCall): Promise<ToolResult> {
  const { workshop, turn, route, count, check } = call
  const ratio = asText(call.args.ratio).trim()
  // A ratio the service does not offer is left out, not refused, so the call still goes ahead.
  const input = await settleCall(call, { params: pictureRatiosOf(route).includes(ratio) ? { ratio } : {} })
  const items = reserveMediaItems(call)
  const begun = { route, input, count, callId: call.id, ids: items.map(({ id }) => id) }
  const genId = announceGeneration(workshop, event => turn.emit(event), begun)

  // Each slot catches its own error and returns it as a value, so one failure does not reject the
  // whole and the other pictures are still waited for.
  const outcomes = await Promise.all(
    items.map(async (item, index): Promise<ChatErrorInfo | undefined> => {
      const tell = (job: Partial<GenJob>) => turn.emit({ type: 'gen_job', id: genId, index, job })
      try {
        const made = await makePicture(
          workshop,
          { route, input, convId: turn.request.convId, signal: turn.signal, isForgotten: turn.sub !== null },
          tell,
        )
        settleMediaItem(item, { ref: made.src, w: made.w, h: made.h })
        turn.emit({ type: 'usage', usage: made.usage })
        tell(doneGenJob(made))
      } catch (error) {
        const failure = explainGenError(error, route.model.id)
        settleMediaItem(item, { failed: true })
        // A stopped turn reports no failure for its slots, since the error then may come from the
        // stop itself.
        if (!turn.signal.aborted) tell(failedGenJob('generate_image failed:', route.model.id, failure))
        return failure
      }
    }),
  )
  // Placed after all slots have ended, so their items are settled before a stopped call throws.
  turn.signal.throwIfAborted()

  const meta = metaOf(call, input)
  const failure = outcomes.find(Boolean)
  // Failed items have no address and drop out here, so made counts the finished pictures.
  const srcs = items.flatMap(({ ref }) => ref || [])
  const made = srcs.length
  // Only when nothing was made is the call an error. With 2 of 3 made, closingWords gets the
  // failure and meta notes made as 2.
  if (failure && made === 0) return errorResult(call, meta, failure)
  const look = check ? await pictureLookParts(workshop, srcs) : []
  const what = `${made === 1 ? 'the picture' : `${made} pictures`}${input.params.ratio ? ` (${input.params.ratio})` : ''}`
  const shown = `Done: ${what} now shown to the user below — ${madeIds(items)} in the media list (usable in other tools by id).${basisOf(meta)}`
  return {
    ok: true,
    text:
      shown + closingWords(call, made, failure) + (check && look.length > 0 ? check.instruction(look.length - 1) : ''),
    meta: { ...meta, ...(made < count && { made }) },
    ...(look.length > 0 && { look }),
  }
}
