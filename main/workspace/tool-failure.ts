/** A refused or malformed argument. The model reads the message as it is. */
export class ToolInputError extends Error {}

/** What the model is told of a failure: the system's code, unless the message begins with it, and the message. */
export function failureText(error: unknown): string {
  const { code, message = String(error) } = error as NodeJS.ErrnoException
  return !code || message.startsWith(code) ? message : `${code}: ${message}`
}
