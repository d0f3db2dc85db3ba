/** A model service refused a request, or broke off its answer with an error. */
export class HttpError extends Error {
  constructor(
    readonly status: number,
    /** As it came; may be empty. */
    readonly body: string,
  ) {
    super(`HTTP ${status}`)
  }
}
