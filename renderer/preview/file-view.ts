/** What a view gets of a file. */
export interface FileViewProps {
  bytes: Uint8Array
  extension: string
  /** Files that it names lie beside this one. */
  address: string
  /** The one to be seen first; of a PDF it is the page. */
  line?: number | undefined
}
