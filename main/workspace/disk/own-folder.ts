/*
 * Gives a tool a scratch folder under the system's temporary one and keeps its path out of what
 * the model reads, in results and errors alike. The folder goes when the run ends, so what must
 * last has to leave it within `run`.
 */
import { mkdtemp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, sep } from 'node:path'
import { textPart } from '../../../shared/models/provider-messages'
import type { ToolResult } from '../../../shared/tools/tool'
import { realPathOf, removeTemporary } from '../../shell'

/** Runs a tool in a folder that is there only for this. The model reads `shown` in its place. */
export async function inOwnFolder<Result extends Pick<ToolResult, 'text' | 'look'>>(
  shown: string,
  run: (folder: string) => Promise<Result>,
): Promise<Result> {
  const folder = realPathOf(await mkdtemp(join(tmpdir(), 'made-')))
  // With the separator at its end, "/tmp/made-x/a.png" becomes `shown` followed by "a.png".
  const plain = (text: string) => text.replaceAll(join(folder, sep), shown)
  try {
    const result = await run(folder)
    const look = result.look?.map(part => (part.type === 'text' ? textPart(plain(part.text)) : part))
    return { ...result, text: plain(result.text), ...(look && { look }) }
  } catch (error) {
    // Changed in place, so the error keeps its class for whoever catches it.
    if (error instanceof Error) error.message = plain(error.message)
    throw error
  } finally {
    await removeTemporary(folder)
  }
}
