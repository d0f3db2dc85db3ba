import { message } from './table'

/** The rows of a hidden page that works for the main process. It answers every job once, with `done` or `fail`. */
export function jobRows<Job extends { type: string }, Result>(kind: string) {
  return {
    says: {
      /** The page's script has run and listens. */
      ready: message(`${kind}:ready`),
      done: message<[id: string, result: Result]>(`${kind}:done`),
      fail: message<[id: string, message: string]>(`${kind}:fail`),
    },
    hears: { onJob: message<[job: Job & { id: string }]>(`${kind}:job`) },
  }
}
