import { useState } from 'react'
import type { McpServerConfig } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { useLoaded } from '../../content/use-loaded'
import { Button } from '../../kit/Button'
import { ItemBar, ItemCard, ItemNote, NewItem } from '../../kit/forms/ItemCard'
import { SettingsSection } from '../../kit/forms/SettingRow'
import { AddIcon, UploadIcon } from '../../kit/icons'
import { useLingerValue } from '../../kit/motion/use-linger'
import { ipcClient } from '../../state'
import { useSettings } from '../use-settings'
import { addMcpServers } from './edit-servers'
import { McpImportPanel } from './McpImportPanel'
import { McpServerCard } from './McpServerCard'
import { McpServerForm } from './McpServerForm'
import { type McpPreset, mcpPresets, serverOfPreset } from './mcp-presets'
import type { McpFormTarget } from './server-form'
import './mcp-settings.css'

const noServers: McpServerConfig[] = []

/** The user's tool servers, and those that we recommend. */
export function McpSettingsPage() {
  const servers = useSettings(settings => settings.mcp?.servers ?? noServers)
  const [panel, setPanel] = useState<McpFormTarget | 'import' | null>(null)
  const runtimes = useLoaded(ipcClient.mcpRuntimes).value
  const lacksNode = runtimes !== undefined && !runtimes.node // better no warning than a wrong one

  const close = () => setPanel(null)
  const wanted = panel === 'import' ? null : panel
  const target = wanted?.cfg && !servers.some(({ id }) => id === wanted.cfg?.id) ? null : wanted
  const drawn = useLingerValue(target) ?? {}
  const addPreset = (rec: McpPreset) => {
    if (rec.field || (rec.needs && lacksNode)) setPanel({ rec })
    else addMcpServers([serverOfPreset(rec)])
  }
  return (
    <>
      <SettingsSection title={translate('服务@@tools')} desc={translate(aboutServers)}>
        {servers.map(cfg => (
          <McpServerCard key={cfg.id} cfg={cfg} onEdit={() => setPanel({ cfg })} />
        ))}
        {servers.length === 0 && <ItemNote>{translate(noneYet)}</ItemNote>}
        <NewItem open={target !== null} subject={drawn.cfg?.id ?? drawn.rec?.id} title={titleOf(drawn)} onClose={close}>
          <McpServerForm target={drawn} lacksNode={lacksNode} onDone={close} />
        </NewItem>
        <NewItem open={panel === 'import'} title={translate('从其他应用导入')} onClose={close}>
          <McpImportPanel configured={servers} onDone={close} />
        </NewItem>
        <ItemBar>
          <Button size="sm" onClick={() => setPanel({})}>
            <AddIcon />
            {translate('添加服务@@tools')}
          </Button>
          <Button
            size="sm"
            aria-expanded={panel === 'import'}
            onClick={() => setPanel(panel === 'import' ? null : 'import')}
          >
            <UploadIcon />
            {translate('从其他应用导入')}
          </Button>
        </ItemBar>
      </SettingsSection>
      <SettingsSection
        title={translate('推荐')}
        desc={translate('常用的服务，填好需要的信息就能用。本机程序第一次启动时会自动下载。')}
      >
        {mcpPresets.map(preset => (
          <PresetRow
            key={preset.id}
            preset={preset}
            added={servers.some(({ from }) => from === preset.id)}
            lacksNode={lacksNode}
            onAdd={() => addPreset(preset)}
          />
        ))}
      </SettingsSection>
    </>
  )
}

const aboutServers =
  'MCP 是一种开放协议：别的程序把自己的功能做成工具，Tavrin 里的模型就能调用——操作浏览器、读写 GitHub、查数据库……和 Claude Code、Codex 用的是同一套。工具多的时候，模型先只看到目录，用到哪个再展开，不占上下文。'
const noneYet = '还没有添加服务。可以从下面的推荐里一键添加，或者导入其他应用里配好的。'

function titleOf({ cfg, rec }: McpFormTarget): string {
  if (rec) return translate('添加 {0}', translate(rec.name))
  return cfg ? translate('编辑「{0}」', cfg.name) : translate('添加服务@@tools')
}

interface PresetRowProps {
  preset: McpPreset
  added: boolean
  lacksNode: boolean
  onAdd(): void
}

function PresetRow({ preset, added, lacksNode, onAdd }: PresetRowProps) {
  const name = translate(preset.name)
  return (
    <ItemCard
      icon={<preset.icon />}
      name={name}
      marks={
        preset.needs && lacksNode ? (
          <span className="tag warn">{translate('需要先装 Node.js')}</span>
        ) : (
          <span className="tag">{preset.needs ? 'Node.js' : translate('远程')}</span>
        )
      }
      description={translate(preset.desc)}
      controls={
        <Button size="sm" disabled={added} aria-label={added ? undefined : translate('添加 {0}', name)} onClick={onAdd}>
          {translate(added ? '已添加' : '添加')}
        </Button>
      }
    />
  )
}
