import { type McpTransport, newMcpServerId } from '../../../shared/mcp/config'
import type { McpServerConfig } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { CodeIcon, DataIcon, FolderIcon, type Icon, MapIcon, PageIcon, RepositoryIcon } from '../../kit/icons'

/** A server that we recommend. */
export interface McpPreset {
  /** Stands as `from` in the entries made of it. */
  id: string
  name: string
  desc: string
  icon: Icon
  /** The server runs on this computer, through npx. */
  needs?: 'node'
  /** What the user has to tell. */
  field?: McpPresetField
  make(value: string): McpTransport
  /** The server's documentation. */
  link: string
}

export interface McpPresetField {
  label: string
  /** Folders stand one a line. */
  kind: 'text' | 'secret' | 'folders'
  placeholder?: string
  optional?: true
  /** Where the user gets what the field asks for. */
  help?: { text: string; url: string }
}

const npx = (...args: string[]): McpTransport => ({ transport: 'stdio', command: 'npx', args: ['-y', ...args] })

export const mcpPresets: readonly McpPreset[] = [
  {
    id: 'playwright',
    name: 'Playwright',
    desc: '浏览器自动化：打开网页、点击、填表、截图，适合需要登录或一步步操作网页的任务。',
    icon: PageIcon,
    needs: 'node',
    make: () => npx('@playwright/mcp@latest'),
    link: 'https://github.com/microsoft/playwright-mcp',
  },
  {
    id: 'github',
    name: 'GitHub',
    desc: '读写 GitHub：仓库、代码搜索、Issue、Pull Request。GitHub 官方的远程服务。',
    icon: RepositoryIcon,
    field: {
      label: 'Personal Access Token',
      kind: 'secret',
      placeholder: 'github_pat_…',
      help: { text: '去 GitHub 创建', url: 'https://github.com/settings/personal-access-tokens/new' },
    },
    make: token => ({
      transport: 'http',
      url: 'https://api.githubcopilot.com/mcp/',
      headers: { Authorization: `Bearer ${token}` },
    }),
    link: 'https://github.com/github/github-mcp-server',
  },
  {
    id: 'dbhub',
    name: '数据库',
    desc: '连接 SQLite、PostgreSQL、MySQL、SQL Server，查看表结构、执行 SQL（DBHub）。',
    icon: DataIcon,
    needs: 'node',
    field: {
      label: '连接串',
      kind: 'text',
      placeholder: 'sqlite:///path/to/data.db · postgres://user:password@localhost:5432/db',
    },
    make: dsn => npx('@bytebase/dbhub@latest', '--transport', 'stdio', '--dsn', dsn),
    link: 'https://github.com/bytebase/dbhub',
  },
  {
    id: 'amap',
    name: '高德地图',
    desc: '地点搜索、路线规划、周边、天气和地理编码。高德官方的远程服务。',
    icon: MapIcon,
    field: {
      label: 'Web 服务 Key',
      kind: 'secret',
      help: { text: '去高德开放平台创建', url: 'https://console.amap.com/dev/key/app' },
    },
    make: key => ({ transport: 'http', url: `https://mcp.amap.com/mcp?key=${encodeURIComponent(key)}` }),
    link: 'https://lbs.amap.com/api/mcp-server/summary',
  },
  {
    id: 'context7',
    name: 'Context7',
    desc: '查最新的编程库文档和示例代码，写代码时不再用过时的写法。',
    icon: CodeIcon,
    field: {
      label: 'API Key',
      kind: 'secret',
      optional: true,
      placeholder: '可以不填（有额度限制）',
      help: { text: '获取 Key', url: 'https://context7.com/dashboard' },
    },
    make: key => ({
      transport: 'http',
      url: 'https://mcp.context7.com/mcp',
      ...(key && { headers: { CONTEXT7_API_KEY: key } }),
    }),
    link: 'https://github.com/upstash/context7',
  },
  {
    id: 'filesystem',
    name: '文件系统',
    desc: '读写你指定的文件夹。和 Claude Desktop 里最常用的那个一样。',
    icon: FolderIcon,
    needs: 'node',
    field: { label: '允许访问的文件夹', kind: 'folders' },
    make: folders => npx('@modelcontextprotocol/server-filesystem', ...folders.split('\n')),
    link: 'https://github.com/modelcontextprotocol/servers/tree/main/src/filesystem',
  },
]

export function serverOfPreset(preset: McpPreset, value = '', name = ''): McpServerConfig {
  return {
    id: newMcpServerId(),
    name: name || translate(preset.name),
    enabled: true,
    from: preset.id,
    ...preset.make(value),
  }
}
