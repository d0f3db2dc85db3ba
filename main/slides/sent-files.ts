import { oneLine } from '../../shared/basics/values'

/** A template or a PDF that the user sent, or a template of an open folder that a call has named. */
export interface SentFile {
  id: string
  ref: string
  name: string
}

/** Of the user's templates and PDFs, the model is told the newest. */
export const mostListed = 6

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
