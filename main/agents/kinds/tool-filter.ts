/*
 * Decides whether an agent of a given kind may use a tool. Fixed facts about the tool come first,
 * then the kind's limits on reading and servers, then its list of barred tools and last its list
 * of granted ones. Both lists go through the same matcher, which translates names from definition
 * files into our own and handles `mcp__` patterns apart.
 */
import type { AgentKind } from '../../../shared/agents'
import { type ToolName, toolFacts } from '../../../shared/tools/tool-facts'

/** Whether agents of a kind see a tool and may call it. `server`: the tool server that it comes from. */
export function isToolAllowedForKind(kind: AgentKind, tool: string, server?: string): boolean {
  // `all` and `none` settle the matter before the kind's own lists are looked at. A tool without
  // facts goes on to the checks below.
  const agents = toolFacts(tool)?.agents
  if (agents === 'all') return true
  if (agents === 'none') return false
  // Null marks one of our own tools. Otherwise the given server wins over the name, from which
  // `mcp__files__read` would yield `files`.
  const from = tool.startsWith('mcp__') ? (server ?? tool.split('__')[1] ?? '') : null
  if (from === null && kind.readOnly && agents !== 'looking') return false
  // A missing list lets every server through to the next checks, an empty one none.
  if (from !== null && kind.mcpServers && !kind.mcpServers.some(entry => isSameServer(entry, from))) return false
  const matches = (entry: string) => toolEntryMatches(entry, tool, from)
  // Must stay ahead of the grants: an entry in both lists is barred, and so is a memory tool that
  // is named here.
  if (kind.disallowed?.some(matches)) return false
  // No list grants whatever got this far; an empty list grants nothing but the memory tools, and
  // those just to a kind with memory.
  if (!kind.tools || (kind.memory && memoryFileTools.has(tool))) return true
  return kind.tools.some(matches)
}

/** An agent needs them to keep its memory folder. */
const memoryFileTools = new Set<string>(['read_file', 'write_file', 'edit_file', 'list_directory'] satisfies ToolName[])

/**
 * One foreign name covers the whole group, so granting or barring `bash` also decides on moving
 * and deleting files.
 */
const commandTools: ToolName[] = ['run_command', 'move_file', 'delete_file', 'task_output', 'stop_task']
const agentTools: ToolName[] = ['agent', 'send_message', 'stop_task', 'task_output']

/** Names by which definition files may call our tools, in lower case. */
const foreignToolNames = new Map<string, string[]>(
  Object.entries<ToolName[]>({
    read: ['read_file'],
    write: ['write_file', 'create_directory'],
    edit: ['edit_file'],
    multiedit: ['edit_file'],
    notebookedit: ['edit_file'],
    glob: ['list_directory', 'search_files'],
    grep: ['search_files'],
    ls: ['list_directory'],
    bash: commandTools,
    powershell: commandTools,
    bashoutput: ['task_output'],
    taskoutput: ['task_output'],
    killshell: ['stop_task'],
    taskstop: ['stop_task'],
    monitor: ['monitor', 'task_output', 'stop_task'],
    webfetch: ['fetch_url'],
    websearch: ['web_search'],
    todowrite: ['update_plan'],
    taskcreate: ['update_plan', 'task_create'],
    taskupdate: ['update_plan', 'task_update'],
    tasklist: ['update_plan', 'task_list'],
    taskget: ['update_plan', 'task_get'],
    exitplanmode: ['exit_plan_mode'],
    agent: agentTools,
    task: agentTools,
    sendmessage: ['send_message'],
    skill: ['use_skill', 'read_skill_file'],
    listmcpresourcestool: ['load_tools'],
    readmcpresourcetool: ['load_tools'],
  }),
)

/** `server` is null for a tool of our own. */
function toolEntryMatches(entry: string, tool: string, server: string | null): boolean {
  if (entry === '*') return true
  if (!/^mcp__/i.test(entry)) return mapForeignToolName(entry).includes(tool)
  if (server === null) return false
  const pattern = entry.slice('mcp__'.length)
  if (pattern === '' || pattern === '*') return true
  // `mcp__github` has no tool part and so covers the whole server; `mcp__github__create_issue`
  // also needs the tool's name to end in `__create_issue`.
  const [serverPart = '', toolPart] = pattern.split('__')
  return isSameServer(serverPart, server) && (!toolPart || toolPart === '*' || tool.endsWith(`__${toolPart}`))
}

function mapForeignToolName(entry: string): string[] {
  const name = entry.trim().replace(/\(.*\)$/s, '')
  return foreignToolNames.get(name.toLowerCase()) ?? [name]
}

/**
 * `My Server` and `my-server` both become `myserver`. A name with nothing left matches no server,
 * not even another empty one.
 */
function isSameServer(entry: string, server: string): boolean {
  const plain = (name: string) => name.toLowerCase().replace(/[\s_-]/g, '')
  return plain(entry) !== '' && plain(entry) === plain(server)
}
