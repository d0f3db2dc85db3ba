/** What passes between a run and the thread of its script. Values travel as JSON text. */

export interface ThreadData {
  /** The script engine, as WebAssembly. */
  engineFile: string
  code: string
  /** For all that a script does before its first `await`. */
  openingLimitMs: number
}

export type FromScript =
  | { t: 'phase' | 'log' | 'fault'; data: string }
  /** Answered by one `result` or `child` with the same id. */
  | { t: 'agent' | 'workflow'; id: number; data: string }
  /** `early`: functions that nobody awaited were about to ask for more. */
  | { t: 'done'; payload: string; early: boolean }
  /** The failure in words. */
  | { t: 'fail'; payload: string }

export type ToScript =
  | { t: 'start'; args: string | null; budget: number | null }
  /** The payload is a value when `ok`, else the failure in words. */
  | { t: 'result'; id: number; ok: boolean; payload: string }
  /** The code of the workflow that was asked for. */
  | { t: 'child'; id: number; script: string; args: string | null }
  /** Tokens of all the run's agents so far. */
  | { t: 'spent'; n: number }

/** The thread's first message. Nothing has run yet. */
export interface Checked {
  syntaxError: string | null
}
