/*
 * Lets the user turn the removal of refusals on or off, and says in the hint why that may not be
 * possible. If an update button is handed in, it takes the place of the switch; otherwise the
 * switch saves the setting directly.
 */
import type { ReactNode } from 'react'
import { hasSpeedProjection, type KilnorSize } from '../../../../shared/models/kilnor'
import { translate } from '../../../../shared/texts/translate'
import { SettingRow } from '../../../kit/forms/SettingRow'
import { Switch } from '../../../kit/forms/Switch'
import { patchSettings } from '../../../state'
import { useSettings } from '../../use-settings'
import { quantizationLabel } from './texts'

interface RefusalRemovalToggleProps {
  size: KilnorSize
  /** For an engine that was set up without the vector: the button that brings it. */
  update?: ReactNode
}

export function RefusalRemovalToggle({ size, update }: RefusalRemovalToggleProps) {
  const on = useSettings(settings => settings.kilnor?.uncensored === true)
  const supported = hasSpeedProjection(size.family)
  const label = <span className={supported && !update ? undefined : 'kilnor-dim'}>{translate('去掉拒答（实验）')}</span>
  // A saved `true` stays in the settings while the family doesn't support it: the switch only
  // shows as off, and is on again after a return to a supported size.
  return (
    <SettingRow label={label} hint={hintFor(size, !update)}>
      {update || (
        <Switch
          checked={on && supported}
          disabled={!supported}
          onChange={uncensored => patchSettings('kilnor', { uncensored })}
        />
      )}
    </SettingRow>
  )
}

/**
 * The family is tested first, as an update can't help where the vector doesn't apply.
 */
function hintFor(size: KilnorSize, hasVector: boolean): string {
  if (!hasSpeedProjection(size.family)) {
    return translate(
      '这个向量是照原版模型做的，只对原版的四个大小和 Coder 有效；Kilnor 没在 {0}上测过，不让开',
      quantizationLabel(size),
    )
  }
  if (!hasVector) return translate('这次装的 Kilnor 没带上它，更新一次就有（模型不重新下载）')
  return translate(
    'Kilnor 自带的控制向量（experimental speed projection）：模型基本不再拒绝请求，平常的回答也会略有变化。本该拒绝的也不再拒绝，内容由你负责。只影响 Kilnor 的模型，随时可关',
  )
}
