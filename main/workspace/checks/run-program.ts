import { runToEnd } from '../../shell'
import { decodeTextBytes } from '../../shell/disk/text-encoding'

/** Runs a program that checks files. `out` is of both streams, or tells why it could not start. Never throws. */
export async function runProgram(
  program: string,
  args: string[],
  options: { env?: Record<string, string>; signal?: AbortSignal; timeoutMs?: number } = {},
): Promise<{ code: number | null; out: string }> {
  const { code, failure, out, errors } = await runToEnd(program, args, { timeoutMs: 20_000, ...options })
  return { code, out: failure ?? decodeTextBytes(Buffer.concat([out, errors])) }
}
