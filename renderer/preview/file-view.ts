/** What a view gets of a file. */
export interface FileViewProps {
  bytes: Uint8Array
  extension: string
  /** Files that it names lie beside this one. */
  address: string
  /** Of code: the one to be seen first. */
  line?: number | undefined
}
