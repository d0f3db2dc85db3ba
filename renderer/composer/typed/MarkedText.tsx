import { mentionOf, wholeMention } from '../../content/mentions/mention-words'
import { longText } from '../field/MessageField'
import { ultracodeWord } from '../ultracode'
import type { MentionItem } from './mentions'

interface MarkedTextProps {
  text: string
  /** Null when the text can't name any attachments. */
  media: MentionItem[] | null
  ultracode: boolean
}

/**
 * Lies unseen behind the text, letter under letter, and draws boxes behind the words that have a meaning. A long text
 * does without: it would be laid out twice at every key press.
 */
export function MarkedText({ text, media, ultracode }: MarkedTextProps) {
  const pattern = media ? wholeMention : ultracodeWord
  if ((!media && !ultracode) || text.length > longText || !pattern.test(text)) return null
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
