import { shape } from '../../../shared/basics/shape'
import type { GenParams } from '../../../shared/chat/generation'
import type { VideoApiTemplate } from '../../../shared/models/providers'

/** All that is needed to follow a job at its service, also in a later run. Holds no key. */
export interface GenTicket {
  providerId: string
  /** The service is found by this address when it was entered anew. */
  baseURL: string
  model: string
  prompt: string
  params: GenParams
  convId?: string
  via: 'videos' | 'template'
  /** The service's task. Empty when it answered with the result at once. */
  id: string
  /** The result's address in that case. */
  url?: string
  /** When it was submitted. */
  at: number
  /** The template that the job was submitted with, whatever the model has by now. */
  template?: VideoApiTemplate
  /** The result had come once before, and is in the usage book. */
  booked?: true
  /** On an agent's card no button fetches it later. */
  inAgent?: true
}

const { text, number, record, table, or } = shape

const yes = (stored: unknown) => (stored === true ? stored : undefined)

export const ticketShape = record<GenTicket>(
  {
    baseURL: text,
    model: text,
    via: stored => (stored === 'videos' || stored === 'template' ? stored : undefined),
    id: text,
    providerId: or(text, ''),
    prompt: or(text, ''),
    params: or(table(text), {}),
    at: or(number, 0),
  },
  {
    convId: text,
    url: text,
    template: record({ url: text }),
    booked: yes,
    inAgent: yes,
  },
)
