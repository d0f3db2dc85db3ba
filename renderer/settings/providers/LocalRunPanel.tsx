/*
 * Shows how Ollama's models use this computer and lets the user change it. The upper rows read the
 * local settings and write them back with patchSettings; the context length also has the running
 * models refitted. The last row doesn't come from settings: it asks over IPC which models are
 * loaded, at intervals and whenever a local change is announced, and can release them one by one.
 */
import { useCallback, useEffect, useState } from 'react'
import type { HardwareInfo, LoadedLocalModel } from '../../../shared/models/local-models'
import type { ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { ActionButton } from '../../content/ActionButton'
import { formatBytes } from '../../content/files/file-kinds'
import { keepAliveText } from '../../content/local/readiness'
import { StatusDot } from '../../content/local/StatusDot'
import { useLoaded } from '../../content/use-loaded'
import { everyWhileSeen } from '../../kit/every-while-seen'
import { Select } from '../../kit/forms/Select'
import { SettingRow } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { flushSettings, ipcClient, patchSettings } from '../../state'
import { useSettings } from '../use-settings'
import { LocalCardHead } from './LocalCardHead'

/**
 * A function and not a constant, so that translate runs when the panel is drawn and not once when
 * the module loads.
 */
const keepAliveChoices = () => [
  { value: '5m', label: translate('5 分钟（Ollama 默认）') },
  { value: '30m', label: translate('30 分钟') },
  { value: '2h', label: translate('2 小时') },
  { value: '-1', label: translate('一直保留，直到 Ollama 退出') },
]

/**
 * The values are token counts as text: 4K is '4096' and 128K is '131072'. '0' stands for automatic
 * and matches the default that the panel gives a missing ctx.
 */
const localContextChoices = () => [
  { value: '0', label: translate('自动') },
  ...[4, 8, 16, 32, 64, 128].map(k => ({ value: String(k * 1024), label: `${k}K` })),
]

/** How Ollama's models use this computer, and which of them do so now. */
export function LocalRunPanel({ provider }: { provider: ProviderEntry }) {
  // A missing preload counts as on, because the switch only tests for false.
  const { preload, ctx = 0, keepAlive } = useSettings(settings => settings.local)
  const hardware = useLoaded(ipcClient.hardware).value
  // Until the hardware is known, the hint does without the sentence about this computer.
  const contextHint = hardware
    ? translate('这台电脑：{0}。自动会按显存给每个模型留出尽量长、又不挤出显卡的上下文。', hardwareText(hardware))
    : translate('自动会按显存给每个模型留出尽量长、又不挤出显卡的上下文。')
  return (
    <section className="s-card">
      <LocalCardHead title={translate('在这台电脑上运行')} />
      <SettingRow
        label={translate('提前把模型放进显卡')}
        hint={translate('打开 Tavrin、切换模型或开始打字时就先加载，发送后不用再干等。')}
      >
        <Switch checked={preload !== false} onChange={on => patchSettings('local', { preload: on })} />
      </SettingRow>
      <SettingRow label={translate('上下文长度')} hint={contextHint}>
        <Select value={String(ctx)} options={localContextChoices()} onChange={chooseContext} />
      </SettingRow>
      <SettingRow
        label={translate('用完后在显卡里保留')}
        hint={translate('保留期间会一直占着显存；Ollama 自己默认只留 5 分钟。')}
      >
        <Select
          value={keepAlive}
          options={keepAliveChoices()}
          onChange={value => patchSettings('local', { keepAlive: value })}
        />
      </SettingRow>
      <SettingRow label={translate('现在在显卡里')} stack>
        <LoadedModels baseURL={provider.baseURL} preset={provider.preset} />
      </SettingRow>
    </section>
  )
}

/**
 * localRefit gets no value passed to it, so the new length is flushed to the settings first. If
 * the flush fails, the refit isn't asked for.
 */
function chooseContext(value: string): void {
  patchSettings('local', { ctx: Number(value) })
  flushSettings()
    .then(() => ipcClient.localRefit())
    .catch(() => {}) // a save that fails is told of, and tried again
}

/**
 * Only the first graphics card is named. With unified memory no card is named, even if one is
 * listed: the RAM is then given as the unified memory too.
 */
function hardwareText({ unified, gpus: [gpu], ramMB }: HardwareInfo): string {
  // Counts a megabyte as 1024² bytes: 8192 MB go to formatBytes as 8589934592.
  const size = (mb: number) => formatBytes(mb * 1024 ** 2)
  const card = gpu ? translate('{0} · {1} 显存', gpu.name, size(gpu.vramMB)) : translate('没有识别到独立显卡')
  return `${unified ? translate('统一内存 {0}', size(ramMB)) : card} · ${translate('{0} 内存', size(ramMB))}`
}

type Service = Pick<ProviderEntry, 'baseURL' | 'preset'>

function LoadedModels(service: Service) {
  const [models, askAgain] = useLoadedModels(service)
  // Nothing is drawn before the first answer, or the panel would briefly claim that Ollama isn't
  // running. Below, null and an empty list both lack a length; the list is truthy, which tells
  // "nothing loaded" from "no connection".
  if (models === undefined) return null
  if (!models?.length) {
    return (
      <p className="s-hint">{models ? translate('没有模型在显卡里') : translate('连不上 Ollama，它好像没有在运行')}</p>
    )
  }
  // The action ends only after the list has been asked for again, so the button's work covers the
  // refresh as well. A failed release isn't reported: the model simply stays in the list.
  const release = async (model: string) => {
    await ipcClient.localRelease({ ...service, model }).catch(() => {}) // the list shows whether it has gone
    await askAgain()
  }
  return (
    <ul className="local-list">
      {models.map(({ name, vram, expiresAt }) => (
        <li key={name}>
          <StatusDot state="ready" />
          <span className="ell" data-tip={name}>
            {name}
          </span>
          <small className="num">
            {vram > 0 && `${translate('{0} 显存', formatBytes(vram))} · `}
            {keepAliveText(expiresAt)}
          </small>
          <ActionButton action={() => release(name)}>{translate('释放')}</ActionButton>
        </li>
      ))}
    </ul>
  )
}

/** Undefined before the first answer; null when Ollama doesn't run. */
function useLoadedModels({ baseURL, preset }: Service) {
  const [models, setModels] = useState<LoadedLocalModel[] | null>()
  // Depends on the two strings and not on the service object, which is new with each render of the
  // parent and would restart the effect below every time. A failed request becomes null, so the
  // returned promise doesn't reject and callers need no catch.
  const ask = useCallback(
    () => ipcClient.localLoaded({ baseURL, preset }).then(setModels, () => setModels(null)),
    [baseURL, preset],
  )
  // When the address or preset changes, ask is a new function: the old timer and listener are
  // stopped, and the new service is asked at once.
  useEffect(() => {
    void ask()
    // Other programs load models too, and Ollama lets them go by itself.
    const stopAsking = everyWhileSeen(5000, ask)
    // Announced changes show without waiting for the next round of the timer.
    const stopListening = ipcClient.onLocalChanged(ask)
    return () => {
      stopAsking()
      stopListening()
    }
  }, [ask])
  return [models, ask] as const
}
