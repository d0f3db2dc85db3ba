import { type KeyboardEvent, type Ref, useState } from 'react'
import { flushSync } from 'react-dom'
import { siteOf } from '../../../shared/basics/addresses'
import type { BrowserTabState } from '../../../shared/browser'
import { translate } from '../../../shared/texts/translate'
import { IconButton } from '../../kit/IconButton'
import { BackIcon, CloseIcon, ForwardIcon, LockIcon, RetryIcon, WebIcon } from '../../kit/icons'

interface AddressBarProps {
  /** The bar's field. */
  ref: Ref<HTMLInputElement>
  tab: BrowserTabState | undefined
  blank: boolean
  go(what: string): void
}

export function AddressBar({ ref, tab, blank, go }: AddressBarProps) {
  const { url = '', title = '', loading = false, canBack = false, canForward = false } = tab ?? {}
  /** Null while the field is not being edited. */
  const [typed, setTyped] = useState<string | null>(null)
  const shown = (title && siteOf(url)) || url
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return
    event.preventDefault() // else Escape would close the panel too
    // After a blank, a typed "back" is a word to search for, and not the button.
    if (event.key === 'Enter' && typed?.trim()) go(` ${typed.trim()}`)
    event.currentTarget.blur()
  }
  return (
    <>
      <IconButton tip={translate('后退')} size="sm" disabled={!canBack} onClick={() => go('back')}>
        <BackIcon />
      </IconButton>
      <IconButton tip={translate('前进')} size="sm" disabled={!canForward} onClick={() => go('forward')}>
        <ForwardIcon />
      </IconButton>
      <IconButton
        tip={translate(loading ? '停止' : '刷新')}
        size="sm"
        disabled={blank && !loading}
        onClick={() => go(loading ? 'stop' : 'reload')}
      >
        {loading ? <CloseIcon /> : <RetryIcon />}
      </IconButton>
      <label className="browser-address">
        {loading ? <span className="spin" /> : url.startsWith('https://') ? <LockIcon /> : <WebIcon />}
        <input
          ref={ref}
          aria-label={translate('网址')}
          placeholder={translate('输入网址')}
          spellCheck={false}
          value={typed ?? shown}
          onChange={event => setTyped(event.target.value)}
          onFocus={({ target }) => {
            flushSync(() => setTyped(url))
            target.select()
          }}
          // The press that gives it the focus would put a caret in place of the selection.
          onMouseDown={event => typed === null && event.preventDefault()}
          onClick={event => event.currentTarget.focus()}
          onBlur={() => setTyped(null)}
          onKeyDown={onKeyDown}
        />
        {typed === null && title && shown !== url && (
          // A screen reader tells whoever works in the page where they have got to.
          <span className="browser-title ell" role={tab?.held ? 'status' : undefined}>
            {title}
          </span>
        )}
      </label>
    </>
  )
}
