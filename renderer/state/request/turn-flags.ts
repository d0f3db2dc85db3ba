/** What holds for one turn and decides how its messages are written. */
export interface TurnFlags {
  /** The model sees pictures. */
  vision: boolean
  /** It looks at the pictures and videos that it made. */
  see: boolean
  /** It takes whole videos. */
  nativeVideo: boolean
  /** It runs on this computer. */
  local: boolean
  /** Its service searches the web itself. */
  serverWeb: boolean
  /** Deep research. */
  research: boolean
}
