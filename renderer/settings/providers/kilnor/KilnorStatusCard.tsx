/*
 * Shows an installed engine: its facts, its phase with the buttons that suit it, what went wrong,
 * and the settings and files that belong to it. Everything is derived from the state handed in,
 * and the buttons call the main process or save a setting without changing that state here. A job
 * that broke off is reported in one place only: `job.update` sends it either to the update
 * callouts or to the one about an unfinished change of size.
 */
import {
  findQuantization,
  type KilnorInstallJob,
  type KilnorSizeOnDisk,
  type KilnorState,
} from '../../../../shared/models/kilnor'
import { translate } from '../../../../shared/texts/translate'
import { ActionButton } from '../../../content/ActionButton'
import { areRefusalsRemoved, kilnorReadiness, loadSeconds } from '../../../content/local/readiness'
import { StatusDot } from '../../../content/local/StatusDot'
import { useClock } from '../../../content/texts/clock'
import { joinFacts } from '../../../content/texts/join-facts'
import { Button } from '../../../kit/Button'
import { classNames } from '../../../kit/class-names'
import { Select } from '../../../kit/forms/Select'
import { SettingRow } from '../../../kit/forms/SettingRow'
import { type ConfirmQuestion, ipcClient, patchSettings } from '../../../state'
import { useSettings } from '../../use-settings'
import { LocalCardHead } from '../LocalCardHead'
import { reveal, startInstall } from './actions'
import { Callout } from './Callout'
import { RefusalRemovalToggle } from './RefusalRemovalToggle'
import { kilnorModelName } from './texts'

/**
 * A function and not a constant, so that the labels are translated when the card is drawn and not
 * once when the module loads. The values are minutes as text, with 0 for a model that stays
 * loaded; saving turns them back into numbers.
 */
const kilnorUnloadChoices = () => [
  { value: '10', label: translate('10 分钟') },
  { value: '30', label: translate('30 分钟') },
  { value: '60', label: translate('1 小时') },
  { value: '0', label: translate('不卸载') },
]

/** The installed engine: how it stands, and what can be done with it. */
export function KilnorStatusCard({ state, onChangeSize }: { state: KilnorState; onChangeSize(): void }) {
  // With `||` in place of `??`, a saved 0, the choice not to unload, would turn into 30.
  const idleMin = useSettings(settings => settings.kilnor?.idleMin ?? 30)
  const uncensored = useSettings(settings => areRefusalsRemoved(state, settings))
  // A model that isn't among the known sizes gives nothing here; the card then falls back to a
  // plain title and leaves out the toggle, which needs a size.
  const size = findQuantization(state.model)
  return (
    <section className="s-card">
      <LocalCardHead title={size ? kilnorModelName(size) : 'Kilnor'} detail={factsOf(state, uncensored)} />
      <StatusLine state={state} />
      <Trouble state={state} />
      {state.job && <UnfinishedChange job={state.job} />}
      <UpdateNews state={state} />
      <SettingRow
        label={translate('闲置多久后卸载模型')}
        hint={translate('卸载后内存和显存还给别的程序，下次用要重新加载（几十秒）。下次启动 Kilnor 时生效')}
      >
        <Select
          value={String(idleMin)}
          options={kilnorUnloadChoices()}
          onChange={minutes => patchSettings('kilnor', { idleMin: Number(minutes) })}
        />
      </SettingRow>
      {size && <RefusalRemovalToggle size={size} update={state.projection === 'missing' && <UpdateButton />} />}
      {state.others && <OtherSizes sizes={state.others} />}
      <footer className="s-row kilnor-links">
        <button type="button" className="link-button" onClick={() => reveal('folder')}>
          {translate('打开文件夹')}
        </button>
        <button type="button" className="link-button" onClick={() => reveal('log')}>
          {translate('运行日志')}
        </button>
        <button type="button" className="link-button" onClick={onChangeSize}>
          {translate('换一个大小')}
        </button>
      </footer>
    </section>
  )
}

/**
 * Context and images are compared with `undefined` because they may be unknown, and `images:
 * false` is a fact worth showing too. The context is given in units of 1024, so 65,536 reads as
 * 64K.
 */
function factsOf({ context, images, version, port, own }: KilnorState, uncensored: boolean): string {
  return joinFacts(
    context !== undefined && translate('上下文 {0}', `${Math.round(context / 1024)}K`),
    images !== undefined && (images ? translate('能看图片') : translate('不看图片')),
    version && translate('版本 {0}', version),
    `127.0.0.1:${port}`,
    own && translate('你自己启动的，Tavrin 不会关掉它'),
    uncensored && translate('已去掉拒答'),
  )
}

/**
 * The two main buttons carry different keys, so React mounts a new one when the phase changes and
 * no inner state of the old button passes to the other. Loading is also offered for a stopped or
 * failed engine. Stopping is offered only for a running one that the user didn't start on their
 * own.
 */
