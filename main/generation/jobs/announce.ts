/*
 * Gives a generation an id, remembers its input under that id and then emits the event that opens
 * its card. The id joins the tool call's id, or a random one, with the time in base 36.
 */
import { randomId } from '../../../shared/basics/random-id'
import type { GenStartEvent } from '../../../shared/chat/generation'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import type { MediaRoute } from '../../../shared/media/media-route'
import { referenceCounts, storedInputs } from '../references'
import type { GenInput, Workshop } from '../services'

interface Generation extends Pick<GenStartEvent, 'count' | 'callId' | 'ids' | 'bg'> {
  route: MediaRoute
  input: GenInput
}

/** Puts a generation's card into the answer. Answers the generation's id. */
export function announceGeneration(
  workshop: Workshop,
  emit: (event: TurnEvent) => void,
  generation: Generation,
): string {
  const { route, input, bg, ...rest } = generation
  // Some services give all their calls the same id.
  const id = `gen_${rest.callId ?? randomId(4)}_${Date.now().toString(36)}`
  // Remembered before the event goes out, so that whoever hears of the id can already look up its
  // input.
  workshop.recent.remember(id, input)
  // `params` is a shallow copy, so a field set on the input later doesn't change the event.
  emit({
    type: 'gen_start',
    id,
    ...(route.kind === 'image' && { kind: route.kind }),
    providerId: route.provider.id,
    model: route.model.id,
    prompt: input.prompt,
    params: { ...input.params },
    refs: referenceCounts(input),
    ...storedInputs(input),
    ...(bg && { bg }),
    ...rest,
  })
  return id
}
