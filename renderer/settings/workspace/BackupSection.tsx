/*
 * Shows how many files the backups hold and how much room they take, and offers to open their
 * folder or to clear them. The figures come through `useLoaded`, and clearing loads them again, so
 * the row follows what is on disk.
 */
import { translate } from '../../../shared/texts/translate'
import { ActionButton } from '../../content/ActionButton'
import { formatBytes } from '../../content/files/file-kinds'
import { useLoaded } from '../../content/use-loaded'
import { Button } from '../../kit/Button'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { DeleteIcon, FolderIcon } from '../../kit/icons'
import { ipcClient, showToast } from '../../state'

/** What undoing rests on, and how much room it takes. */
export function BackupSection() {
  // Until `info` is there, the size reads "…", the hint is a blank and clearing is disabled. A
  // loaded count of 0 disables it as well, since there is nothing to clear.
  const { value: info, reload } = useLoaded(ipcClient.backupInfo)

  const question = {
    title: translate('清空备份？'),
    message: translate('清空后，之前的改动就不能再撤销，也不能再回到之前了。'),
    okText: translate('清空'),
    danger: true,
  }
  // Reloading and the message wait for `clearBackups`. If it rejects, neither runs, so success is
  // not told for a clearing that failed.
  const clear = async () => {
    await ipcClient.clearBackups()
    reload()
    showToast(translate('备份已清空'), 'success')
  }
  return (
    <SettingsSection
      title={translate('备份')}
      desc={translate(
        '模型修改、覆盖或删除文件之前，会先把原来的版本复制到这里：改动卡片上的「撤销」和「回到之前」（在输入框里连按两下 Esc）都是用它恢复的。删除的文件同时进回收站。只保留最近 30 个有改动的日子的备份。',
      )}
    >
      <SettingRow label={translate('备份占用')} hint={info ? translate('{0} 个文件', info.count) : ' '}>
        <span className="slider-value">{info ? formatBytes(info.size) : '…'}</span>
        <Button size="sm" onClick={() => void ipcClient.reveal('backups')}>
          <FolderIcon />
          {translate('打开')}
        </Button>
        <ActionButton icon={<DeleteIcon />} disabled={!info?.count} question={question} action={clear}>
          {translate('清空')}
        </ActionButton>
      </SettingRow>
    </SettingsSection>
  )
}
