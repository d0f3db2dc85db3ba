import { readFileSync } from 'node:fs'
import * as tls from 'node:tls'

// Where the Linux distributions keep the certificates that the system trusts. The variable names another place.
const bundles = [
  process.env.SSL_CERT_FILE ?? '',
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/ca-bundle.pem',
]

// Node takes them into its own list only, which this one stands in for.
const additions = [process.env.NODE_EXTRA_CA_CERTS ?? '']

let context: tls.SecureContext | undefined

/**
 * What this computer trusts, its own additions included: companies and proxy programs sign with certificates that only
 * the system knows. Made once, as reading the certificates takes a while.
 */
export function trust(): tls.SecureContext {
  context ??= tls.createSecureContext({ ca: certificates() })
  return context
}

/** Once a certificate was missing: the user adds it to the system, and then tries again. */
export function readTrustAnew(): void {
  context = undefined
}

function certificates(): string[] {
  const ask = (tls as { getCACertificates?(kind: 'default' | 'system'): string[] }).getCACertificates // Node 22.15
  const files = firstOf(bundles)
  const known = ask ? [...ask('default'), ...ask('system')] : files.length > 0 ? [] : tls.rootCertificates
  // The files too where Node has been asked: it reads them only once.
  return [...known, ...firstOf(additions), ...files]
}

function firstOf(paths: string[]): string[] {
  for (const path of paths) {
    try {
      return [readFileSync(path, 'utf8')]
    } catch {
      // the next distribution's place
    }
  }
  return []
}
