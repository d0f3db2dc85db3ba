/*
 * Defines the pages of the settings window as one ordered table, which ties the id used in an
 * address to a label, an icon and a page component. Most pages are given to onFirstUse as a
 * dynamic import with the name of the export to take from it; the account, memory, agents and
 * usage pages are imported directly from their own folders. To add a page, add an entry at the
 * place where it should stand in the list.
 */
import type { ComponentType } from 'react'
import { AccountSettingsPage } from '../account'
import { AgentsSettingsPage } from '../agents'
import {
  AccountIcon,
  BotIcon,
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
import { onFirstUse } from '../kit/on-first-use'
import { MemorySettingsPane } from '../memory'
import { UsagePane } from '../usage'

/**
 * What the window has to know of a page before showing it. For the address "providers:B" the id is
 * "providers" and the page gets "B" as its detail.
 */
interface SettingsTab {
  /** The first part of an address: "providers:<id>". */
  id: string
  /**
   * Plain Chinese text, not yet translated: this table is built once when the module loads, so a
   * translation made here would stay in the language of that moment.
   */
  label: string
  /**
   * The component itself and not a drawn element, so whoever shows the list renders it.
   */
  icon: Icon
  /** Gets what stands behind the colon of the address. */
  Page: ComponentType<{ detail?: string }>
  /** The page fills the window to its edges and scrolls its own parts. */
  wide?: true
}

/** The settings window's pages, in the order of its list. Each loads when it is first shown. */
export const settingsTabs: readonly SettingsTab[] = [
  {
    id: 'general',
    label: '通用',
    icon: GeneralIcon,
    Page: onFirstUse(() => import('./general/GeneralSettingsPage'), 'GeneralSettingsPage'),
  },
  { id: 'account', label: '账号', icon: AccountIcon, Page: AccountSettingsPage },
  {
    id: 'providers',
    label: '模型服务',
    icon: ServicesIcon,
    Page: onFirstUse(() => import('./providers/ProvidersSettingsPage'), 'ProvidersSettingsPage'),
    wide: true,
  },
  {
    id: 'chat',
    label: '对话',
    icon: ChatIcon,
    Page: onFirstUse(() => import('./chat/ChatSettingsPage'), 'ChatSettingsPage'),
  },
  { id: 'memory', label: '记忆', icon: MemoryIcon, Page: MemorySettingsPane },
  {
    id: 'media',
    label: '图片与视频',
    icon: ImageIcon,
    Page: onFirstUse(() => import('./media/MediaSettingsPane'), 'MediaSettingsPane'),
  },
  {
    id: 'search',
    label: '联网搜索',
    icon: WebIcon,
    Page: onFirstUse(() => import('./search/SearchSettingsPage'), 'SearchSettingsPage'),
  },
  {
    id: 'workspace',
    label: '本地文件',
    icon: FolderIcon,
    Page: onFirstUse(() => import('./workspace/WorkspaceSettingsPage'), 'WorkspaceSettingsPage'),
  },
  {
    id: 'computer',
    label: '操作电脑',
    icon: ComputerIcon,
    Page: onFirstUse(() => import('./computer/ComputerSettingsPage'), 'ComputerSettingsPage'),
  },
  {
    id: 'mcp',
    label: 'MCP 工具',
    icon: McpIcon,
    Page: onFirstUse(() => import('./mcp/McpSettingsPage'), 'McpSettingsPage'),
  },
  {
    id: 'skills',
    label: '技能',
    icon: SkillsIcon,
    Page: onFirstUse(() => import('./skills/SkillsSettingsPage'), 'SkillsSettingsPage'),
  },
  { id: 'agents', label: '子智能体@@many', icon: BotIcon, Page: AgentsSettingsPage },
  { id: 'usage', label: '用量', icon: UsageIcon, Page: UsagePane },
  {
    id: 'network',
    label: '网络',
    icon: NetworkIcon,
    Page: onFirstUse(() => import('./network/ProxySettingsPage'), 'ProxySettingsPage'),
  },
  {
    id: 'data',
    label: '数据',
    icon: DataIcon,
    Page: onFirstUse(() => import('./data/DataSettingsPage'), 'DataSettingsPage'),
  },
  { id: 'about', label: '关于', icon: InfoIcon, Page: onFirstUse(() => import('./about/AboutPage'), 'AboutPage') },
]
