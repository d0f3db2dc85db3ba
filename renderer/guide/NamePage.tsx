/*
 * Asks for the user's name and previews the greeting it will lead to. Typing writes to the
 * settings at once, and both the field and the preview read from there, so there is no separate
 * step to save it. The field takes the focus by itself, because the guide's frame leaves this page
 * out of its own focus handling.
 */
import { useEffect, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { greeting } from '../content/texts/time-labels'
import { TextInput } from '../kit/forms/TextInput'
import { SparkLogo } from '../kit/logo/SparkLogo'
import { Letters } from '../kit/motion/Letters'
import { introDoneEvent, updateSettings, useStore } from '../state'

export function NamePage() {
  // `greeting` is handed over as the initial function and runs once, so the words stay the same
  // while the user types, even if the time of day moves on.
  const [hello] = useState(greeting)
  // The field shows the name as typed and the preview the trimmed one. Trimming the field as well
  // would swallow the space in "Ann Lee" before the second word could be typed.
  const userName = useStore(({ settings }) => settings?.userName) ?? ''
  const name = userName.trim()
  const title = translate('怎么称呼你？')
  return (
    <>
      <h1 aria-label={title}>
        <Letters text={title} />
      </h1>
      <p className="guide-lead">{translate('Tavrin 会这样称呼你，之后也可以在设置里修改。')}</p>
      <TextInput
        ref={useFirstFocus()}
        className="guide-name"
        aria-label={translate('你的名字')}
        placeholder={translate('你的名字')}
        maxLength={24}
        spellCheck={false}
        value={userName}
        onChange={text => updateSettings(settings => ({ ...settings, userName: text }))}
      />
      <div className="guide-preview" aria-hidden>
        <small>{translate('首页会这样问候你')}</small>
        <p>
          <SparkLogo size={36} />
          <Letters text={name ? hello + translate('，{0}', name) : hello} />
        </p>
      </div>
    </>
  )
}

/** Gives a field the focus once the window has come to rest, without moving anything. */
function useFirstFocus() {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    const focus = () => field.current?.focus({ preventScroll: true })
    // While the intro is in the document the focus waits for its closing event. Otherwise no such
    // event is to be expected, and a delay of 420 ms takes its place.
    if (document.querySelector('.app-intro')) {
      window.addEventListener(introDoneEvent, focus, { once: true })
      // Either way the cleanup takes back what is pending, so leaving the page early doesn't let a
      // late call act on it.
      return () => window.removeEventListener(introDoneEvent, focus)
    }
    const timer = setTimeout(focus, 420)
    return () => clearTimeout(timer)
  }, [])
  return field
}
