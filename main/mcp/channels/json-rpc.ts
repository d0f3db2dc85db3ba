import { asText, isRecord } from '../../../shared/basics/values'
import { describeRequestError } from '../../models'
import { withoutKeys } from '../../shell'

export type Fields = Record<string, unknown>

/** What we send: a request, a notification (no id), or the answer to a server's request (no method). */
export interface RpcMessage {
  jsonrpc: '2.0'
  id?: unknown
  method?: string
  params?: Fields
  result?: Fields
  error?: Fields
}

/** A failure in the server's words or in ours. */
export class McpError extends Error {
  /** Of a JSON-RPC error. */
  readonly code?: number
  readonly data?: unknown
  /** Of an HTTP answer. */
  readonly status?: number

  constructor(message: string, { code, data, status }: Pick<McpError, 'code' | 'data' | 'status'> = {}) {
    super(message)
    this.code = code
    this.data = data
    this.status = status
  }
}

/** Why a request failed: what can be done about the connection, or the server's own words, which may repeat a key. */
export function describeMcpError(error: unknown): string {
  return error instanceof McpError ? withoutKeys(error.message) : describeRequestError(error)
}

/** Of the `error` in an answer, however little it says. */
export function rpcError(error: unknown, otherwise: string, status?: number): McpError {
  const { message, code, data } = isRecord(error) ? error : ({ message: error } as Fields)
  return new McpError(asText(message) || otherwise, { code: typeof code === 'number' ? code : undefined, data, status })
}
