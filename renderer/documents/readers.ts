import { previews } from './previews'
import { readDocument } from './read-document'

/** All that is read of files that strangers made. `askReader` has it done. */
export const readers = {
  words: readDocument,
  ...previews,
}
