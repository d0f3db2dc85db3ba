import type { CSSProperties, ReactNode } from 'react'
import { formatCount } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'

interface PanelRowProps {
  mark: ReactNode
  label: string
  kind: string
  /** What it is doing now. */
  now: string
  /** The text enters anew when this changes. By default with every change. */
  nowKey?: string
  time?: string
  tokens?: number
  /** How many started it in turn. */
  depth?: number
  /** The worker waits for the user. */
  asking?: boolean
  /** What a click on it leads to. */
  show?: { tip: string; onClick(): void }
  /** Icon buttons. An empty `<i>` keeps a button's place, so that they line up from row to row. */
  children: ReactNode
}

export function PanelRow(props: PanelRowProps) {
  const { mark, label, kind, now, nowKey = now, time, tokens = 0, depth = 0, asking, show, children } = props
  const content = (
    <>
      <span className="panel-row-mark">{mark}</span>
      <b className="ell title">{label}</b>
      <small className="ell">{kind}</small>
      <span key={nowKey} className="panel-row-now ell arrives">
        {now}
      </span>
      <span className="panel-row-figures num">
        {time && <span>{time}</span>}
        {tokens > 0 && <span>{formatCount(tokens)}</span>}
      </span>
    </>
  )
  return (
    <div className={classNames('panel-row', asking && 'asking')} style={{ '--depth': depth } as CSSProperties}>
      {show ? (
        <button type="button" className="panel-row-main" data-tip={show.tip} onClick={show.onClick}>
          {content}
        </button>
      ) : (
        <div className="panel-row-main">{content}</div>
      )}
      <span className="panel-row-acts">{children}</span>
    </div>
  )
}
