import { useEffect, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { ArtifactCodeView } from '../content/code/ArtifactCodeView'

/** Nobody reads more than this. */
export const longestText = 400_000

interface CodeViewProps {
  text: string
  lang?: string
  line?: number | undefined
}

export function CodeView({ text, lang = 'plaintext', line }: CodeViewProps) {
  const code = usePortions(text.slice(0, longestText))
  return (
    <>
      <CutHint text={text} />
      <ArtifactCodeView code={code} lang={lang} follow={false} wraps={lang === 'plaintext'} line={line} />
    </>
  )
}

/** The end of a log is what many look for: nobody should take the end of what is shown for it. */
export function CutHint({ text }: { text: string }) {
  if (text.length <= longestText) return null
  return <p className="pv-hint">{translate('只显示前 40 万字，要看后面的请用系统程序打开')}</p>
}

/** About as much as is coloured within a frame. */
const portion = 20_000

/** A long text comes in portions: its beginning is there at once, and the window stays awake. */
function usePortions(text: string): string {
  const [length, setLength] = useState(portion)
  useEffect(() => {
    if (length >= text.length) return
    const next = requestIdleCallback(() => setLength(length + portion))
    return () => cancelIdleCallback(next)
  }, [length, text])
  return text.slice(0, length)
}
