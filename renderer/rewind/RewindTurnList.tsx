/*
 * Shows the user's turns as a column of buttons, each with its words, its time, a mark when a
 * summary covers it and the number of files changed afterwards. The caller owns the selection: a
 * click only passes the message id to `onSelect`, and the choice comes back through `selected`.
 * Rows are compared with `turn === selected`, so `selected` has to be an object out of the same
 * `turns` array; an equal copy would mark no row.
 */
import { useEffect, useRef } from 'react'
import { translate } from '../../shared/texts/translate'
import { formatTurnTime } from '../content/texts/time-labels'
import { classNames } from '../kit/class-names'
import { SummaryIcon } from '../kit/icons'
import { LongList } from '../kit/LongList'
import { type RewindTurn, turnWords } from './rewind-turns'

interface RewindTurnListProps {
  turns: RewindTurn[]
  selected: RewindTurn
  disabled: boolean
  onSelect(id: string): void
}

/** The user's messages, oldest first. */
export function RewindTurnList({ turns, selected, disabled, onSelect }: RewindTurnListProps) {
  const list = useRef<HTMLDivElement>(null)
  // Waits one frame before focusing the container, which takes focus through `tabIndex={-1}`
  // without becoming a Tab stop. Unmounting before that frame cancels it.
  useEffect(() => {
    const frame = requestAnimationFrame(() => list.current?.focus({ preventScroll: true }))
    return () => cancelAnimationFrame(frame)
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: it moves into view when it becomes the selected one
  useEffect(() => {
    // `nearest` leaves the scroll position alone when the row is already in view, and without a
    // marked row nothing happens.
    list.current?.querySelector('.on')?.scrollIntoView({ block: 'nearest' })
  }, [selected.message.id])
  return (
    <div ref={list} className="rewind-turns" tabIndex={-1}>
      <LongList items={turns} keyOf={keyOf} heightOf={heightOf} keep={selected.message.id}>
        {turn => (
          <button
            type="button"
            className={classNames('rewind-turn', turn === selected && 'on', turn.folded && 'folded')}
            aria-pressed={turn === selected}
            disabled={disabled}
            onClick={() => onSelect(turn.message.id)}
          >
            <span className="ell title">{turnWords(turn.message)}</span>
            <small className="ell">
              {formatTurnTime(turn.message.createdAt)}
              {turn.folded && (
                <>
                  <SummaryIcon />
                  {translate('已总结')}
                </>
              )}
              {turn.filesAfter > 0 && <> · {translate('之后改了 {0} 个文件', turn.filesAfter)}</>}
            </small>
          </button>
        )}
      </LongList>
    </div>
  )
}

/**
 * Defined outside the component, so `LongList` gets the same functions on each render.
 */
const keyOf = ({ message }: RewindTurn) => message.id
const heightOf = () => 52
