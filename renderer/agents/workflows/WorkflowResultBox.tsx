import { memo, useState } from 'react'
import { Markdown } from '../../content/markdown/Markdown'
import { Clamp, ClampToggle, useHeight } from '../Clamp'
import { fenceArtLines, looksLikeJson } from './result-text'

const longFrom = 1200
const cutTo = 260

/** What a run came to. */
export const WorkflowResultBox = memo(function WorkflowResultBox({
  text,
  idPrefix,
}: {
  text: string
  idPrefix: string
}) {
  const [content, height] = useHeight()
  const [open, setOpen] = useState(false)
  const long = text.length > longFrom && height > cutTo
  return (
    <div className="wf-result">
      <Clamp cut={long && !open} height={long ? (open ? height : cutTo) : undefined}>
        <div ref={content}>
          {looksLikeJson(text) ? (
            <pre className="wf-data">{text.trim()}</pre>
          ) : (
            <Markdown text={fenceArtLines(text)} idPrefix={idPrefix} artifacts={false} />
          )}
        </div>
      </Clamp>
      {long && <ClampToggle open={open} onToggle={() => setOpen(!open)} />}
    </div>
  )
})
