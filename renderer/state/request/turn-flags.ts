/** What holds for one turn and decides how its messages are written. */
export interface TurnFlags {
  /** The model sees pictures. */
  vision: boolean
  /** The model looks at the pictures and videos that it made. */
  see: boolean
  /** The model takes whole videos of so many bytes. */
  wholeVideo: number
  /** The model runs on this computer. */
  local: boolean
  /** The model may search the web and read its pages. */
  web: boolean
  /** The model's service searches the web itself. */
  serverWeb: boolean
  /** Deep research. */
  research: boolean
}
