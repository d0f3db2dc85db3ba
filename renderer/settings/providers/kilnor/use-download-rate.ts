import { useEffect, useRef, useState } from 'react'

interface Sample {
  at: number
  bytes: number
}

/** Bytes a second over the last quarter of a minute. Undefined for the first three seconds of each file. */
export function useDownloadRate(bytes: number | undefined, total: number | undefined): number | undefined {
  const samples = useRef<Sample[]>([])
  const [rate, setRate] = useState<number>()
  useEffect(() => {
    if (bytes === undefined || !total || bytes < (samples.current.at(-1)?.bytes ?? 0)) {
      samples.current = []
      setRate(undefined)
    }
    if (bytes === undefined || !total) return
    const now = Date.now()
    const all = [...samples.current, { at: now, bytes }]
    samples.current = all.filter(({ at }, index) => now - at <= 15_000 || index >= all.length - 2)
    const [oldest] = samples.current
    if (oldest && now - oldest.at >= 3000) setRate(((bytes - oldest.bytes) * 1000) / (now - oldest.at))
  }, [bytes, total])
  return rate
}
