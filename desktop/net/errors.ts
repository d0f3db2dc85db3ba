/** A request that failed before or during its answer. Its message is the failure's name, like ERR_TIMED_OUT. */
export class NetError extends Error {
  override readonly name = 'NetError'
  constructor(
    readonly code: string,
    cause?: unknown,
  ) {
    super(code, { cause })
  }
}

const names: [RegExp, string][] = [
  [/^(ENOTFOUND|EAI_\w+|ENODATA)$/, 'ERR_NAME_NOT_RESOLVED'],
  [/^ECONNREFUSED$/, 'ERR_CONNECTION_REFUSED'],
  [/^(ECONNRESET|EPIPE|ECONNABORTED)$/, 'ERR_CONNECTION_RESET'],
  [/^UND_ERR_SOCKET$/, 'ERR_CONNECTION_CLOSED'],
  [/^(ETIMEDOUT|UND_ERR_CONNECT_TIMEOUT)$/, 'ERR_TIMED_OUT'],
  [/^(ENETUNREACH|ENETDOWN)$/, 'ERR_INTERNET_DISCONNECTED'],
  [/^(EHOSTUNREACH|EHOSTDOWN|EADDRNOTAVAIL)$/, 'ERR_ADDRESS_UNREACHABLE'],
  [/^bad port$/, 'ERR_UNSAFE_PORT'],
  [/Invalid EOF state/, 'ERR_CONNECTION_CLOSED'], // in the middle of an answer
  [/^HPE_|HTTP\/1\.1 protocol/, 'ERR_INVALID_HTTP_RESPONSE'],
  [/^Z_|^ERR__ERROR_/, 'ERR_CONTENT_DECODING_FAILED'],
  [/^CERT_HAS_EXPIRED$|^CERT_NOT_YET_VALID$/, 'ERR_CERT_DATE_INVALID'],
  [/^ERR_TLS_CERT_ALTNAME_INVALID$/, 'ERR_CERT_COMMON_NAME_INVALID'],
  [/^CERT_REVOKED$/, 'ERR_CERT_REVOKED'],
  [/^(CERT_|SELF_SIGNED_|DEPTH_ZERO_|UNABLE_TO_|INVALID_CA|HOSTNAME_MISMATCH)/, 'ERR_CERT_AUTHORITY_INVALID'],
  [/^(ERR_SSL_|EPROTO$)/, 'ERR_SSL_PROTOCOL_ERROR'],
]

/** A failed request's error in the words that the program knows. Time-outs and aborts stay what they are. */
export function netError(error: unknown): Error {
  for (const step of causes(error)) {
    if (step instanceof NetError || step.name === 'TimeoutError' || step.name === 'AbortError') return step
    const code = 'code' in step && typeof step.code === 'string' ? step.code : step.message
    const name = names.find(([pattern]) => pattern.test(code))?.[1]
    if (name) return new NetError(name, error)
  }
  return error instanceof Error ? error : new Error(String(error))
}

/** The error, what caused it, and so on. A host with several addresses fails with one error for each: the first counts. */
function* causes(error: unknown): Generator<Error> {
  for (let step = error; step instanceof Error; ) {
    yield step
    step = step.cause ?? (step instanceof AggregateError ? step.errors[0] : undefined)
  }
}
