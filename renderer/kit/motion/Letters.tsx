import './Letters.css'

/** A line whose letters come in one after another. To be named by what holds it: for assistive technology it isn't there. */
export function Letters({ text }: { text: string }) {
  let count = 0
  return (
    <span className="letters" aria-hidden>
      {wordsOf(text).map((word, i) =>
        word.trim() ? (
          <span key={i}>
            {lettersOf(word).map(letter => (
              <i key={count} style={{ '--i': count++ }}>
                {letter}
              </i>
            ))}
          </span>
        ) : (
          ' '
        ),
      )}
    </span>
  )
}

/** Names may be Arabic or Hebrew: taken apart, their letters would neither join nor run from the right. */
const fromTheRight = /[\p{scx=Arabic}\p{scx=Hebrew}](?:.*[\p{scx=Arabic}\p{scx=Hebrew}])?/su

/** What a line may break between: Latin words, but Chinese characters, with the marks that follow them. */
const words = new RegExp(`${fromTheRight.source}|\\p{sc=Han}\\p{P}*|[^\\s\\p{sc=Han}]+|\\s+`, 'gsu')

function wordsOf(text: string): string[] {
  return text.match(words) ?? []
}

/** A letter with an accent, or an emoji, can be several characters. */
function lettersOf(word: string): string[] {
  if (fromTheRight.test(word)) return [word]
  return Array.from(new Intl.Segmenter().segment(word), ({ segment }) => segment)
}
