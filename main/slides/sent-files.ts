import { oneLine } from '../../shared/basics/values'

/** A template or a PDF that the user sent. */
interface SentFile {
  id: string
  ref: string
  name: string
}

/** The newest few of those that a request lists. Their ids are `letter` and a number. */
export function latestSent<File extends SentFile>(files: readonly File[] | undefined, letter: 't' | 'f'): File[] {
  return (files ?? [])
    .filter(({ id, ref }) => new RegExp(`^${letter}\\d+$`).test(id) && typeof ref === 'string')
    .slice(-6)
}

export function findSentFile<File extends SentFile>(files: readonly File[], asked: string): File | undefined {
  return (
    files.find(({ id }) => id.toLowerCase() === asked.toLowerCase()) ??
    files.find(({ name, ref }) => name === asked || ref === asked)
  )
}

/** The files that the user did send, for a model that has named another. */
export function sentFilesText(files: readonly SentFile[]): string {
  return `they sent: ${files.map(({ id, name }) => `${id} "${oneLine(name)}"`).join(', ')}`
}
