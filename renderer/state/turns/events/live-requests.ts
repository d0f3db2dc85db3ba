import type { ReplyTarget } from '../../../../shared/chat/reply-target'
import type { ChatEvent } from '../../../../shared/chat/turn-events'
import type { ModelRef } from '../../../../shared/models/providers'

/** The answers that running requests fill, by request id. Events of other requests are none of this page's. */
export const liveRequests = new Map<string, ReplyTarget>()

/** Which model each request of this page asks. */
export const requestModels = new Map<string, ModelRef>()

/** The models of requests that asked for a thinking effort, until the service takes or refuses it. */
export const effortRequests = new Map<string, ModelRef>()

/**
 * Requests that the main process doesn't know yet: the page still gathers what goes with them. Each with the prompt on a
 * timer that it is to answer, if any.
 */
export const preparing = new Map<string, string | undefined>()

/** Events held back while the page takes up their request again after a reload. */
export const reattachBuffers = new Map<string, ChatEvent[]>()
