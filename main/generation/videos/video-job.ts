/*
 * Takes a video job from the order to the stored and booked video, in two halves joined by a
 * ticket. startVideoJob submits the input by a template or by "/videos" and writes the ticket, and
 * findVideoJob writes one for a job whose id is known. finishVideoTicket follows either kind to
 * its end, with a route looked up afresh from the settings. The ticket's via picks the way of
 * asking, so it must match the interface that took the job.
 */
import { type MediaRoute, resolveGenRoute, videoRouteThrough } from '../../../shared/media/media-route'
import type { ProviderEntry } from '../../../shared/models/providers'
import { estimateTokens } from '../../../shared/models/token-estimate'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import { isAccountRelay } from '../../account'
import { findProvider, isEndpointMissing, normalizeUsage } from '../../models'
import { log } from '../../shell'
import type { GenTicket } from '../jobs/ticket'
import { bookMade } from '../media-usage'
import { pickPath } from '../service/answers'
import type { Asking } from '../service/call-service'
import { addressIn, attachTaskId, MediaApiError, realReason } from '../service/errors'
import type { GenInput, MadeMedia, MediaTask, Workshop } from '../services'
import { assertGenerationKept, finishGeneration, prepareGeneration, submitGeneration } from '../templates/template-job'
import { genTemplateVars } from '../templates/variables'
import { askForVideo, finishVideo, submitVideo } from './videos-api'

/** A video job has two halves, as another run of the program may have to do the second. */

export interface StartedVideo {
  ticket: GenTicket
  /** What a "/videos" service has said of it last. */
  answer?: unknown
}

export async function startVideoJob(
  making: MediaTask,
  route: MediaRoute,
  input: GenInput,
  convId: string | undefined,
): Promise<StartedVideo> {
  const { provider } = route
  if (route.template || route.api === 'custom') {
    const job = prepareGeneration(route, input)
    const { id, url } = await submitGeneration(making, job)
    // The template is taken from the prepared job, as a route can come here by its custom api
    // without one of its own. finishByTemplate throws when the ticket has none.
    return {
      ticket: { ...ticketOf(route, input, convId), via: 'template', id, ...(url && { url }), template: job.template },
    }
  }
  try {
    const { id, answer } = await submitVideo(making, route, input)
    return { ticket: { ...ticketOf(route, input, convId), via: 'videos', id }, answer }
  } catch (error) {
    const mayTakeIt = isEndpointMissing(error) || error instanceof Refusal // that takes several pictures
    // After any other error the service might already have the job, and a second submission could
    // order it twice. The account's relay gets no second way.
    if (!mayTakeIt || isAccountRelay(provider.baseURL)) throw error
    log('/videos not available at', provider.baseURL, '— trying /video/generations')
    return startVideoJob(making, videoRouteThrough('relay', route), input, convId).catch(second =>
      Promise.reject(realReason(error, second)),
    )
  }
}

/** A job of an earlier order. Throws unless its service has the result or is at work on it. */
export async function findVideoJob(
  asking: Asking,
  route: MediaRoute,
  input: Pick<GenInput, 'prompt' | 'params'>,
  convId: string,
  id: string,
): Promise<StartedVideo> {
  const ticket = { ...ticketOf(route, input, convId), id }
  const { template, provider } = route
  if (template) {
    // An earlier job is known by its prompt and params alone, so the lists of reference media stay
    // empty.
    const vars = genTemplateVars(route, { ...input, images: [], videos: [], audios: [] })
    await assertGenerationKept(asking, { route, template, vars }, id)
    return { ticket: { ...ticket, via: 'template', template } }
  }
  try {
    // The answer goes along, so finishVideo need not ask again when the job is already done.
    return { ticket: { ...ticket, via: 'videos' }, answer: await askForVideo(asking, provider, id) }
  } catch (error) {
    if (!isEndpointMissing(error) || isAccountRelay(provider.baseURL)) throw error
    return findVideoJob(asking, videoRouteThrough('relay', route), input, convId, id)
  }
}

/**
 * Copies out what the second half needs, as the settings may have changed by then. The time in
 * "at" is later passed to the booking as the start.
 */
function ticketOf(
  { provider, model }: MediaRoute,
  { prompt, params }: Pick<GenInput, 'prompt' | 'params'>,
  convId: string | undefined,
) {
  return { providerId: provider.id, baseURL: provider.baseURL, model: model.id, prompt, params, convId, at: Date.now() }
}

/** Follows a job to its end, stores the video and books it. */
export async function finishVideoTicket(
  making: MediaTask,
  { ticket, answer: first }: StartedVideo,
): Promise<MadeMedia> {
  const route = routeOfTicket(making.workshop, ticket)
  try {
    const fetched =
      ticket.via === 'videos'
        ? finishVideo(making, route.provider, ticket.id, first)
        : finishByTemplate(making, route, ticket).then(src => ({ src, answer: null }))
    const { src, answer } = await fetched.catch(error => {
      // A job with an id can be asked for again, so its error goes on. Without an id, or for a
      // ticket marked inAgent, the address held in the error serves as the result, and the video
      // is booked as made.
      if (ticket.id && !ticket.inAgent) throw error
      return { src: addressIn(error), answer: null }
    })
    // The estimate comes first, so that figures from the service's own usage replace it field by
    // field.
    const tokens = {
      input: estimateTokens(ticket.prompt),
      output: 0,
      estimated: true,
      ...normalizeUsage(pickPath(answer, 'usage')),
    }
    return {
      src,
      ...bookMade(making, { route, convId: ticket.convId, startedAt: ticket.at, tokens, booked: ticket.booked }),
    }
  } catch (error) {
    // The id travels with the error, so that the message can still name the job at the service.
    throw attachTaskId(error, ticket.id)
  }
}

/** With the service as it is set now. One that the user has removed is asked without a key. */
export function routeOfTicket({ settings }: Workshop, { providerId, baseURL, model }: GenTicket): MediaRoute {
  const removed: ProviderEntry = {
    id: providerId,
    name: '',
    preset: 'custom',
    baseURL,
    apiKey: '',
    enabled: false,
    models: [],
  }
  const provider = findProvider(settings.current.providers, providerId, baseURL) ?? removed
  const route = resolveGenRoute(settings.current, provider.id, model)
  // The model may be gone from the settings or no longer count as a video model. The bare route
  // still serves to finish the job, as finishVideoTicket goes by the ticket's via and template and
  // not by the route's api.
  return route?.kind === 'video'
    ? route
    : { provider, model: { id: model, enabled: false, vision: false }, kind: 'video', api: 'custom' }
}

async function finishByTemplate(
  making: MediaTask,
  route: MediaRoute,
  { template, prompt, params, id, url = '' }: GenTicket,
): Promise<string> {
  if (!template) throw new MediaApiError(0, '', translate('视频接口没有返回结果'))
  const vars = genTemplateVars(route, { prompt, params, images: [], videos: [], audios: [] })
  return finishGeneration(making, { route, template, vars }, { id, url })
}
