import { lookUp } from '../../../shared/basics/look-up'
import { joinCommandLine } from '../../../shared/mcp/config'
import { type McpEra, type McpServerState, mcpImportSources } from '../../../shared/mcp/mcp'
import { maskArguments, maskUrlSecrets } from '../../../shared/mcp/secrets'
import type { McpServerConfig } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { mcpPresets } from './mcp-presets'

interface ServerStatus {
  tone: 'off' | 'busy' | 'bad' | 'ok'
  text: string
}

/** The settings are ahead of the main process: for a moment after a switch, its state is still the old one. */
export function mcpServerStatus(cfg: McpServerConfig, state: McpServerState | undefined): ServerStatus {
  if (!cfg.enabled) return { tone: 'off', text: translate('已关闭') }
  if (state?.status === 'error') return { tone: 'bad', text: translate('出错了') }
  if (state?.status !== 'ready')
    return { tone: 'busy', text: translate(cfg.transport === 'stdio' ? '正在启动…' : '正在连接…') }
  return {
    tone: 'ok',
    text: translate('{0} 个工具', state.tools.filter(({ name }) => !cfg.off?.includes(name)).length),
  }
}

/** The server's command line or address, without keys. */
export function serverPlace(cfg: McpServerConfig): string {
  return cfg.transport === 'stdio' ? joinCommandLine(cfg.command, maskArguments(cfg.args)) : maskUrlSecrets(cfg.url)
}

/** The application that it was imported from. */
export function serverOrigin({ from }: McpServerConfig): string | null {
  if (!from || mcpPresets.some(({ id }) => id === from)) return null
  return translate('来自 {0}', lookUp(mcpImportSources, from) ?? from)
}

const mcpProtocolLabels: Record<McpEra, string> = {
  modern: '协议 {0}（无握手）',
  legacy: '协议 {0}',
  sse: '协议 {0} · 旧版 SSE',
}

/** What a ready server is, or why a starting one takes so long. */
export function serverNote(cfg: McpServerConfig, { status, server, era, version = '' }: McpServerState): string | null {
  if (status === 'ready' && era) {
    const who = server ? [`${server.name} ${server.version ?? ''}`.trim()] : []
    return [...who, translate(mcpProtocolLabels[era], version)].join(' · ')
  }
  const downloads = cfg.transport === 'stdio' && /^(npx|uvx|bunx|pnpm|docker)$/i.test(cfg.command)
  return status === 'starting' && downloads ? translate('第一次启动要先下载，可能要一两分钟。') : null
}

const installHints: [command: RegExp, hint: string][] = [
  [/^(npx|node|npm)$/, '这台电脑上没有找到 Node.js。先安装 Node.js（装完重启 Tavrin），再重新连接。'],
  [/^uvx?$/, '这台电脑上没有找到 uv。先安装 uv（装完重启 Tavrin），再重新连接。'],
]

/** What to do about a command that was not found. */
export function errorHint(cfg: McpServerConfig, error: string): string | null {
  if (cfg.transport !== 'stdio' || !/没有找到命令|not found|ENOENT/i.test(error)) return null
  // A runner that has run and missed something else, such as its package, need not be installed.
  const isMissing = error.startsWith(translate('没有找到命令「{0}」', cfg.command))
  const hint = isMissing && installHints.find(([command]) => command.test(cfg.command))?.[1]
  return translate(hint || '检查命令是否写对、程序是否已经安装。')
}
