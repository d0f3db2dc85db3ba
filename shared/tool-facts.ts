import { lookUp } from './look-up'
import type { UsageFeature } from './usage'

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
  /** It writes the text that it is given: with another indentation, it is another call. */
  writes: boolean
}

/** All that the program has to know of its own tools, apart from running and drawing them. */
const tools = {
  run_command: { feature: 'commands', agents: 'looking', tempting: false, writes: false },
  monitor: { feature: 'other', agents: 'changing', tempting: false, writes: false },
  read_file: { feature: 'files', agents: 'looking', tempting: false, writes: false },
  list_directory: { feature: 'files', agents: 'looking', tempting: false, writes: false },
  search_files: { feature: 'files', agents: 'looking', tempting: false, writes: false },
  write_file: { feature: 'files', agents: 'changing', tempting: false, writes: true },
  edit_file: { feature: 'files', agents: 'changing', tempting: false, writes: true },
  move_file: { feature: 'files', agents: 'changing', tempting: false, writes: false },
  create_directory: { feature: 'files', agents: 'changing', tempting: false, writes: false },
  delete_file: { feature: 'files', agents: 'changing', tempting: false, writes: false },
  web_search: { feature: 'search', agents: 'looking', tempting: true, writes: false },
  fetch_url: { feature: 'search', agents: 'looking', tempting: true, writes: false },
  update_plan: { feature: null, agents: 'looking', tempting: false, writes: false },
  memory_view: { feature: 'memory', agents: 'none', tempting: false, writes: false },
  memory_edit: { feature: 'memory', agents: 'none', tempting: false, writes: false },
  search_chats: { feature: 'memory', agents: 'none', tempting: false, writes: false },
  generate_image: { feature: 'image', agents: 'changing', tempting: true, writes: false },
  generate_video: { feature: 'video', agents: 'changing', tempting: true, writes: false },
  use_skill: { feature: 'skills', agents: 'looking', tempting: false, writes: false },
  read_skill_file: { feature: 'skills', agents: 'looking', tempting: false, writes: false },
  save_skill: { feature: 'skills', agents: 'none', tempting: false, writes: false },
  edit_video: { feature: 'studio', agents: 'changing', tempting: true, writes: false },
  make_subtitles: { feature: 'studio', agents: 'changing', tempting: true, writes: false },
  render_animation: { feature: 'studio', agents: 'changing', tempting: true, writes: false },
  browser: { feature: 'browser', agents: 'changing', tempting: true, writes: false },
  computer: { feature: 'computer', agents: 'changing', tempting: true, writes: false },
  computer_apps: { feature: 'computer', agents: 'changing', tempting: false, writes: false },
  make_slides: { feature: 'slides', agents: 'changing', tempting: true, writes: false },
  draw_figure: { feature: 'slides', agents: 'changing', tempting: true, writes: false },
  pdf_figures: { feature: 'other', agents: 'looking', tempting: true, writes: false },
  pdf_page: { feature: 'other', agents: 'looking', tempting: true, writes: false },
  load_tools: { feature: 'mcp', agents: 'looking', tempting: false, writes: false },
  agent: { feature: 'agents', agents: 'changing', tempting: false, writes: false },
  send_message: { feature: 'other', agents: 'teammates', tempting: false, writes: false },
  task_output: { feature: 'other', agents: 'looking', tempting: false, writes: false },
  stop_task: { feature: 'other', agents: 'changing', tempting: false, writes: false },
  // The older name of `stop_task`
  stop_agent: { feature: 'other', agents: 'changing', tempting: false, writes: false },
  exit_plan_mode: { feature: 'other', agents: 'teammates', tempting: false, writes: false },
  task_create: { feature: 'other', agents: 'teammates', tempting: false, writes: false },
  task_update: { feature: 'other', agents: 'teammates', tempting: false, writes: false },
  task_list: { feature: 'other', agents: 'teammates', tempting: false, writes: false },
  task_get: { feature: 'other', agents: 'teammates', tempting: false, writes: false },
  workflow: { feature: 'other', agents: 'changing', tempting: false, writes: false },
  structured_output: { feature: 'other', agents: 'all', tempting: false, writes: false },
  cron_create: { feature: 'other', agents: 'changing', tempting: false, writes: false },
  cron_list: { feature: 'other', agents: 'changing', tempting: false, writes: false },
  cron_delete: { feature: 'other', agents: 'changing', tempting: false, writes: false },
  schedule_wakeup: { feature: 'other', agents: 'changing', tempting: false, writes: false },
  scheduled_task_create: { feature: 'other', agents: 'changing', tempting: false, writes: false },
  scheduled_task_list: { feature: 'other', agents: 'changing', tempting: false, writes: false },
  scheduled_task_update: { feature: 'other', agents: 'changing', tempting: false, writes: false },
} satisfies Record<string, ToolFacts>

/** A tool of ours. Those of the user's tool servers go by "mcp__…", and stay strings. */
export type ToolName = keyof typeof tools

/** What the program does by itself in a turn, and shows as a call. */
export type OwnStep = 'verify' | 'media_check' | 'budget_check'

/** Undefined for tools of tool servers, the service's own, and those that a model has made up. */
export function toolFacts(name: string): ToolFacts | undefined {
  return lookUp<ToolFacts>(tools, name)
}
