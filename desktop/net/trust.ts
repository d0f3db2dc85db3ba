import { readFileSync } from 'node:fs'
import * as tls from 'node:tls'

// Where the Linux distributions keep the certificates that the system trusts. The variable names another place.
const bundles = [
  process.env.SSL_CERT_FILE ?? '',
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/ca-bundle.pem',
]

let context: tls.SecureContext | undefined

/**
 * What this computer trusts, its own additions included: companies and proxy programs sign with certificates that only
 * the system knows. Made once, as reading the certificates takes a while.
 */
export function trust(): tls.SecureContext {
  context ??= tls.createSecureContext({ ca: systemCertificates() })
  return context
}

function systemCertificates(): string[] | undefined {
  const ask = (tls as { getCACertificates?(kind: 'default' | 'system'): string[] }).getCACertificates // Node 22.15
  if (ask) return [...ask('default'), ...ask('system')] // Windows fetches its own when it first needs them
  for (const path of bundles) {
    try {
      return [readFileSync(path, 'utf8')]
    } catch {
      // the next distribution's place
    }
  }
  return undefined // Node's own list
}
