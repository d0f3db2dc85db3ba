/** How it stands with newer versions of the program. */
export interface UpdateState {
  phase: 'idle' | 'checking' | 'latest' | 'available' | 'downloading' | 'ready' | 'error'
  /** The version that runs. */
  current: string
  /** This copy runs from its source code: it installs nothing by itself. */
  fromSource?: true
  /** The newer one. */
  version?: string
  /** What is new in it. */
  notes?: string
  date?: string
  /** The newer version can't be installed by itself: the user downloads it. */
  manual?: boolean
  /** Where to. */
  page?: string
  /** Bytes downloaded, and in all. */
  received?: number
  total?: number
  /** The last check that ended. */
  checkedAt?: number
  error?: string
  /** The program was just updated from another version. */
  updated?: { from: string; notes?: string }
}
