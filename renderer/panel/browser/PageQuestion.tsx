/*
 * Puts a question from the browser tab to the user and sends back what they answer. Refusing sends
 * false; accepting sends true or, for a prompt, the written text. The known kinds of the browser's
 * own questions get fixed words and labels, while others show the text that came with them. Focus
 * moves into the box only if it was within the browser panel, and returns when the box goes.
 */
import { type KeyboardEvent, useId, useLayoutEffect, useRef, useState } from 'react'
import { siteOf } from '../../../shared/basics/addresses'
import { lookUp } from '../../../shared/basics/look-up'
import { type BrowserQuestion, type BrowserTabState, leaveQuestion } from '../../../shared/browser'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { TextInput } from '../../kit/forms/TextInput'
import { byOnePress } from '../../kit/one-press'
import { ipcClient } from '../../state'

/** How the browser's own questions are put. All others are the page's. */
const ownQuestions = {
  beforeunload: { words: leaveQuestion, no: '留在这里', yes: '离开' },
  resend: { words: '重新提交表单？下过的单、付过的款可能会重复', no: '取消', yes: '重新提交' },
}

/** What is asked after the user's press. The page stands still until they have answered. */
export function PageQuestion({ tab: { convId, url }, question }: { tab: BrowserTabState; question: BrowserQuestion }) {
  const { kind, text, offered = '', again } = question
  const box = useRef<HTMLDivElement>(null)
  const words = useId()
  // Read on mount only. BrowserPanel keys this component by the question's content, so a different
  // question starts with its own offered text.
  const [written, setWritten] = useState(offered)
  const answer = (given: boolean | string, enough = false) => void ipcClient.browserAnswer(convId, given, enough)
  // An emptied prompt sends an empty string, which is still an acceptance and not the same as
  // false.
  const accept = () => answer(kind === 'prompt' ? written : true)
  const own = lookUp(ownQuestions, kind)

  // Their keys went to the page. Elsewhere, they may be writing. At once, as they may type on.
  useLayoutEffect(() => {
    const before = document.activeElement
    if (!(before instanceof HTMLElement) || !box.current?.closest('.browser-panel')?.contains(before)) return
    // The first match in document order wins: the field of a prompt, otherwise the primary button.
    box.current.querySelector<HTMLElement>('input, .btn-primary')?.focus()
    return () => before.focus()
  }, [])

  const cancelByEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    // Otherwise the key would go on to the window listener in SidePanel, which closes the whole
    // panel. Other keys pass, so F6 still reaches BrowserPanel. An alert has no cancel button, but
    // Escape answers false there too.
    event.stopPropagation()
    answer(false)
  }
  return (
    <div
      ref={box}
      className="browser-hold browser-question"
      role="alertdialog"
      aria-labelledby={words}
      onKeyDown={cancelByEscape}
    >
      <p id={words}>
        <b>{siteOf(url)}</b>
        <span>{own ? translate(own.words) : text}</span>
      </p>
      {kind === 'prompt' && (
        <TextInput
          value={written}
          onChange={setWritten}
          onEnter={accept}
          onFocus={({ currentTarget }) => currentTarget.select()}
          aria-labelledby={words}
        />
      )}
      {again && (
        <Button variant="ghost" size="sm" onClick={byOnePress(() => answer(false, true))}>
          {translate('不再显示')}
        </Button>
      )}
      {kind !== 'alert' && (
        <Button size="sm" onClick={byOnePress(() => answer(false))}>
          {translate(own?.no ?? '取消')}
        </Button>
      )}
      <Button variant="primary" size="sm" onClick={byOnePress(accept)}>
        {translate(own?.yes ?? '确定')}
      </Button>
    </div>
  )
}
