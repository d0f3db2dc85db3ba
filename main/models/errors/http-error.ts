import { withoutKeys } from '../../shell'

/** A model service refused a request, or broke off its answer with an error. */
export class HttpError extends Error {
  /** As it came, but for the user's keys; may be empty. */
  readonly body: string

  constructor(
    readonly status: number,
    body: string,
  ) {
    super(`HTTP ${status}`)
    this.body = withoutKeys(body)
  }
}
