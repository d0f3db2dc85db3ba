import { once } from 'node:events'
import { createSecureContext, type SecureContext } from 'node:tls'
import { Worker } from 'node:worker_threads'
import reader from './certificates?thread'

let context: Promise<SecureContext> | undefined

/**
 * What this computer trusts, its own additions included: companies and proxy programs sign with certificates that only
 * the system knows. Made once, as reading the certificates takes a while.
 */
export function trust(): Promise<SecureContext> {
  context ??= read().catch(error => {
    context = undefined // the next request tries again
    throw error
  })
  return context
}

/** Once a certificate was missing: the user adds it to the system, and then tries again. */
export function readTrustAnew(): void {
  context = undefined
}

async function read(): Promise<SecureContext> {
  const [ca] = await once(new Worker(reader, { eval: true }), 'message')
  return createSecureContext({ ca })
}
