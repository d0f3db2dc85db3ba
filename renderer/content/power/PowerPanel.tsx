/*
 * Shows the power mode of the open conversation, lets the user change it, and lists the limits
 * that follow from it. `PowerPanel` reads the settings, the model and the conversation's own mode
 * from the store and resolves them into one profile, parts of which the smaller components
 * display. Changes go out through `setPowerMode` and `setUltracode`, and the panel takes the new
 * state from the store again.
 */
import { useEffect, useId, useRef } from 'react'
import { formatTokenCount } from '../../../shared/models/context-window'
import { isLocalEndpoint } from '../../../shared/models/endpoints'
import { activeHelperModel } from '../../../shared/models/local-models'
import { resolveModelChoice } from '../../../shared/models/model-choice'
import {
  effectivePowerMode,
  type PowerMode,
  type ResolvedPower,
  resolvePowerProfile,
} from '../../../shared/settings/power'
import type { Settings } from '../../../shared/settings/settings'
import { formatCount, translate } from '../../../shared/texts/translate'
import { Switch } from '../../kit/forms/Switch'
import { SettingLabel } from '../../kit/forms/setting-label'
import { HelpIcon, LocalModelIcon } from '../../kit/icons'
import { Collapse } from '../../kit/motion/Collapse'
import { RollingText } from '../../kit/motion/RollingText'
import { useLingerValue } from '../../kit/motion/use-linger'
import {
  currentFolders,
  currentModelRef,
  currentPowerMode,
  hasWorkflows,
  isUltracodeOn,
  openSettings,
  setPowerMode,
  setUltracode,
  useStore,
} from '../../state'
import { contextSourceLabels, powerModeLabels } from './labels'
import { PowerModeSwitch } from './PowerModeSwitch'
import './PowerPanel.css'

/** How much the open conversation may spend, and what that means for its next message. */
export function PowerPanel() {
  const settings = useStore(state => state.settings)
  const modelRef = useStore(currentModelRef)
  // A conversation without a mode of its own gives `undefined`, the same value that is passed
  // below to ask for the default.
  const own = useStore(currentPowerMode) ?? undefined
  const inFolders = useStore(state => currentFolders(state).length > 0)
  const ultracode = useStore(isUltracodeOn)
  const title = useId()
  const choice = settings && resolveModelChoice(settings, modelRef)
  // Without settings or a usable model there is nothing to work out. The return has to stay below
  // the hooks, which React needs in the same order on every render.
  if (!choice) return null

  const { provider, model } = choice
  // From here on `power.mode` is the mode that counts; `own` may be undefined.
  const power = resolvePowerProfile(settings, own, provider, model)
  const local = isLocalEndpoint(provider.baseURL, provider.preset)
  // Offered only for models that aren't local, and when the profile allows agents. `|| ultracode`
  // keeps the row in view while the switch is on, even if the profile allows none, so that it can
  // still be turned off.
  const canWorkflow = hasWorkflows({ settings }) && !local && (power.agents > 0 || ultracode)
  return (
    <section className="power-panel">
      <header>
        <h4 id={title}>{translate('档位')}</h4>
        <span className="power-help" data-tip={translate(modeTips[power.mode])}>
          <HelpIcon />
        </span>
        <SettingLabel value={title}>
          <PowerModeSwitch value={power.mode} onChange={setPowerMode} />
        </SettingLabel>
      </header>
      <Collapse open={canWorkflow}>
        <UltracodeRow on={ultracode} />
      </Collapse>
      <Figures power={power} settings={settings} inFolders={inFolders} />
      <p className="power-window">
        {translate('模型窗口约 {0} tokens', formatTokenCount(power.window.tokens))}
        <span className="tag">{translate(contextSourceLabels[power.window.from])}</span>
      </p>
      <MixedModeChip model={activeHelperModel(settings, provider, power.mode)?.model.id} />
      <Reach own={power.own} fallback={effectivePowerMode(settings, undefined, provider)} local={local} />
      {local && power.mode === 'full' && (
        <p className="power-note">
          {translate('本地模型不花 token 钱，但全力档会更慢，能做多少受显卡和模型大小限制。')}
        </p>
      )}
    </section>
  )
}

