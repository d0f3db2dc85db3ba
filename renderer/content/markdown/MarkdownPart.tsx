import type { Links, Token } from 'marked'
import { memo } from 'react'
import { NearSlot } from '../NearSlot'
import { MarkdownBlock } from './MarkdownBlock'

/** So many blocks of a text are drawn, or left out, together. */
export const partLength = 30

interface MarkdownPartProps {
  tokens: Token[]
  links: Links
  /** Number of its first block in the whole text. */
  first: number
  /** Number of the text's last block that shows anything. */
  last: number
  /** The beginning or the end of the text: one of the two is what is seen first. */
  outer: boolean
  idPrefix: string
  streaming: boolean
  artifacts: boolean
}

/** Some blocks of a text that may be very long. While its end is written, the parts before it are not even looked at. */
export const MarkdownPart = memo(function MarkdownPart(props: MarkdownPartProps) {
  const { tokens, links, first, last, outer, idPrefix, streaming, artifacts } = props
  const isEnd = last < first + tokens.length
  return (
    <NearSlot className="md-part" start={outer} keep={streaming && isEnd} guessHeight={() => guessHeight(tokens)}>
      {tokens.map((token, i) => (
        <MarkdownBlock
          key={i}
          token={token}
          links={links}
          id={`${idPrefix}:${first + i}`}
          streaming={streaming && isEnd}
          last={first + i === last}
          artifacts={artifacts}
        />
      ))}
    </NearSlot>
  )
}, isSamePart)

function isSamePart(one: MarkdownPartProps, other: MarkdownPartProps): boolean {
  const written = ({ streaming, last, first, tokens }: MarkdownPartProps) => streaming && last < first + tokens.length
  return (
    !written(one) &&
    !written(other) &&
    one.links === other.links &&
    one.idPrefix === other.idPrefix &&
    one.tokens.length === other.tokens.length &&
    one.tokens.every((token, i) => token === other.tokens[i])
  )
}

function guessHeight(tokens: Token[]): number {
  return tokens.reduce((sum, { type, raw }) => {
    if (type === 'space') return sum
    return sum + (type === 'code' ? 50 + raw.split('\n').length * 21 : 13 + Math.ceil(raw.length / 40) * 29)
  }, 0)
}
