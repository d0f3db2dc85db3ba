/*
 * Lays out the settings for sub-agents, teams, workflows and the kinds of agent on one page. The
 * rows read the shared agent settings through useAgentSettings and write single fields back
 * through changeAgentSettings, without local copies. The number of agents at once is the
 * exception: it is worked out from the power modes and only shown here, with a link to the page
 * where it is changed.
 */
import { type PowerMode, resolvePowerProfile } from '../../../shared/settings/power'
import { translate } from '../../../shared/texts/translate'
import { ModelSelect } from '../../content/ModelSelect'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { openSettings, useStore } from '../../state'
import { changeAgentSettings, useAgentModels, useAgentSettings } from './agent-settings'
import { KindSections } from './KindSections'
import { WorkflowsSection } from './WorkflowsSection'
import './agent-settings.css'

/** How work is handed out, and to what kinds of agent. */
export function AgentsSettingsPage() {
  // Unset values have a meaning: depth counts as 3, and teams as allowed, since the switch below
  // is off only for an explicit false.
  const { depth = 3, teams } = useAgentSettings()
  return (
    <>
      <SettingsSection
        title={translate('子智能体@@many')}
        desc={translate(
          '复杂的任务里，模型可以派出子智能体分头去做：每个用自己的上下文，只把结论交回来。它们可以同时跑、放到后台、再派自己的子智能体，做完了还能接着给它发消息。和 Claude Code 的子智能体一样。',
        )}
      >
        <AtOnceRow />
        <SettingRow
          label={translate('最多几层')}
          hint={translate('子智能体还能再派自己的子智能体，最多到第几层（Claude Code 是 3 层）。1：只有主智能体能派')}
        >
          <SegmentedControl
            value={String(depth)}
            options={['1', '2', '3', '4', '5'].map(value => ({ value, label: value }))}
            onChange={value => changeAgentSettings({ depth: Number(value) })}
          />
        </SettingRow>
        <ModelRow />
      </SettingsSection>
      <SettingsSection
        title={translate('智能体团队')}
        desc={translate(
          '让模型组一个团队：几个长期在线的队友各自干活，互相发消息、共用一张任务清单；对话里的模型当领队，分派、协调、汇总。适合多角度调研、互相挑错的排查、按模块分头开发。每个队友有自己的上下文，比子智能体更费 token。和 Claude Code 的 agent teams 一样。',
        )}
      >
        <SettingRow
          label={translate('允许组建团队')}
          hint={translate(
            '开着时，你说「派三个队友……」「组个团队……」，模型就会这样做。任务面板里能看到每个队友在做什么、给它发消息、打断它，Ctrl+T 显示任务清单',
          )}
        >
          <Switch checked={teams !== false} onChange={on => changeAgentSettings({ teams: on })} />
        </SettingRow>
      </SettingsSection>
      <WorkflowsSection />
      <KindSections />
    </>
  )
}

/** The number belongs to the power modes, and is changed with them. */
function AtOnceRow() {
  const settings = useStore(state => state.settings)
  // Gives 0 until the settings are there. A 0 for 'save' also picks the hint that says no
  // sub-agents are sent out in that mode; with 4, say, the hint would name that number instead.
  const most = (mode: PowerMode) => (settings ? resolvePowerProfile(settings, mode, undefined, undefined).agents : 0)
  // Both numbers are passed for either hint, though the second text uses just {0}, the one for
  // 'full'.
  return (
    <SettingRow
      label={translate('同时最多几个')}
      hint={translate(
        most('save') > 0
          ? '全力 {0} 个，省 token {1} 个（Claude Code 默认 20 个）。在「对话 → 各档的数值」里改。超出的排队'
          : '全力 {0} 个，省 token 不派子智能体（Claude Code 默认 20 个）。在「对话 → 各档的数值」里改。超出的排队',
        most('full'),
        most('save'),
      )}
    >
      <button type="button" className="link-button" onClick={() => openSettings('chat')}>
        {translate('对话 → 各档的数值')}
      </button>
    </SettingRow>
  )
}

function ModelRow() {
  // A missing setting becomes null, the value for "same as the conversation"; picking a model
  // stores it for sub-agents that aren't given one elsewhere.
  const { model = null } = useAgentSettings()
  const choices = useAgentModels()
  return (
    <SettingRow
      label={translate('子智能体用的模型')}
      hint={translate(
        '默认和对话用同一个模型。也可以选一个更快、更便宜的；模型派它时也可以指定（比如「用 haiku」），自定义的子智能体可以写在文件里',
      )}
    >
      <ModelSelect
        value={model}
        usual={translate('和对话一样')}
        choices={choices}
        onChange={chosen => changeAgentSettings({ model: chosen })}
      />
    </SettingRow>
  )
}
