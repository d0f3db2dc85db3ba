/** What to show of a failed call. Errors of the main process arrive with their bare message. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
