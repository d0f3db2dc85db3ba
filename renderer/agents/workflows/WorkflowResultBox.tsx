/*
 * Shows a result as preformatted data or as Markdown with its character drawings fenced, and
 * shortens it when the text is long.
 */
import { memo } from 'react'
import { Markdown } from '../../content/markdown/Markdown'
import { Clamp } from '../Clamp'
import { fenceArtLines, looksLikeJson } from './result-text'

/**
 * Counted in characters of the text, whereas cutTo is a height.
 */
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
  return (
    <div className="wf-result">
      <Clamp height={cutTo} above={text.length > longFrom ? cutTo : Infinity}>
        {looksLikeJson(text) ? (
          <pre className="wf-data">{text.trim()}</pre>
        ) : (
          <Markdown text={fenceArtLines(text)} idPrefix={idPrefix} artifacts={false} />
        )}
      </Clamp>
    </div>
  )
})
