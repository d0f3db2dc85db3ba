/** What the user can do with one picture or video of a generation. */
import { attachmentUrl, type Message, type MessageVariant } from '../../../shared/chat/conversation'
import {
  type GenInputs,
  type GenJob,
  type GenPart,
  genJobKey,
  queuedGenJob,
  stoppedGenJob,
} from '../../../shared/chat/generation'
import { translate } from '../../../shared/texts/translate'
import { type SaveMode, updateVariant } from '../conversations/conversation-cache'
import { cleanIpcError, ipcClient } from '../ipc'
import { askConfirm } from '../panels'
import { mapChanged } from '../records'
import { getStoreState } from '../renderer-store'
import { showToast } from '../toasts'
import { backgroundJobs } from './background-jobs'

/** Fetches what is paid for, or makes the slot again. What becomes of it arrives as the news of a background job. */
export async function retryGenJob(msgId: string, genId: string, index: number): Promise<void> {
  const job = findGeneration(genId, msgId)?.part.jobs[index]
  const isAnew = job !== undefined && wasFetchedInVain(job) && (await wantsAnew())
  await makeAgain(msgId, genId, index, isAnew)
}

interface PaidMedium {
  genId: string
  index: number
  job: GenJob
}

/** What an answer has paid for, and not got yet. */
export function paidMediaIn({ parts }: MessageVariant): PaidMedium[] {
  return parts.flatMap(part =>
    part.type === 'gen' ? part.jobs.flatMap((job, index) => (isOwed(job) ? { genId: part.id, index, job } : [])) : [],
  )
}

/** The service has taken the order, and has not said that it failed: it has the result, or is still at work on it. */
const isOwed = ({ status, taskId, unfetched, stopped }: GenJob) =>
  unfetched === true || (taskId !== undefined && (stopped === true || status === 'running'))

/** Before their answer is written once more. False: the user has tried that, and wants them made anew. */
export async function fetchPaidMedia(msgId: string, paid: PaidMedium[]): Promise<boolean> {
  if (paid.every(({ job }) => wasFetchedInVain(job)) && (await wantsAnew())) return false
  showToast(translate('已经付过费的先取回来，没有重新生成'))
  for (const { genId, index } of paid) void makeAgain(msgId, genId, index)
  return true
}

const wasFetchedInVain = (job: GenJob) => job.status !== 'running' && job.since !== undefined && isOwed(job)

async function makeAgain(msgId: string, genId: string, index: number, isAnew = false): Promise<void> {
  const found = findGeneration(genId, msgId)
  const old = found?.part.jobs[index]
  if (!found || !old || old.status === 'running') return
  const { target, part, before } = found
  const { kind = 'video', providerId, model, prompt, params } = part
  const { taskId } = old // stays until the new job has begun: by it, what is paid for is found after a crash too
  const begun = { ...queuedGenJob(), since: Date.now(), ...(taskId && { taskId }) }
  changeJob(found, index, () => begun, { more: { bg: true }, save: 'now' })
  try {
    const inputs = part.inputs ?? attachedInputs(part, before)
    await ipcClient.genRetry({
      ...target,
      genId,
      index,
      kind,
      providerId,
      model,
      prompt,
      params,
      ...inputs,
      taskId,
      anew: isAnew,
      ...(old.status === 'done' && { booked: true }),
    })
  } catch (error) {
    // Nothing was ordered: what was paid for before is as it was.
    changeJob(found, index, () => ({
      status: 'error',
      error: cleanIpcError(error),
      taskId,
      since: begun.since,
      ...(isOwed(old) && { unfetched: true }),
      endedAt: Date.now(),
    }))
  }
}

function wantsAnew(): Promise<boolean> {
  return askConfirm({
    title: translate('重新生成一个？'),
    message: translate('服务商可能已经做好了，只是没能取回来。重新生成可能会再收一次费。'),
    okText: translate('重新生成'),
    cancelText: translate('再取一次'),
  })
}

/** Ends the waiting. A job that the main process knows is shown as stopped when it says so. */
export async function stopGenJob(msgId: string, genId: string, index: number): Promise<void> {
  const key = genJobKey(genId, index)
  if (await ipcClient.genBgStop(key).catch(() => false)) return
  backgroundJobs.delete(key)
  const found = findGeneration(genId, msgId)
  if (found) changeJob(found, index, job => (job.status === 'running' ? { ...job, ...stoppedGenJob() } : job))
}

/** Notes the size of a result, which only the page can tell, once it shows it. */
export function setGenJobSize(msgId: string, genId: string, index: number, w: number, h: number): void {
  const found = findGeneration(genId, msgId)
  const job = found?.part.jobs[index]
  if (found && w > 0 && h > 0 && (job?.w !== w || job.h !== h)) changeJob(found, index, old => ({ ...old, w, h }))
}

type Found = NonNullable<ReturnType<typeof findGeneration>>

/** A branch holds the same messages as the conversation that it came from: the one that is shown goes first. */
function findGeneration(genId: string, msgId: string) {
  const { cache, currentId } = getStoreState()
  for (const { id: convId, messages } of [cache[currentId ?? ''] ?? [], Object.values(cache)].flat()) {
    const place = messages.findIndex(({ id }) => id === msgId)
    const message = messages[place]
    for (const { id: variantId, parts } of message?.role === 'assistant' ? message.variants : []) {
      const part = parts.find(one => one.type === 'gen' && one.id === genId)
      if (part?.type === 'gen') return { target: { convId, msgId, variantId }, part, before: messages.slice(0, place) }
    }
  }
  return undefined
}

function changeJob(
  found: Found,
  index: number,
  change: (job: GenJob) => GenJob,
  { more, save = 'later' }: { more?: Partial<GenPart>; save?: SaveMode } = {},
): void {
  const changed = (part: GenPart) => ({
    ...part,
    ...more,
    jobs: part.jobs.map((job, i) => (i === index ? change(job) : job)),
  })
  updateVariant(
    found.target,
    variant => ({
      ...variant,
      parts: mapChanged(variant.parts, part =>
        part.type === 'gen' && part.id === found.part.id ? changed(part) : part,
      ),
    }),
    save,
  )
}

/** A tool's generation only counts its reference media: they are taken for those of the user's message. */
function attachedInputs({ refs }: GenPart, before: Message[]): GenInputs {
  const attachments = before.findLast(message => message.role === 'user')?.attachments ?? []
  const first = (wanted: string, count = 0) =>
    attachments.flatMap(({ kind, file }) => (kind === wanted && file ? attachmentUrl(file) : [])).slice(0, count)
  return {
    images: first('image', refs?.images),
    videos: first('video', refs?.videos),
    audios: first('audio', refs?.audios),
  }
}
