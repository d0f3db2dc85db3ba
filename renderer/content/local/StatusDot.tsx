import './StatusDot.css'

/** "cold": it will have to be loaded first. */
export type Readiness = 'ready' | 'loading' | 'cold' | 'down'

/** Whether a model on this computer can answer at once. Without a text, words beside it have to say the same. */
export function StatusDot({ state, text }: { state: Readiness; text?: string }) {
  const className = `local-dot ${state}`
  return text ? <i className={className} role="img" aria-label={text} data-tip={text} /> : <i className={className} />
}
