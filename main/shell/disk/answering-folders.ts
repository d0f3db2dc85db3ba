import { stat } from 'node:fs/promises'
import { Slots } from '../../../shared/pacing/slots'
import { within } from '../../../shared/pacing/within'
import { isBelow, isInsideFolders } from './folders'

const patienceMs = 8000
/** A look that is held up keeps one of the few threads that do all such work. */
const slots = new Slots(2)
const looks = new Map<string, { done: Promise<true>; since: number }>()
/** A thread that is held up would keep the program from ending, and so from being started again. */
let endsAnyway = false

/**
 * Those that can be looked at. On a network drive whose server is away a look takes minutes, or never ends, and all else
 * that the program does would wait for it.
 */
export async function answeringFolders(folders: readonly string[], signal?: AbortSignal): Promise<string[]> {
  const answers = await Promise.all(
    folders.map(folder => {
      const { done, since } = looks.get(folder) ?? lookAt(folder)
      return within(Math.max(0, since + patienceMs - Date.now()), done, () => false, signal)
    }),
  )
  return folders.filter((_, i) => answers[i])
}

/** Tells whether a path lies in one of them. What is on a drive that doesn't answer counts as outside, and isn't looked at. */
export async function insideAnswering(folders: readonly string[]): Promise<(path: string) => boolean> {
  const answering = await answeringFolders(folders)
  const silent = folders.filter(folder => !answering.includes(folder))
  return path => !isBelow(path, silent) && isInsideFolders(path, answering)
}

function lookAt(folder: string) {
  if (!endsAnyway) process.on('exit', () => looks.size > 0 && process.kill(process.pid, 'SIGKILL'))
  endsAnyway = true
  const done = slots
    .use(() => stat(folder))
    .catch(() => {}) // what is missing answers, too
    .then((): true => {
      looks.delete(folder)
      return true
    })
  const look = { done, since: Date.now() }
  looks.set(folder, look)
  return look
}
