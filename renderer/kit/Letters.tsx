import './Letters.css'

/** A line whose letters come in one after another. To be named by what holds it: for assistive technology it isn't there. */
export function Letters({ text }: { text: string }) {
  return (
    <span className="letters" aria-hidden>
      {[...text].map((letter, i) => (
        <i key={i} style={{ '--i': i }}>
          {letter}
        </i>
      ))}
    </span>
  )
}
