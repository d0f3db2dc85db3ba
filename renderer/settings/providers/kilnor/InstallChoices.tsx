/*
 * Gathers what is chosen before the local engine is installed or moved to another size, and starts
 * the install. The folder comes first: useCheck asks about it, and the answer brings the problems,
 * the recommended size and the numbers for the plan. planInstall turns size, check and state into
 * the note, the space and the question to confirm, and without a plan the button stays disabled.
 * The folder, size, context and images are local state until the install begins, while the
 * download source goes straight to the settings.
 */
import { useEffect, useState } from 'react'
import {
  findQuantization,
  type KilnorCheckResult,
  type KilnorState,
  kilnorSourceOf,
} from '../../../../shared/models/kilnor'
import { translate } from '../../../../shared/texts/translate'
import { ActionButton } from '../../../content/ActionButton'
import { useLoaded } from '../../../content/use-loaded'
import { Button } from '../../../kit/Button'
import { classNames } from '../../../kit/class-names'
import { Select } from '../../../kit/forms/Select'
import { SettingRow } from '../../../kit/forms/SettingRow'
import { Switch } from '../../../kit/forms/Switch'
import { ErrorIcon } from '../../../kit/icons'
import { askConfirm, ipcClient, patchSettings, showFailure } from '../../../state'
import { useSettings } from '../../use-settings'
import { LocalCardHead } from '../LocalCardHead'
import { startInstall } from './actions'
import { Callout } from './Callout'
import { type InstallPlan, planInstall } from './install-plan'
import { RefusalRemovalToggle } from './RefusalRemovalToggle'
import { SizeList } from './SizeList'
import { hardwareSummary } from './texts'

/** What this computer offers, and all that is chosen before an install. It begins with the choices of the last one. */
export function InstallChoices({ state }: { state: KilnorState }) {
  // Undefined without an earlier job, so each choice below has a fallback of its own.
  const last = state.job?.options
  const storedRoot = useSettings(settings => settings.kilnor?.root)
  // The engine's present folder wins over that of the last job, and that one over the stored one.
  // If there is none, the check is asked without a folder and its answer supplies the root.
  const [folder, setFolder] = useState(state.root ?? last?.root ?? storedRoot)
  // Undefined means that nothing was chosen, so the size follows the recommendation of the check
  // until the user picks one.
  const [model, setModel] = useState(last?.model ?? state.model)
  // 0 stands for the recommended length and is left out of the install options.
  const [context, setContext] = useState(last?.context ?? 0)
  // Falls back only when there is no earlier answer; a false from the last install stays false.
  const [images, setImages] = useState(last?.images ?? true)
  const check = useCheck(folder)
  const root = folder || check?.root
  const size = findQuantization(model ?? check?.recommended)
  // While a new folder is being checked, check still holds the answer for the old one. After a
  // change from A to B its root is A, so there is no plan and the button is disabled until the
  // answer for B has come. Without this comparison the plan would use the space of the wrong
  // folder.
  const plan = size && check && check.root === root ? planInstall(size, check, state) : undefined

  const install = async () => {
    // The question comes from the plan, so the user agrees to just what was worked out for this
    // size and folder.
    if (!size || !root || !plan || !(await askConfirm(plan.question))) return
    // For 64K the options get a context of 65536; for 0 the spread of false adds no field at all.
    startInstall({ root, model: size.model, family: size.family, images, ...(context > 0 && { context }) })
  }
  return (
    <section className="s-card">
      <LocalCardHead
        title={translate('这台电脑')}
        detail={check ? hardwareSummary(check) : <span className="spin" />}
      />
      {check?.problems.map(({ text, blocking }) => (
        <Callout key={text} kind={blocking ? 'error' : 'warning'} text={text} />
      ))}
      <SizeList state={state} check={check} chosen={size} onChoose={setModel} />
      <ContextRow tokens={context} onChange={setContext} />
      <SettingRow label={translate('能看图片')} hint={translate('多下载约 1 GB，每张图占约 1000 个 token')}>
        <Switch checked={images} onChange={setImages} />
      </SettingRow>
      {size && <RefusalRemovalToggle size={size} />}
      <SourceRow />
      <FolderRow root={root} space={plan?.space} onPick={state.installed ? undefined : setFolder} />
      <footer className="s-row kilnor-go">
        <p className="s-hint">{plan?.note}</p>
        <Button variant="primary" disabled={!plan?.possible} onClick={install}>
          {(plan?.switching ?? state.installed) ? translate('换成这个大小') : translate('安装')}
        </Button>
      </footer>
    </section>
  )
}

