import { useEffect, useState } from 'react'
import { askReader, type PreviewKind, type Readers, type Reading } from '../documents'
import type { FileViewProps } from './file-view'

/** What was read of a file, which can't be shown without `content`. Some failures have a `reason` for the user. */
interface FileReading<Kind extends PreviewKind> {
  content?: Reading<Kind>
  reason?: string
}

/** Undefined while a file is read. */
export function useDocument<Kind extends PreviewKind>(kind: Kind, { bytes, extension }: FileViewProps) {
  const [reading, setReading] = useState<FileReading<Kind>>()
  useEffect(() => {
    const shown = new AbortController()
    askReader(kind, [bytes, extension] as Parameters<Readers[Kind]>, shown.signal).then(
      content => setReading({ content }),
      (error: Error) => {
        if (!shown.signal.aborted) setReading(error.name === 'ClosedFile' ? { reason: error.message } : {})
      },
    )
    return () => shown.abort()
  }, [kind, bytes, extension])
  return reading
}
