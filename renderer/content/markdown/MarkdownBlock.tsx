/*
 * Draws one block of a text. Code goes to React components, as a card or a code block; other
 * visible tokens become DOM nodes that are merged into a div which React itself leaves empty. A
 * comparison of props decides whether a block is drawn again, and a history kept with the
 * component lets new words fade in.
 */
import type { Links, Token, Tokens } from 'marked'
import { memo, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { classNames } from '../../kit/class-names'
import { ArtifactCard } from '../artifacts/ArtifactCard'
import { detectArtifactKind } from '../artifacts/artifact'
import { CodeBlock } from '../code/CodeBlock'
import { textLanguage } from '../texts/text-language'
import { openFileNames } from './file-names'
import { fadeInNewText, isInkWet, newInkHistory, removeInk } from './ink'
import { markdownNodes, updateChildren } from './nodes'
import { languageWord } from './renderer'

const stillAfterMs = 500

interface MarkdownBlockProps {
  token: Token
  links: Links
  id: string
  streaming: boolean
  /** The block that is still being written. */
  last: boolean
  artifacts: boolean
}

/** One paragraph, list, table or piece of code. It is drawn again only when its own text changed. */
export const MarkdownBlock = memo(function MarkdownBlock(props: MarkdownBlockProps) {
  const { token, streaming, last } = props
  // Holds the value of the first drawing: a block that appeared during the stream stays marked
  // after it ends, and one from a finished text never gets marked.
  const [enter] = useState(streaming)
  if (token.type === 'space' || token.type === 'def') return null
  if (token.type === 'code') return <CodeToken {...props} token={token as Tokens.Code} enter={enter} />
  return <TextBlock token={token} enter={enter} live={streaming && last} />
}, isSameBlock)

/**
 * Tokens at the growing end are new objects after every reading, so their source is compared
 * instead. New link targets matter only to a source with a "]" in it. Code must also be drawn
 * again when it stops being the block in progress, even if its source is the same.
 */
function isSameBlock(one: MarkdownBlockProps, other: MarkdownBlockProps): boolean {
  const { type, raw } = one.token
  return (
    raw === other.token.raw &&
    type === other.token.type &&
    one.id === other.id &&
    (one.links === other.links || !raw.includes(']')) &&
    (type !== 'code' || (one.streaming && one.last) === (other.streaming && other.last))
  )
}

/** Code, or what it would look like. */
function CodeToken({
  token,
  id,
  streaming,
  last,
  artifacts,
  enter,
}: MarkdownBlockProps & { token: Tokens.Code; enter: boolean }) {
  const { raw, text, lang, codeBlockStyle } = token
  const language = languageWord(lang)
  // Indented code has no closing line to wait for, so it never counts as growing.
  const growing = streaming && last && codeBlockStyle !== 'indented' && !isFenceClosed(raw)
  const kind = artifacts ? detectArtifactKind(language, text) : null
  return kind ? (
    <ArtifactCard id={id} kind={kind} code={text} complete={!growing} streaming={streaming} />
  ) : (
    <CodeBlock id={id} code={text} lang={language} enter={enter} growing={growing} />
  )
}

function isFenceClosed(raw: string): boolean {
  // The signs must stand after a line break, so the opening line alone closes nothing: "```js" is
  // open, "```js\nx\n```" is closed.
  return /\n[^\n]*(?:```|~~~)$/.test(raw.trimEnd())
}

function TextBlock({ token, enter, live }: { token: Token; enter: boolean; live: boolean }) {
  const box = useRef<HTMLDivElement>(null)
  const [history] = useState(() => (enter ? newInkHistory() : []))

  // Before the screen is painted, so that no half-drawn block is ever seen.
  useLayoutEffect(() => {
    const block = box.current
    if (!block) return
    // The order matters: old ink goes, the new nodes are merged in, and only then can the fade
    // find what is new. It also runs after `live` has ended, as long as earlier ink is wet.
    removeInk(block)
    updateChildren(block, markdownNodes([token]))
    if (live || isInkWet(history)) fadeInNewText(block, history)
  }, [token, live, history])

  // Once its words stand still: a name may be half written, or its file not there yet.
  useEffect(() => {
    // Only backticks or a link target can name a file, so other blocks start no timer.
    const mayName = /`|\]\(/.test(token.raw)
    const timer = mayName && setTimeout(() => box.current && openFileNames(box.current), stillAfterMs)
    // Each new token clears the timer of the one before, so files are looked up once the block has
    // rested for `stillAfterMs`.
    return () => clearTimeout(timer || undefined)
  }, [token])

  // No children are given here. React would otherwise manage the nodes that the layout effect puts
  // in.
  return (
    <div
      ref={box}
      className={classNames('md-b', token.type === 'heading' && 'md-title', enter && 'enter')}
      lang={textLanguage(token.raw)}
      dir="auto"
    />
  )
}
