/*
 * Shows the user's name as a button that turns into a text field on click. The draft decides
 * between the two: null shows the button, a string, even an empty one, the field. Leaving the
 * field saves the draft, so Enter merely blurs it, while Escape discards it.
 */
import { useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import { TextInput } from '../../kit/forms/TextInput'
import { EditIcon } from '../../kit/icons'
import { updateSettings, useStore } from '../../state'

/** The user's name, to be changed where it stands. */
export function ProfileName() {
  const name = useStore(({ settings }) => settings?.userName) ?? ''
  const [draft, setDraft] = useState<string | null>(null)
  if (draft === null) {
    return (
      <h2>
        <button type="button" className="profile-name" data-tip={translate('修改名字')} onClick={() => setDraft(name)}>
          <span className="ell">{name || translate('给自己起个名字')}</span>
          <EditIcon />
        </button>
      </h2>
    )
  }
  return (
    <TextInput
      className="profile-name"
      autoFocus
      value={draft}
      maxLength={20}
      aria-label={translate('你的名字')}
      placeholder={translate('你的名字')}
      onChange={setDraft}
      onBlur={() => {
        // A name of spaces only is saved as an empty one, and the button shows its invitation
        // again.
        updateSettings(settings => ({ ...settings, userName: draft.trim() }))
        setDraft(null)
      }}
      onKeyDown={event => {
        // During composition these keys belong to the input method: the Enter that accepts a
        // Chinese candidate would otherwise save a half-typed name.
        if (event.nativeEvent.isComposing) return
        if (event.key === 'Enter') event.currentTarget.blur()
        if (event.key !== 'Escape') return
        event.preventDefault() // else the whole card would close
        setDraft(null)
      }}
    />
  )
}
