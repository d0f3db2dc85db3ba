/*
 * Shows the services as rows, with a menu below for adding one. The selection isn't kept here: a
 * click reports an id through onSelect, the page answers with a new selectedId, and that row gets
 * the class that GlideHighlight looks for. A pick in the menu goes up through onAdd in the same
 * way. The presets on offer are shared with the page, which draws its cards for a new user from
 * them.
 */
import { useState } from 'react'
import { findPreset, type ProviderPreset, providerPresets } from '../../../shared/models/provider-presets'
import type { ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { AddIcon } from '../../kit/icons'
import { MenuPopover } from '../../kit/layers/Menu'
import { GlideHighlight } from '../../kit/motion/GlideHighlight'
import { ProviderAvatar } from './ProviderAvatar'

/** The services that a user can add. */
export const offeredPresets = providerPresets.filter(({ auto }) => !auto)

/**
 * With a selectedId that no provider has, no row is marked. The page avoids this by passing the id
 * of the entry that it really shows, not the one last asked for.
 */
interface ProviderListProps {
  providers: ProviderEntry[]
  selectedId: string
  onSelect(id: string): void
  onAdd(preset: ProviderPreset): void
}

/**
 * Readiness is looked at only for an enabled service, as a lit or unlit dot. A disabled one shows
 * a word in place of the dot.
 */
export function ProviderList({ providers, selectedId, onSelect, onAdd }: ProviderListProps) {
  return (
    <div className="provider-list">
      <div className="provider-rows">
        {providers.map(provider => (
          <button
            key={provider.id}
            type="button"
            aria-current={provider.id === selectedId}
            className={classNames('provider-row', provider.id === selectedId && 'on')}
            onClick={() => onSelect(provider.id)}
          >
            <ProviderAvatar provider={provider} size={24} />
            <span className="provider-name">{wholeBrackets(provider.name)}</span>
            {provider.enabled ? (
              <i className={classNames('provider-dot', isReady(provider) && 'lit')} />
            ) : (
              <small>{translate('停用')}</small>
            )}
          </button>
        ))}
        <GlideHighlight item=".provider-row" active=".provider-row.on" />
      </div>
      <AddButton onAdd={onAdd} />
    </div>
  )
}

/** In a narrow list the line ends before 「（本机 125B）」, not within it. */
function wholeBrackets(name: string): string {
  // The match runs from the first opening bracket to the last closing one. In 「My GPU（本机 125B）」
  // the space before 125B becomes a no-break space, while the one after My stays an ordinary place
  // to break. A name without these full-width brackets comes back unchanged.
  return name.replace(/（.*）/, words => words.replaceAll(' ', '\u00a0'))
}

/** The service has its key, if it needs one, and a model to chat with. */
function isReady(provider: ProviderEntry): boolean {
  // Only a preset that says noKey excuses an empty key; an unknown preset gives undefined here and
  // so counts as needing one. With noKey and one enabled model out of three the dot is lit, with
  // all three off it isn't.
  const hasKey = provider.apiKey !== '' || findPreset(provider)?.noKey === true
  return hasKey && provider.models.some(({ enabled }) => enabled)
}

function AddButton({ onAdd }: Pick<ProviderListProps, 'onAdd'>) {
  const [open, setOpen] = useState(false)
  // Kept as state, not in a ref object: storing the element renders again, so the popover gets the
  // mounted button as its anchor. In the first render it is still null.
  const [button, setButton] = useState<HTMLButtonElement | null>(null)
  return (
    <>
      <Button ref={setButton} size="sm" aria-haspopup="menu" aria-expanded={open} onClick={() => setOpen(!open)}>
        <AddIcon />
        {translate('添加服务')}
      </Button>
      <MenuPopover
        anchor={button}
        open={open}
        placement="right-end"
        onClose={() => setOpen(false)}
        items={offeredPresets.map(preset => ({
          label: translate(preset.name),
          icon: <i className="preset-dot" style={{ '--c': preset.color }} />,
          onClick: () => onAdd(preset),
        }))}
      />
    </>
  )
}