function StatusLine({ state }: { state: KilnorState }) {
  const { phase, own } = state
  const busy = phase === 'starting' || phase === 'loading'
  // Only starting and loading count seconds, so the clock is asked to run for these phases alone.
  const now = useClock(busy)
  return (
    <div className="s-row">
      <p className={classNames('s-row-text kilnor-status num', phase === 'error' && 'bad')}>
        <StatusDot state={kilnorReadiness[phase]} />
        {statusText(state, now)}
      </p>
      <div className="kilnor-buttons">
        {phase === 'ready' ? (
          <ActionButton key="unload" action={() => ipcClient.kilnorUnload()}>
            {translate('卸载模型')}
          </ActionButton>
        ) : (
          <ActionButton key="load" loading={busy} action={() => ipcClient.kilnorLoad()}>
            {translate('现在加载')}
          </ActionButton>
        )}
        {(phase === 'ready' || phase === 'idle') && !own && (
          <ActionButton action={() => ipcClient.kilnorStop()}>{translate('关掉 Kilnor')}</ActionButton>
        )}
      </div>
    </div>
  )
}

function statusText({ phase, error, loadingSince, lastLoadMs }: KilnorState, now: number): string {
  // A missing start counts as now and gives 0. The lower bound covers a clock reading that is a
  // little older than the start; 4,700 milliseconds read as 4 seconds.
  const seconds = Math.max(0, Math.floor((now - (loadingSince ?? now)) / 1000))
  const lastTime = lastLoadMs ? translate('（上次 {0} 秒）', loadSeconds(lastLoadMs)) : ''
  const texts: Partial<Record<typeof phase, string>> = {
    ready: translate('已加载，随时可以回答'),
    starting: translate('正在启动… {0} 秒', seconds) + lastTime,
    loading: translate('正在加载模型… {0} 秒', seconds) + lastTime,
    idle: translate('在运行，模型没有加载：发送时会先加载'),
    error: error ?? translate('Kilnor 出错了'),
  }
  // Phases without a text of their own, such as `stopped`, end up here.
  return texts[phase] ?? translate('没有运行：用它的模型时会自动启动')
}

/**
 * A problem with the path goes before a failed load, and only one of them is shown. The load error
 * appears just while the engine is idle or stopped, so it disappears as soon as a new attempt
 * starts or the model is ready.
 */
function Trouble({ state: { pathProblem, loadError, phase } }: { state: KilnorState }) {
  if (pathProblem) return <Callout kind="warning" text={pathProblem} />
  if (!loadError || (phase !== 'idle' && phase !== 'stopped')) return null
  return <Callout kind="warning" text={translate('上次加载没有成功')} hint={loadError} />
}

/** Another size takes hours to download. Whoever comes back after that must not take the old one for the new. */
function UnfinishedChange({ job: { update, stopped, error, hint, options } }: { job: KilnorInstallJob }) {
  // A job without an error has finished or still runs, so there is nothing to take up again.
  if (update || !error) return null
  return (
    <Callout
      kind={stopped ? 'calm' : 'error'}
      text={joinFacts(kilnorModelName(options), translate(stopped ? '安装停下了' : '安装没有完成'))}
      hint={joinFacts(error, hint)}
    >
      <Button size="sm" onClick={() => startInstall(options)}>
        {translate(stopped ? '继续' : '再试一次')}
      </Button>
      {!stopped && <SetupLogButton />}
    </Callout>
  )
}

function SetupLogButton() {
  return (
    <Button size="sm" variant="ghost" onClick={() => reveal('setup-log')}>
      {translate('安装日志')}
    </Button>
  )
}

/**
 * Being stopped is tested before the error, since a stopped job can carry an error text as well
 * and would then look like a failure. Both cases return before the news of a version, because
 * their own button already starts the update.
 */
function UpdateNews({ state: { job, latest } }: { state: KilnorState }) {
  if (job?.update && job.stopped) {
    return (
      <Callout kind="calm" text={translate('更新停下了')}>
        <UpdateButton label={translate('继续')} />
      </Callout>
    )
  }
  if (job?.update && job.error) {
    return (
      <Callout kind="error" text={translate('更新没有完成：{0}', job.error)} hint={job.hint}>
        <UpdateButton label={translate('再试一次')} />
        <SetupLogButton />
      </Callout>
    )
  }
  // Reached when no update has broken off; without a newer version nothing is drawn.
  if (!latest) return null
  return (
    <Callout kind="news" text={translate('Kilnor 有新版本 {0}', latest)} hint={translate('模型文件不用重新下载')}>
      <UpdateButton />
    </Callout>
  )
}

function UpdateButton({ label = translate('现在更新') }: { label?: string }) {
  return <ActionButton action={() => ipcClient.kilnorUpdate()}>{label}</ActionButton>
}

function OtherSizes({ sizes }: { sizes: KilnorSizeOnDisk[] }) {
  return (
    <SettingRow
      label={translate('之前用过的大小')}
      hint={translate('它们的模型文件还在硬盘上，换回去时不用重新下载')}
      stack
    >
      <ul className="local-list">
        {sizes.map(size => (
          <li key={size.model}>
            <span className="ell">{kilnorModelName(size)}</span>
            <small className="num">{size.gb} GB</small>
            <ActionButton question={dropQuestion(size)} action={() => ipcClient.kilnorDrop(size.model, size.family)}>
              {translate('删掉')}
            </ActionButton>
          </li>
        ))}
      </ul>
    </SettingRow>
  )
}

/**
 * Gives the amount on disk, because that is both the space won and roughly what a later return to
 * this size has to download again.
 */
function dropQuestion(size: KilnorSizeOnDisk): ConfirmQuestion {
  return {
    title: translate('删掉 {0} 的模型文件？', kilnorModelName(size)),
    message: translate('会从硬盘上删掉约 {0} GB。以后想再用这个大小，要重新下载。', size.gb),
    okText: translate('删掉'),
    danger: true,
  }
}