/** The last answer stays until that for a new folder has come. */
function useCheck(folder: string | undefined): KilnorCheckResult | undefined {
  const { value, error } = useLoaded(() => ipcClient.kilnorCheck(folder), folder)
  // Reporting belongs in an effect, not in the render. With the error as its dependency, the same
  // one isn't reported again each time the card renders.
  useEffect(() => {
    if (error) showFailure(error)
  }, [error])
  return value
}

function ContextRow({ tokens, onChange }: { tokens: number; onChange(tokens: number): void }) {
  // The select works with text, so 32K has the value 「32768」 and 256K 「262144」, which onChange
  // turns back into numbers.
  const choices = [
    { value: '0', label: translate('推荐（按这台电脑定）') },
    ...[32, 64, 128, 256].map(k => ({ value: String(k * 1024), label: `${k}K` })),
  ]
  return (
    <SettingRow
      label={translate('上下文长度')}
      hint={translate('一次能读多少。越长越占显存，留给常用专家的位置越少；推荐的是 Kilnor 按显卡和内存算的')}
    >
      <Select value={String(tokens)} options={choices} onChange={value => onChange(Number(value))} />
    </SettingRow>
  )
}

/**
 * Takes effect as soon as it is chosen, whether or not an install follows, which is why it isn't
 * among the options handed to startInstall.
 */
function SourceRow() {
  const source = useSettings(settings => kilnorSourceOf(settings.kilnor?.source))
  return (
    <SettingRow
      label={translate('从哪里下载模型')}
      hint={translate(
        '自动：先试一下 Hugging Face、hf-mirror 和 ModelScope 哪里快，同一个文件开几条连接一起下，下完核对校验值',
      )}
    >
      <Select
        value={source}
        options={[
          { value: 'fastest', label: translate('自动（哪里快用哪里）') },
          { value: 'huggingface', label: 'Hugging Face' },
          { value: 'modelscope', label: translate('ModelScope（国内）') },
        ]}
        onChange={value => patchSettings('kilnor', { source: value })}
      />
    </SettingRow>
  )
}

interface FolderRowProps {
  root: string | undefined
  space: InstallPlan['space']
  /** Absent: an installed engine keeps its folder. */
  onPick?(folder: string): void
}

function FolderRow({ root, space, onPick }: FolderRowProps) {
  const pick = async () => {
    const folder = await ipcClient.kilnorPick(root)
    // Without a picked folder the present one stays. With one, the new folder starts another
    // check, and the plan is gone until that has answered.
    if (folder) onPick?.(folder)
  }
  // The root is unknown until the first check has answered, unless a folder was known before; the
  // dots fill that time.
  const label = (
    <span className="kilnor-folder">
      {translate('放在')}
      <code className="ell" data-tip={root}>
        {root ?? '…'}
      </code>
    </span>
  )
  // The space belongs to the plan, so this hint is absent while there is no plan, rather than
  // showing the numbers of another folder.
  const hint = space && (
    <span className={classNames('kilnor-space', space.bad && 'bad')}>
      {space.bad && <ErrorIcon weight="fill" />}
      {space.text}
    </span>
  )
  return (
    <SettingRow label={label} hint={hint}>
      {onPick && <ActionButton action={pick}>{translate('更改')}</ActionButton>}
    </SettingRow>
  )
}
