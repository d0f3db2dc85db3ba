/*
 * Declares the four tools through which a model creates, changes, lists and reads the tasks of its
 * team. The descriptions tell the model how to work with the list; they enforce nothing, as the
 * rules themselves are checked in TaskList when a call arrives. The argument names have to match
 * the fields that the list reads there, such as addBlockedBy or activeForm.
 */
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import { taskStatuses } from './task-list'

const { text, choice, list } = toolArgument

/**
 * Shared by addBlocks and addBlockedBy. The list is more lenient than this declaration: a single
 * id, a number or "#3" works too, and ids after the fiftieth are dropped.
 */
const ids = list(text())

/**
 * Only taskId is required for an update, because a field left out keeps its value. An empty owner
 * is different from a missing one: it takes the owner away. The choices for status come from the
 * same array that the list checks against, so the two can't drift apart.
 */
export const teamTaskToolDefs = [
  functionTool(
    'task_create',
    'Add a task to the team\'s shared list: one self-contained piece of work with a clear deliverable (a function, a test file, a review, one angle of the research). Teammates claim pending tasks themselves, or the lead assigns one by setting its owner (task_update). About 5–6 tasks per teammate keeps everyone busy and lets work move between them. For an order, have a task wait for others (task_update with addBlockedBy). The description is all that the one who takes it gets: what to do, where, what is known, what "done" means.',
    {
      subject: text('A brief title, in the imperative ("Review the auth module"), in the user\'s language.'),
      description: text('What needs to be done, with the context needed.'),
      activeForm: text('Optional: what is being done while it is in progress ("Reviewing the auth module").'),
      metadata: { type: 'object', description: 'Optional: anything else to keep with it.' },
    },
    ['subject', 'description'],
  ),
  functionTool(
    'task_update',
    "Change a task of the shared list. Claim one with owner = your own name (a task that someone else owns isn't yours; the lead can reassign it). Start it with status in_progress (a task that waits for unfinished ones can't start; with no owner yet it becomes yours). Finish it with status completed only when it is really done (the deliverable exists, the tests pass): that frees the tasks waiting for it. Remove one with status deleted. addBlockedBy: ids that this task waits for; addBlocks: ids that wait for this one. Read the latest state (task_get) before you change one.",
    {
      taskId: text('The task\'s id ("3").'),
      status: choice(taskStatuses),
      subject: text(),
      description: text(),
      activeForm: text(),
      owner: text('A teammate\'s name, or "lead"; "" to leave it unowned.'),
      addBlocks: ids,
      addBlockedBy: ids,
      metadata: { type: 'object', description: 'Keys to merge in (a key set to null is removed).' },
    },
    ['taskId'],
  ),
  functionTool(
    'task_list',
    "The team's shared task list — each task's id, subject, status, owner and what it waits for — and who is on the team. After finishing a task, look here for the next one: pending, without an owner, not waiting for unfinished tasks (the lowest id first).",
    {},
  ),
  functionTool(
    'task_get',
    'One task of the shared list in full: its description, status, owner, what it waits for and what waits for it.',
    { taskId: text("The task's id.") },
    ['taskId'],
  ),
]
