import { lookUp } from '../../../shared/basics/look-up'
import type { StepWords } from '../../content/steps/step-verb'
import {
  CalculateIcon,
  DeleteIcon,
  FolderIcon,
  type Icon,
  MoveIcon,
  NewFolderIcon,
  SearchIcon,
  TextFileIcon,
  ToolIcon,
} from '../../kit/icons'

export interface FileToolWords extends StepWords {
  icon: Icon
  /** What `count` of the card data counts. */
  count?: string
}

/** How the steps of each tool are called that looks at files, or moves and deletes them. */
export const fileTools: Record<string, FileToolWords> = {
  list_directory: { icon: FolderIcon, done: '浏览', doing: '正在浏览', wanted: '浏览@@wanted', count: '{0} 项' },
  read_file: { icon: TextFileIcon, done: '读取', doing: '正在读取', count: '{0} 行' },
  search_files: { icon: SearchIcon, done: '搜索', doing: '正在搜索', count: '{0} 处' },
  look_back: { icon: SearchIcon, done: '翻看前面的对话', doing: '正在翻看前面的对话' },
  calculate: { icon: CalculateIcon, done: '计算', doing: '正在计算' },
  move_file: { icon: MoveIcon, done: '移动', doing: '正在移动', wanted: '移动@@wanted' },
  create_directory: { icon: NewFolderIcon, done: '新建文件夹', doing: '正在新建文件夹' },
  delete_file: { icon: DeleteIcon, done: '删除@@done', doing: '正在删除', wanted: '删除' },
}

export function fileToolWords(tool: string): FileToolWords {
  return lookUp(fileTools, tool) ?? { icon: ToolIcon, done: tool, doing: tool }
}

/** The words for tools that write. */
export const changeWords = {
  edit: { done: '修改', doing: '正在修改', wanted: '修改@@wanted' },
  create: { done: '新建', doing: '正在写入', wanted: '新建@@wanted' },
  replace: { done: '覆盖', doing: '正在写入', wanted: '写入' },
} satisfies Record<string, StepWords>
