import { previews } from './previews'
import { readDocument } from './read-document'
import { docxToPrint } from './word/html'

/** All that is read of files that strangers made. `askReader` has it done. */
export const readers = {
  words: readDocument,
  /** A Word file as a web page that prints like it. */
  print: docxToPrint,
  ...previews,
}
