import type { ComponentType } from 'react'
import {
  AccountIcon,
  AgentsIcon,
  ChatIcon,
  ComputerIcon,
  DataIcon,
  FolderIcon,
  GeneralIcon,
  type Icon,
  ImageIcon,
  InfoIcon,
  McpIcon,
  MemoryIcon,
  NetworkIcon,
  ServicesIcon,
  SkillsIcon,
  UsageIcon,
  WebIcon,
} from '../kit/icons'
import { UsagePane } from '../usage'
import { AboutPage } from './about/AboutPage'
import { ChatSettingsPage } from './chat/ChatSettingsPage'
import { DataSettingsPage } from './data/DataSettingsPage'
import { GeneralSettingsPage } from './general/GeneralSettingsPage'
import { MissingPage } from './MissingPage'
import { ProxySettingsPage } from './network/ProxySettingsPage'
import { ProvidersSettingsPage } from './providers/ProvidersSettingsPage'
import { SearchSettingsPage } from './search/SearchSettingsPage'
import { WorkspaceSettingsPage } from './workspace/WorkspaceSettingsPage'

interface SettingsTab {
  /** The first part of an address: "providers:<id>". */
  id: string
  label: string
  icon: Icon
  /** Gets what stands behind the colon of the address. */
  Page: ComponentType<{ detail?: string }>
  /** The page fills the window to its edges and scrolls its own parts. */
  wide?: true
}

/** The settings window's pages, in the order of its list. Each area brings its own. */
export const settingsTabs: readonly SettingsTab[] = [
  { id: 'general', label: '通用', icon: GeneralIcon, Page: GeneralSettingsPage },
  { id: 'account', label: '账号', icon: AccountIcon, Page: MissingPage },
  { id: 'providers', label: '模型服务', icon: ServicesIcon, Page: ProvidersSettingsPage, wide: true },
  { id: 'chat', label: '对话', icon: ChatIcon, Page: ChatSettingsPage },
  { id: 'memory', label: '记忆', icon: MemoryIcon, Page: MissingPage },
  { id: 'media', label: '图片与视频', icon: ImageIcon, Page: MissingPage },
  { id: 'search', label: '联网搜索', icon: WebIcon, Page: SearchSettingsPage },
  { id: 'workspace', label: '本地文件', icon: FolderIcon, Page: WorkspaceSettingsPage },
  { id: 'computer', label: '操作电脑', icon: ComputerIcon, Page: MissingPage },
  { id: 'mcp', label: 'MCP 工具', icon: McpIcon, Page: MissingPage },
  { id: 'skills', label: '技能', icon: SkillsIcon, Page: MissingPage },
  { id: 'agents', label: '子智能体', icon: AgentsIcon, Page: MissingPage },
  { id: 'usage', label: '用量', icon: UsageIcon, Page: UsagePane },
  { id: 'network', label: '网络', icon: NetworkIcon, Page: ProxySettingsPage },
  { id: 'data', label: '数据', icon: DataIcon, Page: DataSettingsPage },
  { id: 'about', label: '关于', icon: InfoIcon, Page: AboutPage },
]
