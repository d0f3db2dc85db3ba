/*
 * Puts together the power settings: the default modes, the mixed mode and the values behind each
 * mode. The sections pass nothing to each other and meet in the stored settings. The mode being
 * looked at in the last section is local state, so browsing it changes no default.
 */
import { useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import { PowerModeSwitch } from '../../content/power/PowerModeSwitch'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { patchSettings } from '../../state'
import { useSettings } from '../use-settings'
import { knobRows } from './knobs'
import { MixedModeSection } from './MixedModeSection'
import { PowerKnobRow } from './PowerKnobRow'
import './power-settings.css'

/** How much a task may spend: the modes that new conversations start in, and what each mode means. */
export function PowerSettingsSection() {
  return (
    <>
      <DefaultModes />
      <MixedModeSection />
      <ModeValues />
    </>
  )
}

function DefaultModes() {
  const { mode, local } = useSettings(settings => settings.power)
  return (
    <SettingsSection
      title={translate('档位')}
      desc={translate(
        '「省 token」把花费控制得紧一些；「全力」放开上下文、步数和预算，适合长任务和难题。每个对话还可以在输入框旁的思考强度里单独切换。',
      )}
    >
      <SettingRow label={translate('默认档位')} hint={translate('新对话用联网的模型服务时用这个档位')}>
        <PowerModeSwitch value={mode} onChange={value => patchSettings('power', { mode: value })} />
      </SettingRow>
      <SettingRow
        label={translate('本地模型')}
        hint={translate(
          '用本机模型（Ollama 等）时的默认档位。本地模型不花 token 钱，但全力档会更慢，受显卡和模型大小限制',
        )}
      >
        <PowerModeSwitch value={local} onChange={value => patchSettings('power', { local: value })} />
      </SettingRow>
    </SettingsSection>
  )
}

function ModeValues() {
  // The stored mode is just the starting point: useState ignores its argument after the first
  // render, so changing the default above does not move this view.
  const [mode, setMode] = useState(useSettings(settings => settings.power.mode))
  const compacts = useSettings(settings => settings.context.mode === 'compact')
  // The threshold for compacting means something in the 'compact' context mode alone; hiding its
  // row leaves the value stored.
  const rows = knobRows.filter(({ knob }) => knob !== 'compactAt' || compacts)
  // The row keys contain the mode, so switching it mounts fresh rows and no state is carried over
  // from the other mode.
  return (
    <SettingsSection title={translate('各档的数值')} desc={translate('档位决定这些值的默认值，每一项都可以单独改。')}>
      <SettingRow label={translate('查看哪一档')} hint={translate('下面显示这一档的数值，改动只影响这一档')}>
        <PowerModeSwitch value={mode} onChange={setMode} />
      </SettingRow>
      {rows.map(row => (
        <PowerKnobRow key={mode + row.knob} row={row} mode={mode} />
      ))}
    </SettingsSection>
  )
}
