/*
 * Shows where the data is stored and how many conversations there are, and offers export, import
 * and deletion of all of them. The folder and the count come from the store, while the work itself
 * is done by functions from the state module. Export and import go through two small wrappers that
 * turn the outcome, including a failure, into a toast.
 */
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { DeleteIcon, DownloadIcon, FolderIcon, UploadIcon } from '../../kit/icons'
import {
  cleanIpcError,
  deleteAllConversations,
  exportConversations,
  importConversations,
  ipcClient,
  showToast,
  useStore,
} from '../../state'

/** Where the chats are kept, and how they move to another computer or go for good. */
export function DataSettingsPage() {
  // Undefined as long as the store has no info, in which case the path is simply left blank.
  const folder = useStore(state => state.info?.dataDir)
  // Taken from the list in the store and not from a result of import or delete, so the number
  // follows that list whenever it changes.
  const count = useStore(state => state.convs.length)
  return (
    <>
      <SettingsSection title={translate('存储')}>
        <SettingRow label={translate('数据位置')} hint={<span className="settings-path">{folder}</span>}>
          <Button size="sm" onClick={() => void ipcClient.openDataDir()}>
            <FolderIcon />
            {translate('打开')}
          </Button>
        </SettingRow>
        <SettingRow label={translate('对话数量')}>
          <span className="slider-value">{count}</span>
        </SettingRow>
      </SettingsSection>
      <SettingsSection title={translate('备份')}>
        <SettingRow
          label={translate('导出全部对话')}
          hint={translate('保存为 JSON 文件，可在其他设备导入。图片和其他附件不在里面')}
        >
          <Button size="sm" onClick={exportAll}>
            <DownloadIcon />
            {translate('导出')}
          </Button>
        </SettingRow>
        <SettingRow
          label={translate('导入对话')}
          hint={translate('从 Tavrin（或之前的 Orva、Zivel）导出的 JSON 文件导入')}
        >
          <Button size="sm" onClick={importFile}>
            <UploadIcon />
            {translate('导入')}
          </Button>
        </SettingRow>
      </SettingsSection>
      <SettingsSection title={translate('危险操作')}>
        <SettingRow label={translate('删除全部对话')} hint={translate('所有对话和附件都会被永久删除')}>
          <Button size="sm" variant="danger" onClick={() => void deleteAllConversations()}>
            <DeleteIcon />
            {translate('全部删除')}
          </Button>
        </SettingRow>
      </SettingsSection>
    </>
  )
}

/**
 * A count of null ends without a toast, while any number, even 0, is reported as a success. The
 * await inside the try matters: without it a rejection would bypass the catch, and the button's
 * click handler does not look at the returned promise.
 */
async function exportAll(): Promise<void> {
  try {
    const count = await exportConversations()
    if (count !== null) showToast(translate('已导出 {0} 个对话', count), 'success')
  } catch (error) {
    showToast(translate('导出失败：{0}', cleanIpcError(error)), 'error')
  }
}

/**
 * There are three quiet or happy outcomes to tell apart: 0 means that the file held nothing
 * missing here and gets a neutral toast, null gets none, and a number such as 12 is reported as a
 * success. A plain truthiness test would lump 0 and null together. Errors end in a toast, as with
 * the export.
 */
async function importFile(): Promise<void> {
  try {
    const count = await importConversations()
    if (count === 0) showToast(translate('没有导入：文件里没有这里缺少的对话'))
    else if (count !== null) showToast(translate('已导入 {0} 个对话', count), 'success')
  } catch (error) {
    showToast(translate('导入失败：{0}', cleanIpcError(error)), 'error')
  }
}
