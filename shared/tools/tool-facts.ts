import { lookUp } from '../basics/look-up'
import type { UsageFeature } from '../chat/usage'
import { isNativeComputerAction } from './computer'

/** What steps with our tools are booked for. Of several in one step, the first in this list counts. */
export const toolFeatures = [
  ...['commands', 'files', 'search', 'image', 'video', 'studio', 'browser', 'computer', 'slides', 'memory', 'mcp'],
  ...['skills', 'agents', 'other'],
] as const satisfies readonly UsageFeature[]

interface ToolFacts {
  /** What the request after a call is booked for. Null: for the same as the request before. */
  feature: (typeof toolFeatures)[number] | null
  /**
   * Which sub-agents may call it. "none": what is known of the user stays with the main assistant. "changing": those
   * whose kind may change things. "looking": those that may only look, too. "teammates": every teammate, too, whatever
   * its kind. "all": whoever is offered it.
   */
  agents: 'none' | 'changing' | 'looking' | 'teammates' | 'all'
  /** Models are tempted to make up its results. */
  tempting: boolean
  /** The tool writes the text that it is given, mostly a long one: with another indentation, it is another call. */
  writes: boolean
  /** Later turns are told what its calls did, a line each. Of folders and the plan they are told in other ways. */
  retold: boolean
}