/**
 * Kept untranslated, since the table is built once when the module loads; the panel translates the
 * tip as it draws.
 */
const modeTips: Record<PowerMode, string> = {
  full: '全力：上下文用到模型窗口约八成才整理，任务能走几百步，预算更高，还能派子智能体分头去做。适合长任务和难题，花费也更多。',
  save: '省 token：较早的对话早早整理成摘要，任务步数和预算都较克制。日常聊天够用，也最省钱。',
}

function UltracodeRow({ on }: { on: boolean }) {
  return (
    <div className="power-ultracode">
      <span>
        Ultracode
        <small>{translate('每个任务都先写一个工作流，派出许多子智能体来做；更费 token')}</small>
      </span>
      <Switch size="sm" aria-label="Ultracode" checked={on} onChange={setUltracode} />
    </div>
  )
}

interface FiguresProps {
  power: ResolvedPower
  settings: Settings
  inFolders: boolean
}

function Figures({ power, settings: { context, contextCount }, inFolders }: FiguresProps) {
  const { mode, compactAt, steps, workSteps, budget } = power
  // Holds the mode of the previous render, because the effect below writes it only after the new
  // one is on the page. Going from `full` to `save` therefore gives -1 and the figures roll the
  // other way; `save` to `full`, like the first render, gives 1.
  const before = useRef(mode)
  const way = mode === 'save' && before.current === 'full' ? -1 : 1
  useEffect(() => {
    before.current = mode
  }, [mode])

  // The first figure depends on how the context is kept: the size at which it is compacted, or
  // else the number of messages sent along. In folders `workSteps` is the limit instead of
  // `steps`, and a budget of 0 means that there is none.
  const figures = [
    context.mode === 'compact'
      ? [translate('整理门槛'), compact(compactAt)]
      : [translate('附带历史'), translate('{0} 条', contextCount)],
    [translate('最多步数'), String(inFolders ? workSteps : steps)],
    [translate('任务预算'), budget === 0 ? translate('不限') : compact(budget)],
  ]
  // The index serves as key on purpose: when the first figure changes its meaning, its place stays
  // the same and `RollingText` can roll from the old text to the new one.
  return (
    <dl className="power-figures">
      {figures.map(([label = '', text = ''], i) => (
        <div key={i}>
          <dt>{label}</dt>
          <dd>
            <RollingText text={text} dir={way} />
          </dd>
        </div>
      ))}
    </dl>
  )
}

/**
 * Given a string, `replace` removes only the first space.
 */
const compact = (count: number) => formatCount(count).replace(' ', '')

/** Whether the mode holds for this conversation alone, and the way back or to the default. */
function Reach({ own, fallback, local }: { own: boolean; fallback: PowerMode; local: boolean }) {
  // `fallback` was worked out without the conversation's own mode, so the first button hands back
  // what would hold by default. The differing keys make React build a new footer on a change, so
  // the button that had focus doesn't quietly turn into the other one.
  return own ? (
    <footer key="own">
      {translate('只对这个对话')}
      <button type="button" className="link-button" onClick={() => setPowerMode(fallback)}>
        {translate('恢复默认（{0}）', translate(powerModeLabels[fallback]))}
      </button>
    </footer>
  ) : (
    <footer key="default">
      {translate(local ? '本地模型的默认档位' : '默认档位')}
      <button type="button" className="link-button" onClick={() => openSettings('chat')}>
        {translate('修改默认')}
      </button>
    </footer>
  )
}

/** Names the local model that reads for this conversation, if one does. */
function MixedModeChip({ model }: { model?: string }) {
  // `open` follows `model` directly, while the name passes through `useLingerValue`, so the chip
  // needn't go blank while it closes.
  const shown = useLingerValue(model)
  return (
    <Collapse open={model !== undefined}>
      <p className="mixed-chip" data-tip={translate('本机模型读网页、写摘要，只把要点交给对话的模型')}>
        <LocalModelIcon />
        {translate('混合模式')}
        <code className="ell">{shown}</code>
      </p>
    </Collapse>
  )
}
