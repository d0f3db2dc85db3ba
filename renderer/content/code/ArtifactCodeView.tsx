import { useLayoutEffect, useRef } from 'react'
import { lineCount } from '../artifacts/artifact'
import { PaintedCode } from './CodeBlock'
import './ArtifactCodeView.css'

interface ArtifactCodeViewProps {
  code: string
  lang: string
  /** Keeps the end in view while the code is written. */
  follow: boolean
  /** For texts: long lines go on below, and so have no numbers. */
  wraps?: boolean
  /** Brought into view as soon as the code has it. */
  line?: number | undefined
}

/** As in the style sheet. */
const lineHeight = 21

/** The source of an artifact, with line numbers. */
export function ArtifactCodeView({ code, lang, follow, wraps = false, line = 0 }: ArtifactCodeViewProps) {
  const box = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end moves with the code
  useLayoutEffect(() => {
    if (follow) box.current?.scrollTo(0, box.current.scrollHeight)
  }, [follow, code])
  const lines = lineCount(code)
  const isThere = !wraps && line > 0 && line <= lines
  useLayoutEffect(() => {
    if (isThere && box.current) box.current.scrollTop = line * lineHeight - box.current.clientHeight / 3
  }, [isThere, line])
  const numbers = Array.from({ length: lines }, (_, i) => i + 1).join('\n')
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus
    <div ref={box} className="code-view" tabIndex={0}>
      {!wraps && (
        <pre className="code-gutter" aria-hidden>
          {numbers}
        </pre>
      )}
      <pre className={wraps ? 'wraps' : undefined}>
        <PaintedCode code={code} lang={lang} growing={follow} />
      </pre>
    </div>
  )
}
