/*
 * Draws one offline model: a button to pick it, its name and details, and the actions that fit its
 * state. A model that is present can be used, a bare catalogue entry can only be downloaded, and a
 * running job replaces the size with its progress. Commands go to the main process by id, and the
 * row changes when new props arrive.
 */
import type { SpeechCatalogEntry, SpeechDownloadProgress, SpeechModel } from '../../../shared/speech/offline-models'
import { translate } from '../../../shared/texts/translate'
import { ActionButton } from '../../content/ActionButton'
import { formatBytes } from '../../content/files/file-kinds'
import { joinFacts } from '../../content/texts/join-facts'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { IconButton } from '../../kit/IconButton'
import { CheckIcon, CloseIcon, DeleteIcon, DownloadIcon } from '../../kit/icons'
import { ProgressBar } from '../../kit/ProgressBar'
import { askConfirm, ipcClient, showFailure } from '../../state'

interface SpeechModelRowProps {
  id: string
  /** One of the two is there, or both. */
  entry?: SpeechCatalogEntry
  model?: SpeechModel
  job?: SpeechDownloadProgress
  preparing: boolean
  selected: boolean
  onUse(): void
}

export function SpeechModelRow(props: SpeechModelRowProps) {
  const { entry, model, job, selected, onUse } = props
  const name = entry?.name ?? model?.name ?? ''
  // The selected id may be that of a model not downloaded yet, which must not be shown as in use.
  const inUse = selected && model !== undefined
  const size = model
    ? translate('已下载 · {0}', formatSizeMB(model.size))
    : translate('下载 {0}', formatSizeMB(entry?.download ?? 0))
  return (
    <li className={classNames('speech-model', inUse && 'on')}>
      <button
        type="button"
        className="speech-pick"
        aria-label={translate('使用「{0}」', name)}
        aria-pressed={inUse}
        disabled={!model || inUse}
        onClick={onUse}
      >
        {inUse && <CheckIcon weight="bold" />}
      </button>
      <div className="speech-text">
        <div className="speech-name">
          <span className="ell">{name}</span>
          {entry?.recommended && <span className="tag wait">{translate('推荐')}</span>}
          {model?.source === 'import' && <span className="tag">{translate('你的文件夹')}</span>}
        </div>
        <p>{entry?.desc ?? model?.dir}</p>
        {job ? <Progress job={job} /> : <p className="num">{size}</p>}
      </div>
      <div className="speech-actions">
        <Actions {...props} />
      </div>
    </li>
  )
}

/**
 * The order of the checks decides: preparing hides the cancel button even if there is a job, and a
 * job hides everything that concerns the finished model.
 */
function Actions({ id, model, job, preparing, selected, onUse }: SpeechModelRowProps) {
  const cancel = () => ipcClient.sttCancel(id).catch(showFailure)
  // Stops at the first "no": without a model or the user's consent, no removal is sent.
  const remove = async () => model && (await confirmRemoval(model)) && ipcClient.sttRemove(id).catch(showFailure)
  if (preparing) {
    return (
      <>
        <span className="spin" />
        {translate('正在准备…')}
      </>
    )
  }
  if (job) {
    return (
      <IconButton size="sm" tip={translate('取消下载')} onClick={cancel}>
        <CloseIcon />
      </IconButton>
    )
  }
  // The model in use offers no delete button; another has to be chosen first.
  if (model && selected) return translate('使用中')
  if (model) {
    return (
      <>
        <Button size="sm" onClick={onUse}>
          {translate('使用')}
        </Button>
        <IconButton size="sm" tip={translate('删除')} of={model.name} onClick={remove}>
          <DeleteIcon />
        </IconButton>
      </>
    )
  }
  return (
    <ActionButton icon={<DownloadIcon />} action={() => ipcClient.sttDownload(id)}>
      {translate('下载')}
    </ActionButton>
  )
}

/**
 * The two sources need different warnings: removing an imported model leaves its files alone,
 * while a downloaded one is erased from the disk.
 */
function confirmRemoval({ name, source }: SpeechModel): Promise<boolean> {
  return askConfirm({
    title: translate('删除「{0}」？', name),
    message:
      source === 'import'
        ? translate('只是不再在这里列出，文件夹里的文件不会动。')
        : translate('模型文件会从这台电脑上删掉，需要时可以再下载。'),
    okText: translate('删除'),
    danger: true,
  })
}

function Progress({ job: { phase, received, total, rate, from } }: { job: SpeechDownloadProgress }) {
  // An unknown total of 0 is replaced by 1 to avoid dividing by zero, and the cap holds the result
  // at 100. For example, 30 MB of 120 MB gives 25.
  const percent = Math.min(100, Math.round((received / (total || 1)) * 100))
  // Rate and origin may be missing, in which case their places hold false or undefined for
  // joinFacts.
  const texts = {
    probe: [translate('正在找最快的下载地址…')],
    download: [
      `${percent}%`,
      `${formatBytes(received)} / ${formatBytes(total)}`,
      rate !== undefined && `${formatBytes(Math.round(rate))}/s`,
      from && translate('来自 {0}', from),
    ],
    extract: [translate('正在解压…')],
  }
  // Only the download has a measurable share; the other phases give the bar no value.
  return (
    <>
      <ProgressBar done={phase === 'download' ? percent / 100 : undefined} />
      <p className="num">{joinFacts(...texts[phase])}</p>
    </>
  )
}

/** A size in powers of ten, as download pages count. */
function formatSizeMB(bytes: number): string {
  // The unit is chosen before rounding: 1,240,000,000 bytes give "1.2 GB", but 999,600,000 give
  // "1000 MB".
  return bytes >= 1e9 ? `${(bytes / 1e9).toFixed(1)} GB` : `${Math.round(bytes / 1e6)} MB`
}
