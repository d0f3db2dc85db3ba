import { open, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { describeCron } from '../../../shared/cron/describe'
import { ownNote } from '../../../shared/model-texts/own-notes'
import type { LoopStart } from '../../../shared/schedule'
import { isInsideFolders } from '../../shell'
import type { CronStore } from './cron-store'
import { splitLoopText } from './loop-interval'

const builtinLoopPrompt =
  "Carry on with the work in this conversation: finish anything left unfinished; check on what was left waiting (commands or tasks running in the background, files being worked on, a build or a page you were watching) and deal with what changed; when nothing is pending, say so in one line. Don't start new things outside what the conversation is about, and only do something irreversible (deleting, sending, publishing) when the conversation already asked for it."

/** Told to the model in every turn of a loop that sets its own pace. */
export function loopIterationPrompt(prompt: string): string {
  return [
    ownNote(
      '[Tavrin: you are in a self-paced loop the user started with /loop. Each iteration you are given this prompt again:',
    ),
    `"${prompt}"`,
    "Do one iteration of it now. At the end call schedule_wakeup: delaySeconds (60–3600, from what you saw) with a reason, or stop: true when it is complete. Don't start new initiatives outside it, and don't do anything irreversible it hasn't asked for.]",
  ].join('\n')
}

/** Starts what "/loop" asks for. Without a prompt of its own, the first of `folders` that holds a loop file gives one. */
export async function startLoopCommand(
  crons: CronStore,
  convId: string,
  text: string,
  folders: string[],
): Promise<LoopStart> {
  const { interval, prompt: asked } = splitLoopText(text)
  const filed = asked ? '' : await loopFileIn(folders)
  const prompt = asked || filed || builtinLoopPrompt
  const source = asked ? 'asked' : filed ? 'file' : 'builtin'
  if (!interval) {
    crons.startLoop(convId, prompt, text)
    return { prompt, dynamic: true, source }
  }
  const { cron, rounded } = interval
  const made = crons.create(convId, { cron, prompt, kind: 'loop' })
  if (typeof made === 'string') return { error: made }
  return { prompt, cron, label: describeCron(cron), rounded, id: made.id, nextAt: made.nextAt, source }
}

async function loopFileIn(folders: string[]): Promise<string> {
  for (const folder of folders) {
    const file = join(folder, '.claude/loop.md')
    // A project's links are its author's: none may carry another file of the user to the model.
    const text = isInsideFolders(file, [folder]) && (await startOf(file).catch(() => '')) // most folders have none
    if (text) return text
  }
  return ''
}

async function startOf(path: string): Promise<string> {
  if (!(await stat(path)).isFile()) return '' // opening a pipe would wait for ever
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(25_000))
    return buffer.toString('utf8', 0, bytesRead).trim()
  } finally {
    await file.close()
  }
}
