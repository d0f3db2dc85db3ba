/** A call that fails has two readers: the model, who can act on a text, and the user, who sees a few words on its card. */
import { translate } from '../texts/translate'
import type { ToolResult } from './tool'

/** Thrown where a call can't be done as it is. `message` tells the model, `card` the user. */
export class Refusal extends Error {
  constructor(
    readonly card: string,
    message: string,
    /** The user said no. */
    readonly denied = false,
  ) {
    super(message)
  }
}

/** The result of a call that never came as far as its tool's own card. */
export function failedCall(text: string, card: string): ToolResult {
  return { ok: false, text, meta: { kind: 'other', error: card } }
}

/** A refused or malformed argument. The model reads the message as it is. */
export class ToolInputError extends Error {}

/** Another agent or program has changed the file since the change to it was worked out. */
export class ChangedMeanwhile extends ToolInputError {
  constructor(path: string) {
    super(translate('文件在写入前被别的程序改动了：{0}。请重新读取后再改', path))
  }
}
