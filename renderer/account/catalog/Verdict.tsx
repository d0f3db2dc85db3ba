import type { UpstreamOutcome } from '../../../shared/account/relay-catalog'

/** What a test of an upstream or a model has shown. */
export interface Verdict {
  tone: 'good' | 'caution' | 'bad'
  text: string
}

/** Why a request to an upstream failed. The service waits a different time for each kind, which `timeoutText` tells. */
export function failureText({ status, message = '' }: UpstreamOutcome, timeoutText: string): string {
  return message === 'timeout' ? timeoutText : [status, message].filter(Boolean).join(' ')
}

/** `error`: the service didn't even try. */
export function VerdictLine({ verdict, error }: { verdict?: Verdict; error: string }) {
  const shown: Verdict | undefined = error ? { tone: 'bad', text: error } : verdict
  return (
    <p role="status" className="verdict" data-tone={shown?.tone}>
      {shown?.text}
    </p>
  )
}
