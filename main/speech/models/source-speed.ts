import type { Net } from '../../../desktop'
import type { SpeechSource } from './catalog'

const sampleBytes = 384 * 1024

/** Bytes a second, by the beginning of the source's largest file. 0 for one that does not deliver. */
export async function measureSourceSpeed(
  net: Pick<Net, 'fetch'>,
  source: SpeechSource,
  cancelled: AbortSignal,
): Promise<number> {
  const url = 'archive' in source ? source.archive : source.files.reduce((a, b) => (b.size > a.size ? b : a)).url
  const ending = new AbortController()
  const end = () => ending.abort()
  const timer = setTimeout(end, 8000)
  cancelled.addEventListener('abort', end)
  const since = performance.now()
  let received = 0
  try {
    const response = await net.fetch(url, { headers: { Range: `bytes=0-${sampleBytes - 1}` }, signal: ending.signal })
    for await (const piece of (response.ok && response.body) || []) {
      received += piece.length
      if (received >= sampleBytes) break
    }
  } catch {
    // What has come until then counts.
  } finally {
    clearTimeout(timer)
    cancelled.removeEventListener('abort', end)
    end()
  }
  return received / Math.max(0.05, (performance.now() - since) / 1000)
}
