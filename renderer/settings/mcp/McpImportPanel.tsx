/*
 * Finds MCP servers configured in other applications and imports those the user leaves ticked. The
 * list is loaded through IPC and compared with the servers already configured; known ones are
 * shown but can't be chosen. What gets imported is worked out on each render from the list, the
 * known servers and the unticked ids, so the button's count and the import agree.
 */
import { useState } from 'react'
import { mcpImportSources } from '../../../shared/mcp/mcp'
import type { McpServerConfig } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { useLoaded } from '../../content/use-loaded'
import { Field } from '../../kit/forms/Field'
import { FormButtons } from '../../kit/forms/FormButtons'
import { ItemForm } from '../../kit/forms/ItemCard'
import { ipcClient } from '../../state'
import { importMcpServers, sameMcpServer } from './edit-servers'
import { serverPlace } from './server-texts'

interface McpImportPanelProps {
  configured: readonly McpServerConfig[]
  /**
   * Called after an import and on cancel alike, so the parent can't tell from it whether anything
   * was added.
   */
  onDone(): void
}

/** The servers of other applications on this computer. All that we don't have yet start ticked. */
export function McpImportPanel({ configured, onDone }: McpImportPanelProps) {
  // Undefined while the search runs, which shows the spinner. A failed search becomes an empty
  // list and so ends in the message that nothing was found, instead of spinning on.
  const sources = useLoaded(() => ipcClient.mcpImports().catch(() => [])).value
  // Holds the exceptions instead of the choices. An empty array therefore means that everything is
  // ticked, and the servers need no setup when they arrive later.
  const [unticked, setUnticked] = useState<string[]>([])

  // Compares by sameMcpServer and not by id, as the ids of found servers are not taken to match
  // ours.
  const isKnown = (cfg: McpServerConfig) => configured.some(other => sameMcpServer(cfg, other))
  // With five servers found, two of them known and one unticked, two are left to import. With none
  // left, the save button is invalid.
  const chosen = (sources ?? [])
    .flatMap(({ servers }) => servers)
    .filter(cfg => !isKnown(cfg) && !unticked.includes(cfg.id))
  const submit = () => {
    importMcpServers(chosen)
    onDone()
  }
  const actions = (
    <FormButtons
      size="sm"
      saveText={chosen.length > 0 ? translate('导入 {0} 个', chosen.length) : translate('导入')}
      valid={chosen.length > 0}
      onSave={submit}
      onCancel={onDone}
    />
  )
  return (
    <ItemForm actions={actions}>
      <p className="mcp-note mcp-intro">
        {translate('在这台电脑上找 Claude Desktop、Claude Code、Codex、Cursor、VS Code、Windsurf 里已经配好的服务')}
      </p>
      {!sources?.length && (
        <p className="mcp-status" role="status">
          {!sources && <i className="spin" />}
          {translate(sources ? '没有找到其他应用里的 MCP 配置。' : '正在查找…')}
        </p>
      )}
      {sources?.map(({ app, file, servers }) => (
        <Field
          key={file}
          label={mcpImportSources[app]}
          aside={
            <small className="ell" data-tip={file}>
              {file}
            </small>
          }
        >
          {servers.length === 0 ? (
            <p className="mcp-status">{translate('文件已损坏')}</p>
          ) : (
            <div className="mcp-list">
              {servers.map(cfg => (
                <FoundServer
                  key={cfg.id}
                  cfg={cfg}
                  known={isKnown(cfg)}
                  ticked={!unticked.includes(cfg.id)}
                  onChange={on => setUnticked(on ? unticked.filter(id => id !== cfg.id) : [...unticked, cfg.id])}
                />
              ))}
            </div>
          )}
        </Field>
      ))}
    </ItemForm>
  )
}

interface FoundServerProps {
  cfg: McpServerConfig
  known: boolean
  ticked: boolean
  onChange(ticked: boolean): void
}

/**
 * A known server is shown ticked and locked, whatever its ticked value, and chosen leaves it out.
 * One tag at most appears: "already added" wins over the note that the server was switched off in
 * its application.
 */
function FoundServer({ cfg, known, ticked, onChange }: FoundServerProps) {
  return (
    <label className="mcp-row">
      <input
        type="checkbox"
        className="check"
        checked={known || ticked}
        disabled={known}
        onChange={event => onChange(event.target.checked)}
      />
      <span className="item-text">
        <span className="item-name">
          <b className="ell">{cfg.name}</b>
          {(known || !cfg.enabled) && <span className="tag">{translate(known ? '已添加' : '原来是关着的')}</span>}
        </span>
        <code className="item-about mcp-place">{serverPlace(cfg)}</code>
      </span>
    </label>
  )
}
