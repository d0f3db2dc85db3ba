import type { ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { Switch } from '../../kit/forms/Switch'
import { patchProvider } from '../../state'

/** Switches a service on and off, in the head of its editor. */
export function EnabledSwitch({ provider: { id, enabled } }: { provider: ProviderEntry }) {
  return (
    <>
      <span>{enabled ? translate('已启用') : translate('已停用')}</span>
      <Switch checked={enabled} aria-label={translate('已启用')} onChange={on => patchProvider(id, { enabled: on })} />
    </>
  )
}
