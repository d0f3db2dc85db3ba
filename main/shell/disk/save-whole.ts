import { randomBytes } from 'node:crypto'
import { dirname, join } from 'node:path'
import { realPlaceOf } from './folders'
import { removeTemporary, renameNew } from './just-written'

/**
 * Saves a file where the user has chosen. What he replaces by it is only gone when `write` has made the new one whole
 * beside it: a stick may be full, or be pulled out.
 */
export async function saveWhole(path: string, write: (unfinished: string) => Promise<unknown>): Promise<void> {
  const place = await realPlaceOf(path)
  const unfinished = join(dirname(place), `.tavrin-${randomBytes(6).toString('hex')}.tmp`)
  try {
    await write(unfinished)
    await renameNew(unfinished, place)
  } catch (error) {
    await removeTemporary(unfinished)
    throw error
  }
}