/** All that the program has to know of its own tools, apart from running and drawing them. */
const tools = {
  run_command: { feature: 'commands', agents: 'looking', tempting: false, writes: false, retold: false },
  monitor: { feature: 'other', agents: 'changing', tempting: false, writes: false, retold: false },
  read_file: { feature: 'files', agents: 'looking', tempting: false, writes: false, retold: false },
  list_directory: { feature: 'files', agents: 'looking', tempting: false, writes: false, retold: false },
  search_files: { feature: 'files', agents: 'looking', tempting: false, writes: false, retold: false },
  // Older chats, and agents that users have written, name it.
  calculate: { feature: 'files', agents: 'looking', tempting: true, writes: false, retold: false },
  write_file: { feature: 'files', agents: 'changing', tempting: false, writes: true, retold: false },
  edit_file: { feature: 'files', agents: 'changing', tempting: false, writes: true, retold: false },
  move_file: { feature: 'files', agents: 'changing', tempting: false, writes: false, retold: false },
  create_directory: { feature: 'files', agents: 'changing', tempting: false, writes: false, retold: false },
  delete_file: { feature: 'files', agents: 'changing', tempting: false, writes: false, retold: false },
  // As `calculate`
  make_file: { feature: 'files', agents: 'changing', tempting: false, writes: true, retold: true },
  web_search: { feature: 'search', agents: 'looking', tempting: true, writes: false, retold: true },
  fetch_url: { feature: 'search', agents: 'looking', tempting: true, writes: false, retold: true },
  update_plan: { feature: null, agents: 'looking', tempting: false, writes: false, retold: false },
  memory_view: { feature: 'memory', agents: 'none', tempting: false, writes: false, retold: false },
  memory_edit: { feature: 'memory', agents: 'none', tempting: false, writes: false, retold: false },
  search_chats: { feature: 'memory', agents: 'none', tempting: false, writes: false, retold: true },
  look_back: { feature: 'other', agents: 'none', tempting: false, writes: false, retold: false },
  generate_image: { feature: 'image', agents: 'changing', tempting: true, writes: false, retold: true },
  generate_video: { feature: 'video', agents: 'changing', tempting: true, writes: false, retold: true },
  use_skill: { feature: 'skills', agents: 'looking', tempting: false, writes: false, retold: true },
  read_skill_file: { feature: 'skills', agents: 'looking', tempting: false, writes: false, retold: false },
  save_skill: { feature: 'skills', agents: 'none', tempting: false, writes: false, retold: true },
  edit_video: { feature: 'studio', agents: 'changing', tempting: true, writes: false, retold: true },
  make_subtitles: { feature: 'studio', agents: 'changing', tempting: true, writes: false, retold: true },
  render_animation: { feature: 'studio', agents: 'changing', tempting: true, writes: false, retold: true },
  browser: { feature: 'browser', agents: 'changing', tempting: true, writes: false, retold: true },
  computer: { feature: 'computer', agents: 'changing', tempting: true, writes: false, retold: true },
  computer_apps: { feature: 'computer', agents: 'changing', tempting: false, writes: false, retold: true },
  make_slides: { feature: 'slides', agents: 'changing', tempting: true, writes: true, retold: true },
  draw_figure: { feature: 'slides', agents: 'changing', tempting: true, writes: false, retold: true },
  pdf_figures: { feature: 'other', agents: 'looking', tempting: true, writes: false, retold: true },
  pdf_page: { feature: 'other', agents: 'looking', tempting: true, writes: false, retold: true },
  more_tools: { feature: 'other', agents: 'changing', tempting: false, writes: false, retold: false },
  load_tools: { feature: 'mcp', agents: 'looking', tempting: false, writes: false, retold: false },
  agent: { feature: 'agents', agents: 'changing', tempting: false, writes: false, retold: true },
  send_message: { feature: 'other', agents: 'teammates', tempting: false, writes: false, retold: true },
  task_output: { feature: 'other', agents: 'looking', tempting: false, writes: false, retold: false },
  stop_task: { feature: 'other', agents: 'changing', tempting: false, writes: false, retold: true },
  // The older name of `stop_task`
  stop_agent: { feature: 'other', agents: 'changing', tempting: false, writes: false, retold: true },
  exit_plan_mode: { feature: 'other', agents: 'teammates', tempting: false, writes: false, retold: false },
  task_create: { feature: 'other', agents: 'teammates', tempting: false, writes: false, retold: true },
  task_update: { feature: 'other', agents: 'teammates', tempting: false, writes: false, retold: true },
  task_list: { feature: 'other', agents: 'teammates', tempting: false, writes: false, retold: false },
  task_get: { feature: 'other', agents: 'teammates', tempting: false, writes: false, retold: false },
  workflow: { feature: 'other', agents: 'changing', tempting: false, writes: false, retold: true },
  structured_output: { feature: 'other', agents: 'all', tempting: false, writes: false, retold: false },
  cron_create: { feature: 'other', agents: 'changing', tempting: false, writes: false, retold: true },
  cron_list: { feature: 'other', agents: 'changing', tempting: false, writes: false, retold: false },
  cron_delete: { feature: 'other', agents: 'changing', tempting: false, writes: false, retold: false },
  schedule_wakeup: { feature: 'other', agents: 'changing', tempting: false, writes: false, retold: false },
  scheduled_task_create: { feature: 'other', agents: 'changing', tempting: false, writes: false, retold: true },
  scheduled_task_list: { feature: 'other', agents: 'changing', tempting: false, writes: false, retold: false },
  scheduled_task_update: { feature: 'other', agents: 'changing', tempting: false, writes: false, retold: true },
} satisfies Record<string, ToolFacts>

/** A tool of ours. Those of the user's tool servers go by "mcp__…", and stay strings. */
export type ToolName = keyof typeof tools

export type RetoldTool = { [Name in ToolName]: (typeof tools)[Name]['retold'] extends true ? Name : never }[ToolName]

/** What the program does by itself in a turn, and shows as a call. */
export const ownSteps = ['verify', 'media_check', 'budget_check', 'worktree'] as const
export type OwnStep = (typeof ownSteps)[number]

/** Undefined for tools of tool servers, and those that a model has made up. */
export function toolFacts(name: string): ToolFacts | undefined {
  return lookUp<ToolFacts>(tools, isNativeComputerAction(name) ? 'computer' : name)
}

/** Looks that no sub-agent may take. */
const ownLooks: string[] = [
  'memory_view',
  'search_chats',
  'more_tools',
  'task_list',
  'task_get',
  'cron_list',
  'scheduled_task_list',
] satisfies ToolName[]

/** It makes, changes and runs nothing. */
export function onlyLooks(name: string): boolean {
  return ownLooks.includes(name) || (toolFacts(name)?.agents === 'looking' && name !== 'run_command')
}

export function isComputerTool(name: string): boolean {
  return toolFacts(name)?.feature === 'computer'
}
