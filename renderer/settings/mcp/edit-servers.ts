import type { McpServerConfig } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { askConfirm, showToast, updateSettings } from '../../state'

// The page only edits the settings. The main process follows them, and tells how each server is doing.

function updateMcpServers(change: (servers: McpServerConfig[]) => McpServerConfig[]): void {
  updateSettings(settings => ({ ...settings, mcp: { ...settings.mcp, servers: change(settings.mcp?.servers ?? []) } }))
}

export function changeMcpServer(id: string, change: (cfg: McpServerConfig) => McpServerConfig): void {
  updateMcpServers(servers => servers.map(cfg => (cfg.id === id ? change(cfg) : cfg)))
}

export function patchMcpServer(
  id: string,
  fields: Partial<Pick<McpServerConfig, 'enabled' | 'off' | 'approval'>>,
): void {
  changeMcpServer(id, cfg => ({ ...cfg, ...fields }))
}

export function addMcpServers(added: McpServerConfig[]): void {
  updateMcpServers(servers => [...servers, ...added])
  const [only, more] = added
  showToast(
    only && !more ? translate('已添加「{0}」，正在连接', only.name) : translate('已添加 {0} 个服务', added.length),
    'success',
  )
}

/** Adds servers; of two that are the same, the first. */
export function importMcpServers(chosen: McpServerConfig[]): void {
  const added = chosen.filter(cfg => chosen.find(other => sameMcpServer(cfg, other)) === cfg)
  updateMcpServers(servers => [...servers, ...added])
  showToast(translate('已导入 {0} 个服务，正在连接', added.length), 'success')
}

export async function deleteMcpServer({ id, name }: McpServerConfig): Promise<void> {
  const yes = await askConfirm({
    title: translate('删除「{0}」？', name),
    message: translate('它的工具模型就用不了了。以后可以再添加。'),
    okText: translate('删除'),
    danger: true,
  })
  if (yes) updateMcpServers(servers => servers.filter(cfg => cfg.id !== id))
}

export function sameMcpServer(a: McpServerConfig, b: McpServerConfig): boolean {
  const place = (cfg: McpServerConfig) =>
    JSON.stringify(cfg.transport === 'stdio' ? [cfg.command, ...cfg.args] : cfg.url.replace(/\/+$/, ''))
  return place(a) === place(b)
}
