/** Saves that failed, as on a full disk, by what they save. Each writes what is in the state when it runs. */
const failed = new Map<string, Save>()

type Save = () => Promise<unknown>

const retryMs = 10_000
let retry: ReturnType<typeof setTimeout> | undefined

/**
 * Rejects when the save fails. It then stays pending, and is tried again every few seconds, and as soon as any other has
 * gone through.
 */
export async function saveOrKeep(key: string, save: Save): Promise<void> {
  await attempt(key, save)
  void retryFailedSaves()
}

/** Resolves once each is written, or has failed again. */
export async function retryFailedSaves(): Promise<void> {
  await Promise.allSettled([...failed].map(([key, save]) => attempt(key, save)))
}

async function attempt(key: string, save: Save): Promise<void> {
  failed.delete(key)
  try {
    await save()
  } catch (error) {
    failed.set(key, save)
    clearTimeout(retry)
    retry = setTimeout(() => void retryFailedSaves(), retryMs)
    throw error
  }
}
