import { HttpError } from '../errors/http-error'
import type { RequestBody } from './request-body'
import { hostModelKey, normalizeBaseUrl, type Target } from './target'

/** `Known`: what a refusal tells of it. Mostly that it is refused, and no more. */
interface Row<Known> {
  /** Who refuses it: a service for all its models, or one model. */
  by: 'host' | 'model'
  /** How the refusal sounds. False when it speaks of something else. */
  heard(refusal: HttpError): Known
  /** Whether a request has it. Absent, like `without`, where its messages or tools have to change: see `recover`. */
  isIn?(body: RequestBody, known: Known): boolean
  /** How to ask without it. */
  without?(body: RequestBody, known: Known): RequestBody
}

/** One thing that some services refuse, and which of them were seen to. */
export class Refusable<Known = boolean> {
  /** By the address, or the address and the model. */
  readonly known = new Map<string, Known>()

  constructor(readonly row: Row<Known>) {}

  at(target: Target): Known | undefined {
    return this.known.get(this.keyOf(target))
  }

  /** False when the refusal has another reason. `sent`: the request has to have it, too. */
  hear(error: unknown, target: Target, sent?: RequestBody): boolean {
    const known = error instanceof HttpError && this.row.heard(error)
    if (!known || (sent && !this.row.isIn?.(sent, known))) return false
    this.note(target, known)
    return true
  }

  note(target: Target, known: Known): void {
    this.known.set(this.keyOf(target), known)
  }

  forget(target: Target): void {
    this.known.delete(this.keyOf(target))
  }

  leaveOut(body: RequestBody, target: Target): RequestBody {
    const known = this.at(target)
    return known && this.row.isIn?.(body, known) ? (this.row.without?.(body, known) ?? body) : body
  }

  private keyOf({ baseURL, model }: Target): string {
    return this.row.by === 'host' ? normalizeBaseUrl(baseURL) : hostModelKey(baseURL, model)
  }
}
