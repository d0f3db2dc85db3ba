import { CallThread } from './threads/thread'
import type { WaitingJobs } from './threads/waiting'
import script from './threads/waiting?thread'

type Call = CallThread<WaitingJobs>['call']

let worker: CallThread<WaitingJobs> | undefined
/** Runs calls of Windows that may take their time, one after the other. */
export const waitFor: Call = (name, ...values) => {
  worker ??= new CallThread(script)
  return worker.call(name, ...values)
}

/** The next question need not wait until a thread has started. */
let idle: CallThread<WaitingJobs> | undefined
/** For questions to the user: several may be open at the same time. */
export const waitAlone: Call = async (name, ...values) => {
  const thread = idle ?? new CallThread<WaitingJobs>(script)
  idle = undefined
  return thread.call(name, ...values).finally(() => {
    if (idle) thread.end()
    else idle = thread
  })
}
