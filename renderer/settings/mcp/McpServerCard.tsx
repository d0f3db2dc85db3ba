/*
 * Shows one configured MCP server as a card that opens to reveal its messages, tools, approval
 * mode and log. Two sources meet here: the saved configuration, which the controls change through
 * patchMcpServer and deleteMcpServer, and the live state from the store, which is only read. The
 * live state may be missing, so the parts that depend on it are left out until it exists.
 */
import { useState } from 'react'
import type { McpServerState } from '../../../shared/mcp/mcp'
import type { ApprovalMode, McpServerConfig } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { approvalModes } from '../../content/approval-modes'
import { Button } from '../../kit/Button'
import { ItemCard, ItemDeleteButton, ItemForm } from '../../kit/forms/ItemCard'
import { Select } from '../../kit/forms/Select'
import { SettingRow } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { CommandIcon, EditIcon, RetryIcon, RightIcon, WebIcon } from '../../kit/icons'
import { ScrollingText } from '../../kit/ScrollingText'
import { ipcClient, useStore } from '../../state'
import { useSettings } from '../use-settings'
import { deleteMcpServer, patchMcpServer } from './edit-servers'
import { McpToolList } from './McpToolList'
import { errorHint, mcpServerStatus, serverNote, serverOrigin, serverPlace } from './server-texts'

interface McpServerCardProps {
  cfg: McpServerConfig
  onEdit(): void
}

export function McpServerCard({ cfg, onEdit }: McpServerCardProps) {
  // Looked up by the configuration's id; undefined if the store has no entry for this server.
  const state = useStore(({ mcp }) => mcp[cfg.id])
  const [open, setOpen] = useState(false)
  const { tone, text } = mcpServerStatus(cfg, state)
  const origin = serverOrigin(cfg)
  // Reconnecting is offered for enabled servers only, while editing is possible at any time.
  const aside = (
    <>
      <Button size="sm" onClick={onEdit}>
        <EditIcon />
        {translate('编辑')}
      </Button>
      {cfg.enabled && (
        <Button size="sm" onClick={() => void ipcClient.mcpRestart(cfg.id)}>
          <RetryIcon />
          {translate('重新连接')}
        </Button>
      )}
    </>
  )

  // The news needs the server to be enabled, but tools and log depend on the live state alone, so
  // they can still be seen on a server that is switched off. The length checks keep empty lists
  // from leaving an empty block behind.
  return (
    <ItemCard
      icon={cfg.transport === 'stdio' ? <CommandIcon /> : <WebIcon />}
      name={cfg.name}
      marks={
        <>
          {origin && <span className="tag">{origin}</span>}
          <small className={`mcp-status ${tone}`}>
            <i className={tone === 'busy' ? 'spin' : 'mcp-dot'} />
            {text}
          </small>
        </>
      }
      description={<code className="mcp-place ell">{serverPlace(cfg)}</code>}
      className={cfg.enabled ? undefined : 'off'}
      controls={
        <Switch aria-label={cfg.name} checked={cfg.enabled} onChange={enabled => patchMcpServer(cfg.id, { enabled })} />
      }
      open={open}
      onToggle={() => setOpen(!open)}
    >
      <ItemForm aside={aside} actions={<ItemDeleteButton onClick={() => deleteMcpServer(cfg)} />}>
        {state && cfg.enabled && <ServerNews cfg={cfg} state={state} />}
        {state && state.tools.length > 0 && <McpToolList cfg={cfg} tools={state.tools} />}
        <ApprovalRow cfg={cfg} />
        {state && state.log.length > 0 && <ServerLog lines={state.log} />}
      </ItemForm>
    </ItemCard>
  )
}

/**
 * Shows either the error with a possible hint or, without an error, a note if there is one. The
 * test is against undefined, so an error with an empty text still counts as an error. Only the
 * error block has the alert role, which makes screen readers announce it.
 */
function ServerNews({ cfg, state }: { cfg: McpServerConfig; state: McpServerState }) {
  if (state.error === undefined) {
    const note = serverNote(cfg, state)
    return note && <p className="mcp-note">{note}</p>
  }
  const hint = errorHint(cfg, state.error)
  return (
    <div className="mcp-error" role="alert">
      <p>{state.error}</p>
      {hint && <p className="mcp-note">{hint}</p>}
    </div>
  )
}

/**
 * The Record type makes the compiler demand a note for each approval mode, so a new mode can't be
 * added without one.
 */
const approvalNotes: Record<ApprovalMode, string> = {
  ask: '只读的工具直接用，其他的每次都问你',
  auto: '只读的和服务标明不会删改的直接用，其他的问你',
  full: '都直接用，不再询问',
}

/**
 * 'usual' exists only in this control and is never saved: it stands for a configuration without an
 * approval of its own. Choosing it writes undefined, so the server goes back to following the
 * workspace mode. Storing the current mode instead would freeze it at today's value.
 */
function ApprovalRow({ cfg }: { cfg: McpServerConfig }) {
  const usual = useSettings(settings => settings.workspace.mode)
  const own = approvalModes.map(({ value, label }) => ({
    value,
    label: translate(label),
    desc: translate(approvalNotes[value]),
  }))
  // Names the mode that would be inherited: if the workspace is on 'ask', the brackets hold the
  // label of 'ask'. An unmatched mode leaves them empty.
  const label = translate('和本地文件一样（{0}）', own.find(({ value }) => value === usual)?.label ?? '')
  return (
    <SettingRow label={translate('审批方式')}>
      <Select<ApprovalMode | 'usual'>
        value={cfg.approval ?? 'usual'}
        options={[{ value: 'usual', label }, ...own]}
        onChange={value => patchMcpServer(cfg.id, { approval: value === 'usual' ? undefined : value })}
      />
    </SettingRow>
  )
}

/**
 * The details element does the folding, so no state is needed and the log starts closed. The lines
 * are joined into one text for ScrollingText, and the caller makes sure there is at least one.
 */
function ServerLog({ lines }: { lines: string[] }) {
  return (
    <details className="mcp-fold">
      <summary>
        <RightIcon weight="bold" />
        {translate('输出日志')}
      </summary>
      <ScrollingText className="mcp-log">{lines.join('\n')}</ScrollingText>
    </details>
  )
}
