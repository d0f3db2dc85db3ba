/** What to show of a failed call, without what a channel may have put in front of the message. */
export function cleanIpcError(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error)
  return message.replace(/^Error invoking remote method '[^']*': /, '').replace(/^Error: /, '')
}
