/*
 * Builds the declarations of the tools with which a model starts sub-agents, writes to them, hands
 * in a plan, and reads or stops background tasks. Two declarations depend on the situation and
 * come from functions: one takes the kinds, models and limits that hold at the moment, the other
 * the caller's role in a team. The rest are constants made once, when the module loads. Nothing
 * here runs an agent: the texts are what the model goes by, so a change of wording can change how
 * it uses the tools.
 */
import type { AgentKind } from '../../../shared/agents'
import { ellipsize, oneLine } from '../../../shared/basics/values'
import type { FunctionTool } from '../../../shared/tools/tool'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import { forkKindName } from '../kinds/builtin-kinds'
import { paragraphs } from '../words/round-end'

/**
 * Each result is an object that can be spread, which is how a text property gets its enum further
 * down.
 */
const { text, integer, flag } = toolArgument

interface AgentChoices {
  /** How many work at once. */
  most: number
  /**
   * Listed in the description in this order, one line each.
   */
  kinds: readonly AgentKind[]
  /**
   * Adds the line about a copy of the caller. loadAgentKinds never returns that kind, because a
   * file with its name counts as unusable.
   */
  fork: boolean
  /**
   * Only the first eight are named in the description.
   */
  models: readonly string[]
  /**
   * Switches the paragraph about teammates and the properties teammate and mode together, so
   * neither is there without the other.
   */
  teams: boolean
}

export function agentToolDef({ most, kinds, fork, models, teams }: AgentChoices): FunctionTool {
  // The leading space belongs to the insert, so the sentence reads right with and without it: two
  // models a and b give " (a, b)", no models give nothing.
  const modelList = models.length > 0 ? ` (${models.slice(0, 8).join(', ')})` : ''
  // The kinds are joined with single line breaks and passed as one argument, which keeps the list
  // together as one block. With teams off, the teammate argument is false instead of a text.
  const description = paragraphs(
    'Start a sub-agent: a fresh assistant with its own context that works on one task on its own and gives back a report. Only the report comes back, not its steps.',
    ['Kinds (subagent_type):', ...kinds.map(kindLine), ...(fork ? [forkLine] : [])].join('\n'),
    `Several in one step run side by side, ${most} at most at once; more wait their turn. Use them to split a large task into independent parts, to keep long searches and verbose output out of your context, or to look at something from several independent angles.`,
    'It sees nothing of this conversation (except a fork), so the prompt must carry everything: the goal, what is known, where to look, what to leave out, and what the report must contain.',
    "run_in_background: true starts it and returns at once: carry on or finish your answer, and its report comes as a notification — don't wait for it or check on it. Otherwise you wait for the report in this call.",
    'name is a short name for messages later (send_message); a finished sub-agent goes on from where it stopped when you message it. description is 3–8 words for the user, in their language.',
    'isolation: "worktree" has it work in a git worktree of its own (a copy of the repository on a new branch, as last committed: uncommitted changes are missing there), its changes kept apart from the user\'s files until they are merged: for changes to look at first, or several sub-agents changing code side by side. It needs a folder that is a git repository.',
    `model: "inherit" (the default), one of the models set up${modelList}, or an alias like "sonnet", "opus", "haiku".`,
    teams &&
      'teammate: true starts a teammate of your agent team instead of a one-off sub-agent: a long-lived assistant with a name (required), working in the background and staying on the team between turns. It works through the shared task list and messages you and the other teammates by name; you get its last message each time it goes idle. mode: "plan" has a teammate plan first, changing nothing, and send you its plan before it does the work.',
    "It can't ask the user anything. Don't use one for what a call or two of your own tools can do.",
  )
  // Spreading false adds no keys, so without teams the object lacks both teammate properties. The
  // enums with a single value leave the model one way to say no: omitting the property.
  const properties = {
    description: text('3–8 words for the user, in the user\'s language (e.g. "调研 GaN 器件的可靠性").'),
    prompt: text('The complete task for the sub-agent.'),
    subagent_type: text('The kind of sub-agent (default general-purpose).'),
    name: text('Optional: a name to send it messages later.'),
    model: text('Optional: "inherit", an alias (sonnet, opus, haiku) or a model id.'),
    run_in_background: flag('Start it and go on without waiting; its report comes as a notification.'),
    isolation: { ...text('Optional: "worktree" to work in a git worktree of its own.'), enum: ['worktree'] },
    ...(teams && {
      teammate: flag('Start a teammate of your agent team (needs name).'),
      mode: {
        ...text('A teammate only: "plan" — it plans first, read-only, and sends you its plan before doing the work.'),
        enum: ['plan'],
      },
    }),
  }
  // This list holds for every call, so a teammate's need for a name can stand only in the texts.
  return functionTool('agent', description, properties, ['description', 'prompt'])
}

