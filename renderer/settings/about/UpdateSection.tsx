/*
 * Turns the update state in the store into a status line, one fitting action, a progress bar and
 * release notes. The phase decides nearly everything: wordsOf picks the text, Action the button,
 * and shareOf feeds both the bar and the percentage so that they agree. Nothing is kept locally;
 * buttons start work elsewhere, and its outcome shows once the store changes.
 */
import { translate } from '../../../shared/texts/translate'
import type { UpdateState } from '../../../shared/updates'
import { formatBytes } from '../../content/files/file-kinds'
import { formatHourMinute } from '../../content/texts/time-labels'
import { Button } from '../../kit/Button'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { Collapse } from '../../kit/motion/Collapse'
import { ProgressBar } from '../../kit/ProgressBar'
import { checkForUpdate, installUpdateAndRestart, ipcClient, patchSettings, useStore } from '../../state'

/** How it stands with newer versions, and what they bring. */
export function UpdateSection() {
  const running = useStore(state => state.info?.version ?? '')
  // Until the store has an update state, an idle one is made from the running version, so the row
  // can already offer a check.
  const update: UpdateState = useStore(state => state.update) ?? { phase: 'idle', current: running }
  const updated = useStore(state => state.lastUpdatedNote)
  // Only an explicit false turns it off, so it counts as on while the settings are not loaded.
  const auto = useStore(state => state.settings?.update.auto !== false)
  const { phase, current, version = '', notes, fromSource } = update
  const [label, hint] = wordsOf(update, auto)
  const sourceHint = translate('从源码运行：git pull 之后再 npm start')
  // Notes on the coming version and on the last update have separate sources, so both can be shown
  // at once.
  return (
    <SettingsSection title={translate('更新')}>
      <div className="update-status">
        <SettingRow label={<span role="status">{label}</span>} hint={hint}>
          {phase !== 'downloading' && <Action {...update} />}
        </SettingRow>
        <Collapse open={phase === 'downloading'}>
          <ProgressBar done={shareOf(update)} />
        </Collapse>
      </div>
      {(phase === 'ready' || phase === 'available') && (
        <Notes title={translate('{0} 的新内容', version)} text={notes} />
      )}
      {updated && <Notes title={translate('这次更新（{0} → {1}）', updated.from, current)} text={updated.notes} />}
      {fromSource ? (
        <SettingRow label={sourceHint} />
      ) : (
        <SettingRow label={translate('自动更新')} hint={translate('在后台下载新版本，重启或退出时装好。')}>
          <Switch checked={auto} onChange={on => patchSettings('update', { auto: on })} />
        </SettingRow>
      )}
    </SettingsSection>
  )
}

/**
 * Not rendered while downloading, when there is nothing to press. The phases that have a step of
 * their own come first, and the rest fall through to the check button.
 */
function Action({ phase, fromSource, page }: UpdateState) {
  if (phase === 'ready') {
    return (
      <Button variant="primary" size="sm" onClick={() => void installUpdateAndRestart()}>
        {translate('重启更新')}
      </Button>
    )
  }
  // Without a page to open, or when run from source, an available version still gets only the
  // check button.
  if (phase === 'available' && page && !fromSource) {
    return (
      <Button size="sm" onClick={() => void ipcClient.updatePage()}>
        {translate('去下载')}
      </Button>
    )
  }
  return (
    <Button size="sm" loading={phase === 'checking'} onClick={checkForUpdate}>
      {translate('检查更新')}
    </Button>
  )
}

function Notes({ title, text }: { title: string; text: string | undefined }) {
  if (!text) return null
  return (
    <SettingRow stack label={title}>
      <p className="update-notes">{text}</p>
    </SettingRow>
  )
}

/**
 * Between 0 and 1: 3 MB of 12 MB gives 0.25. An unknown or zero total gives 0 instead of dividing
 * by it, and the cap keeps the bar within its length if more arrives than announced.
 */
const shareOf = ({ received = 0, total }: UpdateState) => (total ? Math.min(1, received / total) : 0)

/**
 * Returns the label and an optional hint below it; auto matters only once an update is ready.
 */
function wordsOf(update: UpdateState, auto: boolean): [label: string, hint?: string] {
  const { phase, current, version = '', error, checkedAt, received = 0, total = 0 } = update
  // An error can accompany the idle and checking phases too, where it tells of an earlier check;
  // in the error phase it is shown without this wording.
  const lastFailure = error && translate('上次没能检查：{0}', error)
  switch (phase) {
    case 'idle':
      return [translate('当前版本 {0}', current), lastFailure]
    case 'checking':
      return [translate('正在检查更新…'), lastFailure]
    case 'latest': {
      // Without a time of the last check, the hint is left out.
      const time = checkedAt && formatHourMinute(checkedAt)
      return [translate('已是最新版本'), time ? translate('上次检查：{0}', time) : undefined]
    }
    case 'downloading': {
      const sizes = `${formatBytes(received)} / ${formatBytes(total)}`
      return [translate('正在下载 {0}', version), `${Math.round(shareOf(update) * 100)}% · ${sizes}`]
    }
    case 'ready': {
      // Each variant is one complete text, since translate looks up the whole and not its parts.
      const ways = auto ? '重启 Tavrin 就能用上；不重启的话，下次退出时会自动装好。' : '重启 Tavrin 就能用上。'
      return [translate('{0} 已下载好', version), translate(ways)]
    }
    case 'available':
      return [
        translate('有新版本 {0}', version),
        update.fromSource ? undefined : translate('这台电脑上需要手动下载安装。'),
      ]
    case 'error':
      return [translate('更新没有成功'), error]
  }
}
