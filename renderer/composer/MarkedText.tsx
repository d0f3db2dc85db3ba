import { mentionOf, wholeMention } from '../content/mention-words'
import type { MentionItem } from './mentions'
import { ultracodeWord } from './ultracode'

/** Texts beyond this length would have to be laid out a second time at every key press. */
const longest = 20_000

interface MarkedTextProps {
  text: string
  /** Null when the text can't name any. */
  media: MentionItem[] | null
  ultracode: boolean
}

/** Lies unseen behind the text, letter under letter, and draws boxes behind the words that have a meaning. */
export function MarkedText({ text, media, ultracode }: MarkedTextProps) {
  const pattern = media ? wholeMention : ultracodeWord
  if ((!media && !ultracode) || text.length > longest || !pattern.test(text)) return null
  const means = (word: string) => !media || media.some(item => mentionOf(item) === word)
  return (
    <div className="composer-text" aria-hidden>
      {text.split(pattern).map((piece, i) =>
        i % 2 ? (
          <mark key={i} className={means(piece) ? undefined : 'bad'}>
            {piece}
          </mark>
        ) : (
          piece
        ),
      )}
      {'\u200b'}
    </div>
  )
}
