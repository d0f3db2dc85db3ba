import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { ScrollingText } from '../../kit/ScrollingText'
import { displayPath, useWorkspaceFolders } from './paths'
import './steps.css'

interface TerminalProps {
  /** Empty when only the output is known. */
  command: string
  /** Where the command runs; without one the first open folder. */
  cwd?: string
  output: string
  running: boolean
}

/** So near to its end a terminal counts as being there. */
const endZone = 24

/** What a command wrote. It keeps the end in view until the user scrolls up, and again once the user is back there. */
export function Terminal({ command, cwd, output, running }: TerminalProps): ReactNode {
  const folders = useWorkspaceFolders()
  const box = useRef<HTMLPreElement>(null)
  const following = useRef(true)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end moves with the output
  useLayoutEffect(() => {
    if (following.current) box.current?.scrollTo(0, box.current.scrollHeight)
  }, [output])
  return (
    <ScrollingText
      ref={box}
      className="terminal"
      onScroll={({ currentTarget: { scrollTop, scrollHeight, clientHeight } }) => {
        following.current = scrollHeight - clientHeight - scrollTop <= endZone
      }}
    >
      {command && <b>{`${displayPath(cwd || folders[0] || '', folders)}> ${command}\n`}</b>}
      {output}
      {running && <span className="terminal-caret" />}
    </ScrollingText>
  )
}
