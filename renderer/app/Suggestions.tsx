/*
 * Offers groups of ideas as chips, with the items of one group unfolding below. `open` holds the
 * chosen group, and another click on its chip closes it. A chosen item goes out in translated form
 * over `composerTextBus`, so this component needs no link to the message box.
 */
import { useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { TakeOverIcon } from '../kit/icons'
import { Collapse } from '../kit/motion/Collapse'
import { useLingerValue } from '../kit/motion/use-linger'
import { composerTextBus } from '../state'
import { type SuggestionGroup, suggestionGroups } from './suggestion-groups'
import './Suggestions.css'

/** Ideas for the first message. Choosing one puts it into the message box. */
export function Suggestions() {
  const [open, setOpen] = useState<SuggestionGroup | null>(null)
  // Keeps the last group while the list folds up, which would otherwise be empty at once. Its id
  // is the key of the list, so another group mounts new items and their delays run again: the
  // third one starts after 90 ms.
  const shown = useLingerValue(open)
  return (
    <div className="suggest">
      <div className="suggest-chips">
        {suggestionGroups.map((group, i) => (
          <button
            key={group.id}
            type="button"
            className={classNames('suggest-chip', group === open && 'on')}
            style={{ '--i': i }}
            aria-expanded={group === open}
            onClick={() => setOpen(group === open ? null : group)}
          >
            {group.icon}
            {translate(group.label)}
          </button>
        ))}
      </div>
      <Collapse open={open !== null}>
        <ol key={shown?.id}>
          {shown?.items.map((item, i) => (
            <li key={item} style={{ animationDelay: `${i * 45}ms` }}>
              <button
                type="button"
                onClick={() => {
                  // The list closes with the choice, and the text sent is the same translation
                  // that the button shows.
                  setOpen(null)
                  composerTextBus.emit(translate(item))
                }}
              >
                <span className="suggest-number num">{i + 1}</span>
                <span className="ell">{translate(item)}</span>
                <TakeOverIcon />
              </button>
            </li>
          ))}
        </ol>
      </Collapse>
    </div>
  )
}
