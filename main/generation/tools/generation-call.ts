/*
 * Reads a model's call for pictures or videos into one GenerationCall and words the result that
 * goes back to it. generationTool does the reading and hands the call to the tool's own run.
 * settleCall turns it into the input for the service, and metaOf records that input for the card
 * and the result. reserveMediaItems and settleMediaItem change the turn's media list, so the ids
 * exist before the work is done. The other functions build the text that tells the model what
 * came, what failed and whether it may try again.
 */
import { asText, numberBetween } from '../../../shared/basics/values'
import { type GenStepMeta, promptStart } from '../../../shared/chat/generation'
import type { ChatErrorInfo } from '../../../shared/chat/turn-events'
import type { MediaItem } from '../../../shared/media/media-item'
import type { FunctionTool, ToolResult } from '../../../shared/tools/tool'
import { failedCall, Refusal } from '../../../shared/tools/tool-failure'
import type { ToolRun, Turn } from '../../chat'
import { lastUserText } from '../../models'
import { dropMediaMentions, settleOrder, type Wish } from '../orders'
import { chooseReferenceMedia, referenceCounts } from '../references'
import type { GenInput, Workshop } from '../services'
import type { ToolTerms } from './declarations'

/** What the calls for pictures and for videos have in common. */

export interface GenerationTool {
  declaration: FunctionTool
  run(call: ToolRun): Promise<ToolResult>
}

export interface GenerationCall extends ToolTerms {
  workshop: Workshop
  turn: Turn
  id: string
  args: Record<string, unknown>
  prompt: string
  count: number
}

export function generationTool(
  declaration: FunctionTool,
  setting: ToolTerms & Pick<GenerationCall, 'workshop' | 'turn'>,
  run: (call: GenerationCall) => Promise<ToolResult>,
): GenerationTool {
  return {
    declaration,
    async run({ id, args }) {
      // The redo is counted here, before the order is settled, so one that is refused or fails
      // later has still used up its turn. Without a check, redo: true runs like a first call.
      const refusal = args.redo === true ? setting.check?.takeRedo() : null
      const prompt = dropMediaMentions(asText(args.prompt).trim() || lastUserText(setting.turn.messages))
      if (refusal) return refusal
      const count = numberBetween(args.count, 1, 1, setting.maxCount)
      // A Refusal from any step of run becomes a failed result that the model can read. Other
      // errors go on to the caller.
      return run({ ...setting, id, args, prompt, count }).catch(error => {
        if (error instanceof Refusal) return failedCall(`Error: ${error.message}`, error.card)
        throw error
      })
    },
  }
}

/** Throws a refusal where the model can't make just what the call names. */
export async function settleCall(
  { workshop, turn, route, args, prompt }: GenerationCall,
  wish: Pick<Wish, 'params' | 'asks'>,
): Promise<GenInput> {
  const media = await chooseReferenceMedia(turn, workshop.attachments, args, route.kind)
  const { edit } = turn.request
  // An edit from the request gets this call's prompt in place of its own, so both fields say the
  // same.
  return settleOrder(workshop, route, { ...wish, ...media, prompt, ...(edit && { edit: { ...edit, prompt } }) })
}

/**
 * Prompt and params come from the settled input, not from the raw arguments. Optional fields are
 * left out when they say nothing: a call for one picture has no count.
 */
export function metaOf({ route, args, count }: GenerationCall, input: GenInput): GenStepMeta {
  return {
    kind: 'gen',
    media: route.kind,
    model: route.model.id,
    prompt: input.prompt,
    params: input.params,
    ...referenceCounts(input),
    ...(count > 1 && { count }),
    ...(args.redo === true && { redo: true }),
  }
}

/** Every slot has its id in the media list from the start. */
export function reserveMediaItems({ turn, route, count, prompt }: GenerationCall): MediaItem[] {
  const item = { kind: route.kind, ref: '', prompt: promptStart(prompt), from: 'gen', pending: true } as const
  return Array.from({ length: count }, () => turn.media.add(item))
}

/**
 * Changes the item in place, so whoever holds it sees the outcome. A missing item is passed over.
 */
export function settleMediaItem(item: MediaItem | undefined, outcome: Partial<MediaItem>): void {
  if (!item) return
  delete item.pending
  Object.assign(item, outcome)
}

export function errorResult(call: GenerationCall, meta: GenStepMeta, failure: ChatErrorInfo): ToolResult {
  const { message, detail, taskId } = failure
  const advice = meta.media === 'video' ? " — the user can quote it to the service's support" : ''
  // Empty notes drop out. For a picture with the message "Failed", the task id "t1" and no detail,
  // the text begins "Error: Failed (the service's task id: t1)".
  const notes = [taskId && `the service's task id: ${taskId}${advice}`, detail.slice(0, 300)].filter(Boolean)
  return {
    ok: false,
    text: `Error: ${message}${notes.map(note => ` (${note})`).join('')}${notAgain(call, failure)}`,
    meta: { ...meta, error: message, ...(taskId && { taskId }) },
  }
}

/** For what is paid for and did not come. */
export function notAgain({ route, turn }: GenerationCall, { unfetched }: ChatErrorInfo): string {
  // The empty string lets callers append the answer without a test of their own.
  if (!unfetched) return ''
  const [it, tool] = route.kind === 'video' ? ['video', 'generate_video'] : ['picture', 'generate_image']
  const then = turn.sub
    ? 'Say in your report that it did not come.'
    : 'Tell the user that the button on its card fetches it at no further cost.'
  return ` The ${it} is paid for, and the service may still have it: don't call ${tool} for it again. ${then}`
}

/** A model may think that its words brought a picture along. */
export function basisOf({ images, videos, audios }: GenStepMeta): string {
  // A count that is missing and one of 0 both mean that nothing was used.
  return images || videos || audios ? '' : ' It was made from the prompt alone: no picture was used.'
}

/** How the result of a call ends that has made some or all. */
export function closingWords(call: GenerationCall, made: number, failure: ChatErrorInfo | undefined): string {
  const { count } = call
  // With count 4 and made 3 this reads "1 of 4 failed". The failure may be left out, and then
  // nothing is said of a shortfall.
  const failed = failure ? ` ${count - made} of ${count} failed: ${failure.message}.${notAgain(call, failure)}` : ''
  return `${failed} Don't paste links or Markdown for ${made === 1 ? 'it' : 'them'}; at most add one short sentence.`
}

export function madeIds(items: MediaItem[]): string {
  // A slot without a ref has nothing to show yet. Of the slots a, b and c, where b failed, the
  // answer is "a, c".
  return items.flatMap(({ id, ref }) => (ref ? id : [])).join(', ')
}
