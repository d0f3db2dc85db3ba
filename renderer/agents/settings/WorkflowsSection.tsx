/*
 * Holds the settings for workflows and two lists: the saved ones that can be run by name, and
 * those that may run without asking. One switch governs the rest, and everything below it folds
 * away while workflows are off. The settings go through useAgentSettings and changeAgentSettings,
 * while the lists come from the main process through useFolderList. Withdrawing a permission is
 * the one action here that changes a list, so it loads that list again.
 */
import type { AgentSettings } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import type { SavedWorkflow } from '../../../shared/workflows'
import { ItemCard, ItemNote } from '../../kit/forms/ItemCard'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { Select } from '../../kit/forms/Select'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { IconButton } from '../../kit/IconButton'
import { CloseIcon, FolderIcon, NeverAskIcon, WorkflowIcon } from '../../kit/icons'
import { Collapse } from '../../kit/motion/Collapse'
import { hasWorkflows, ipcClient, useStore } from '../../state'
import { sourceBadge } from '../labels'
import { changeAgentSettings, useAgentSettings, useFolderList } from './agent-settings'

/** Whether and how workflows run, and those that can be run by name. */
export function WorkflowsSection() {
  // Read through the store's hasWorkflows rather than the raw setting, so the switch and both
  // folded parts follow the same answer.
  const allowed = useStore(hasWorkflows)
  return (
    <>
      <SettingsSection
        title={translate('动态工作流')}
        desc={translate(
          '模型可以写一段 JavaScript 脚本来指挥许多子智能体：分阶段、并行、流水线、互相检查。它在后台运行，你可以随时看进度、暂停或停止，最后一次交回结果。适合审查整个代码库、改动许多文件、对照许多来源的调研。',
        )}
      >
        <SettingRow
          label={translate('允许运行工作流')}
          hint={translate(
            '模型想运行时会先问你（「不需要审批」时不问）。在消息里写 ultracode，或说「用工作流来做」，它就会写一个',
          )}
        >
          <Switch checked={allowed} onChange={workflows => changeAgentSettings({ workflows })} />
        </SettingRow>
        <Collapse open={allowed}>
          <SizeRows />
          <UltracodeRows />
        </Collapse>
      </SettingsSection>
      <Collapse className="workflow-lists" open={allowed}>
        <SavedWorkflows />
        <AllowedWorkflows />
      </Collapse>
    </>
  )
}

/**
 * Pairs in an array fix the order of the segments. The labels are translated when drawn, not when
 * the module loads.
 */
const sizes: [NonNullable<AgentSettings['workflowSize']>, string][] = [
  ['unrestricted', '不限'],
  ['small', '少'],
  ['medium', '中'],
  ['large', '多'],
]

function SizeRows() {
  // A concurrency of 0 stands for automatic. With 12 in the file the choices become 0, 2, 4, 8,
  // 12, 16, 32, 64; with 8 the Set drops the double. The comparison by number is needed, as a
  // plain sort would put 16 before 2.
  const { workflowSize = 'medium', workflowConcurrency = 0 } = useAgentSettings()
  // A number that was written into the file by hand is on offer too.
  const counts = [...new Set([0, 2, 4, 8, 16, 32, 64, workflowConcurrency])].sort((one, other) => one - other)
  // Select works with strings, so the count is turned into text and back. Choosing automatic gives
  // Number('0'), which is stored as undefined and read as 0 again by the default above.
  return (
    <>
      <SettingRow
        label={translate('工作流的规模')}
        hint={translate(
          '模型写工作流时打算派出多少个智能体：少（5 个以内）、中（10 个以内，默认）、多（50 个以内）。只是建议，任务需要时可以更多；一次最多 1000 个',
        )}
      >
        <SegmentedControl
          value={workflowSize}
          options={sizes.map(([value, label]) => ({ value, label: translate(label) }))}
          onChange={size => changeAgentSettings({ workflowSize: size })}
        />
      </SettingRow>
      <SettingRow
        label={translate('同时运行')}
        hint={translate('一个工作流同时跑几个智能体，其余的排队。默认最多 16 个（核数少的电脑会少一些）')}
      >
        <Select
          value={String(workflowConcurrency)}
          options={counts.map(count => ({ value: String(count), label: translate(count ? '{0} 个' : '自动', count) }))}
          onChange={count => changeAgentSettings({ workflowConcurrency: Number(count) || undefined })}
        />
      </SettingRow>
    </>
  )
}

