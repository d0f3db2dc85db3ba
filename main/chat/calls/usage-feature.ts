import type { UsageFeature } from '../../../shared/usage'
import { isComputerTool } from './computer-tools'

/** Which tools a feature of the usage book covers. The first that a step's calls match counts. */
const features: [UsageFeature, (tool: string) => boolean][] = [
  ['commands', among('run_command')],
  [
    'files',
    among(
      'read_file',
      'write_file',
      'edit_file',
      'list_directory',
      'search_files',
      'move_file',
      'delete_file',
      'create_directory',
    ),
  ],
  ['search', among('web_search', 'fetch_url')],
  ['image', among('generate_image')],
  ['video', among('generate_video')],
  ['studio', among('edit_video', 'make_subtitles', 'render_animation')],
  ['browser', among('browser')],
  ['computer', isComputerTool],
  ['slides', among('make_slides', 'draw_figure')],
  ['memory', name => name.startsWith('memory_') || name === 'search_chats'],
  ['mcp', name => name.startsWith('mcp__') || name === 'load_tools'],
  ['skills', among('use_skill', 'read_skill_file', 'save_skill')],
  ['agents', among('agent')],
]

/** What the next request of a turn is booked for, after a step that called these tools. */
export function featureOfStep(tools: readonly string[], current: UsageFeature): UsageFeature {
  if (tools.every(name => name === 'update_plan')) return current
  return features.find(([, covers]) => tools.some(covers))?.[0] ?? 'other'
}

function among(...names: string[]): (tool: string) => boolean {
  return name => names.includes(name)
}