/**
 * Gives one line for each kind: line breaks in a description become spaces, and description and
 * tools are each cut to 300, so a long definition file can't swell the text. A kind Plan with the
 * tools Read and Grep ends in "(tools: Read, Grep)"; one without a tool list gets no bracket.
 */
function kindLine({ name, description, tools }: AgentKind): string {
  const line = description.replace(/\s+/g, ' ')
  return `- ${name}: ${ellipsize(line, 300)}${tools ? ` (tools: ${ellipsize(oneLine(tools.join(', ')), 300)})` : ''}`
}

/**
 * Written by hand because forkOf gives the copy an empty description, so kindLine would have
 * nothing to say about it.
 */
const forkLine = `- ${forkKindName}: A copy of you with the whole conversation so far (your context, tools and model), for a side task that needs what has been said. Cheap to start: it shares your cache.`

/**
 * The texts are split by who reads them. The two about shutdown are halves of one exchange, and
 * the message types in them are plain text: a type renamed elsewhere must be changed here too.
 */
const messageUses = {
  toAgents:
    'Send a message to a sub-agent or teammate by its id or name. One that is running reads it before its next step; one that has finished (or an idle teammate) goes on from where it stopped, in the background, and its reply comes as a notification. A sub-agent can write to "main" (the main assistant).',
  askShutdown:
    'To end a teammate, send it the message {"type": "shutdown_request", "reason": "…"}: it finishes what it is doing and shuts down, or says why it should go on.',
  toTeam:
    'Send a message to the team lead ("lead") or to another teammate by name. One that is working reads it before its next step; an idle one wakes up and goes on with it. To reach everyone, send one message to each.',
  answerShutdown:
    'A shutdown request comes with a request_id. Answer it with the message {"type": "shutdown_response", "request_id": "…", "approve": true} to shut down once your work is saved, or with approve: false and a "reason" to keep going.',
}

/**
 * Without a team the caller only hears about sub-agents. A lead also learns how to ask for a
 * shutdown; a teammate learns how to answer one, and hears of the team in place of sub-agents.
 */
export function sendMessageToolDef(team?: 'lead' | 'teammate'): FunctionTool {
  const { toAgents, askShutdown, toTeam, answerShutdown } = messageUses
  const uses = team === 'teammate' ? [toTeam, answerShutdown] : team ? [toAgents, askShutdown] : [toAgents]
  // The addresses follow the same split. "The JSON object above" refers to the tool's description,
  // so it is said only to team members, whose description contains such an object.
  const properties = {
    to: text(
      team === 'teammate'
        ? 'A teammate\'s name, or "lead".'
        : 'The sub-agent\'s id or name; "main" for the main assistant.',
    ),
    message: text(
      team
        ? 'What to say: complete, they have only what you write — or a protocol message, as the JSON object above.'
        : 'What to say: complete, it has only what you write.',
    ),
    summary: text('Optional: 5–10 words for the user.'),
  }
  return functionTool('send_message', uses.join(' '), properties, ['to', 'message'])
}

/**
 * Belongs to mode "plan" of the agent tool: a teammate started that way hands its plan to the lead
 * here.
 */
export const exitPlanModeToolDef = functionTool(
  'exit_plan_mode',
  "You are in plan mode: call this with your plan when it is ready. The plan goes to the lead for approval; then you leave plan mode and get your full tools to carry it out. Don't call it before you have looked at what you need to.",
  {
    plan: text(
      'The plan: the approach, the steps in order, the files to change and what changes in each, how you will check it.',
    ),
  },
  ['plan'],
)

/**
 * Shared by the two tools below, so that both describe the id in the same way.
 */
const taskId = text("The task's id (a sub-agent's name also works).")

/**
 * The default and the upper limit of timeout are only told to the model; this declaration doesn't
 * enforce them.
 */
export const taskOutputToolDef = functionTool(
  'task_output',
  "What a background task has produced so far: a command's output since you last read it and whether it has ended (its exit code), a monitor's latest lines, or what a sub-agent or a workflow has reported (or how far it is), also long ago. You are told anyway when a task ends: read it only when you need the output before then. With block: true it waits until the task ends, at most timeout ms — only when there is nothing else to do meanwhile.",
  {
    task_id: taskId,
    block: flag('Wait until it ends (default false).'),
    offset: integer(
      "Reads from this character on: a command's whole output instead of what is new, or the rest of a long report.",
    ),
    timeout: integer('With block: the most milliseconds to wait (default 30000, at most 600000).'),
  },
  ['task_id'],
)

/**
 * Ends the work at once, unlike a shutdown request, which a teammate may turn down.
 */
export const stopTaskToolDef = functionTool(
  'stop_task',
  'Stop a background task now: a sub-agent (by its id or name — it ends with what it has so far), a command running in the background, or a monitor (by its task id).',
  { task_id: taskId },
  ['task_id'],
)