function UltracodeRows() {
  // The two settings differ when unset: the keyword works unless it is explicitly false, while
  // Ultracode for new conversations is off unless it is explicitly true.
  const { ultracodeKeyword, ultracode } = useAgentSettings()
  return (
    <>
      <SettingRow
        label={translate('ultracode 关键词')}
        hint={translate(
          '消息里写 ultracode，模型就为这个任务写一个工作流；输入框里会标出来，按 Alt+W 取消。每个任务都用工作流：在思考面板里打开 Ultracode',
        )}
      >
        <Switch checked={ultracodeKeyword !== false} onChange={on => changeAgentSettings({ ultracodeKeyword: on })} />
      </SettingRow>
      <SettingRow
        label={translate('新对话默认打开 Ultracode')}
        hint={translate(
          '每个新对话都先开着 Ultracode：每个实质的任务都写工作流来做，更费 token。在思考面板里可以给某个对话关掉',
        )}
      >
        <Switch checked={ultracode === true} onChange={on => changeAgentSettings({ ultracode: on })} />
      </SettingRow>
    </>
  )
}

function SavedWorkflows() {
  // The placeholder stands in only while there is no list; an empty list draws no cards and no
  // placeholder.
  const [saved] = useFolderList(ipcClient.workflowSaved)
  return (
    <SettingsSection
      title={translate('可以直接运行的工作流')}
      desc={translate('在输入框里打 / 选一个；运行过的工作流可以在进度里按 s 保存成这样的命令')}
    >
      {saved?.map(workflow => <SavedCard key={`${workflow.name}:${workflow.file}`} {...workflow} />) ?? <ItemNote />}
    </SettingsSection>
  )
}

/**
 * The slash marks a name that can be typed as a command, so a workflow with a problem is shown
 * without it. The `shown` text is preferred to the description. The button that reveals the file
 * is left out for bundled workflows and for those without a file.
 */
function SavedCard({ name, source, file, shown, description, problem }: SavedWorkflow) {
  const bundled = source === 'bundled'
  return (
    <ItemCard
      icon={<WorkflowIcon />}
      name={problem ? name : `/${name}`}
      marks={<span className="tag">{sourceBadge(source) ?? translate(bundled ? '自带' : '我的')}</span>}
      description={shown || description}
      problem={problem && translate('用不了：{0}', problem)}
      controls={
        file &&
        !bundled && (
          <IconButton size="sm" tip={translate('在文件夹中显示')} onClick={() => ipcClient.workflowReveal(file)}>
            <FolderIcon />
          </IconButton>
        )
      }
    />
  )
}

/** Each entry is a name, with "@" and a folder where it holds only in one project. */
function AllowedWorkflows() {
  const [entries, reload] = useFolderList(() => ipcClient.workflowAllowed())
  // The whole section is left out both while loading and when nothing has been allowed.
  if (!entries?.length) return null
  return (
    <SettingsSection title={translate('总是允许的工作流')} desc={translate('这些在对应的项目里运行时不再询问')}>
      {entries.map(entry => {
        // Only the first "@" divides name and folder; later ones belong to the folder.
        // "deploy@work/a@b" splits into "deploy", "work/a" and "b", and joining the rest gives
        // back "work/a@b". An entry without "@" leaves an empty place and gets the text for no
        // project.
        const [name, ...place] = entry.split('@')
        // Revoking passes the whole entry, since the same name may be allowed in several folders.
        // The list is loaded again whether the call succeeds or fails, so it shows what still
        // holds.
        return (
          <ItemCard
            key={entry}
            icon={<NeverAskIcon />}
            name={`/${name}`}
            description={place.join('@') || translate('不在项目里')}
            controls={
              <IconButton
                size="sm"
                tip={translate('不再总是允许')}
                of={name}
                onClick={() => ipcClient.workflowRevoke(entry).then(reload, reload)}
              >
                <CloseIcon />
              </IconButton>
            }
          />
        )
      })}
    </SettingsSection>
  )
}
