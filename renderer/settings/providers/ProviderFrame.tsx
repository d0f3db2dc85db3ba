/*
 * Draws what surrounds the fields of a service's editor and carries out its removal. A new name
 * goes to the store on each keystroke. Removal runs in a fixed order: the question, then the
 * editor's own preparation if it has one, then the change of the settings.
 */
import type { ReactNode } from 'react'
import type { ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { TextInput } from '../../kit/forms/TextInput'
import { DeleteIcon } from '../../kit/icons'
import { askConfirm, patchProvider } from '../../state'
import { EnabledSwitch } from './EnabledSwitch'
import { removeProvider } from './edit-providers'
import { ProviderAvatar } from './ProviderAvatar'
import './ProviderEditor.css'

interface ProviderFrameProps {
  provider: ProviderEntry
  /** What the user is told before the service is removed. */
  removal: string
  /**
   * Awaited once the user has agreed and before the entry goes. If it rejects, removeProvider
   * isn't reached and the service stays in the list.
   */
  beforeRemoval?(): Promise<unknown>
  children: ReactNode
}

/** What the editors of all services have: the name and the switch above, the way to remove it below. */
export function ProviderFrame({ provider, removal, beforeRemoval, children }: ProviderFrameProps) {
  // Taken out at render, so a removal that has waited for the dialog still acts on the service
  // that the question named.
  const { id, name } = provider
  const askToRemove = async () => {
    const title = translate('删除「{0}」？', name)
    // A refusal ends it here, before beforeRemoval has run or the settings have changed.
    if (!(await askConfirm({ title, message: removal, okText: translate('删除'), danger: true }))) return
    await beforeRemoval?.()
    removeProvider(id)
  }
  return (
    <div className="provider-editor">
      <header className="provider-head">
        <ProviderAvatar provider={provider} size={36} />
        <TextInput
          className="provider-name"
          aria-label={translate('名称')}
          value={name}
          spellCheck={false}
          onChange={value => patchProvider(id, { name: value })}
        />
        <EnabledSwitch provider={provider} />
      </header>
      {children}
      <Button variant="danger" size="sm" onClick={askToRemove}>
        <DeleteIcon />
        {translate('删除此服务')}
      </Button>
    </div>
  )
}
