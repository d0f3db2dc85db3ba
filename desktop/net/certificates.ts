import { readFileSync } from 'node:fs'
import * as tls from 'node:tls'
import { parentPort } from 'node:worker_threads'

// Where the Linux distributions keep the certificates that the system trusts. The variable names another place.
const bundles = [
  process.env.SSL_CERT_FILE ?? '',
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/ca-bundle.pem',
]

// Node takes them into its own list only, which this one stands in for.
const additions = [process.env.NODE_EXTRA_CA_CERTS ?? '']

const oneCertificate = /-----BEGIN ([\w ]*CERTIFICATE)-----[^-]+-----END \1-----/g

// Runs in a thread of its own: some systems take seconds.
parentPort?.postMessage(certificates())

/** Each once, as most of them come from several places. */
function certificates(): string[] {
  const ask = (tls as { getCACertificates?(kind: 'default' | 'system'): string[] }).getCACertificates // Node 22.15
  const files = firstOf(bundles)
  const known = ask ? [...ask('default'), ...ask('system')] : files.length > 0 ? [] : tls.rootCertificates
  // The files too where Node has been asked: it reads them only once.
  const texts = [...known, ...firstOf(additions), ...files]
  return [...new Set(texts.flatMap(text => text.match(oneCertificate) ?? []))]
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
