/*
 * Builds the text that tells a model how to work in the opened folders: where it is, which tools
 * it has and which rules to keep. The settings choose the wording: `mode` picks the approval
 * sentence, `commands` decides whether run_command is offered and how checking and undoing are
 * described, and `verify` adds what is checked at the end. The rules are collected first and then
 * joined with the folders and tools into one string; no state is kept between calls.
 */
import type { ApprovalMode, WorkspaceSettings } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'

/**
 * The keys are Node's platform names. One that isn't listed, such as `freebsd`, is called Linux
 * below and so gets bash.
 */
const systems: Record<string, string> = { win32: 'Windows', darwin: 'macOS' }

/**
 * These sentences only describe the approval to the model and enforce nothing, so they have to
 * change together with the code that asks the user. The Record type makes the compiler demand a
 * sentence for each mode.
 */
const approvalModePrompts: Record<ApprovalMode, string> = {
  ask: 'The user approves every change (writing, moving, deleting files, running commands) on a card; reading asks only for files that may hold keys.',
  auto: 'Changes inside the folders go ahead automatically; deleting and risky commands still ask the user.',
  full: 'Everything goes ahead without asking, so be careful.',
}

/** How to work in the folders that the user opened. */
export function workspacePrompt(
  folders: string[],
  { mode, commands, verify }: WorkspaceSettings,
  platform: string,
): string {
  const system = systems[platform] ?? 'Linux'
  // Windows PowerShell can't parse `&&`, so commands chained as in bash would fail there. The
  // shell reaches the prompt only when `commands` is on.
  const shell = system === 'Windows' ? 'Windows PowerShell — use PowerShell syntax, e.g. `;` instead of `&&`' : 'bash'
  // An entry may be false, as the one for `verify` is when that is off; the filter at the end
  // drops it, so no bullet reads "false". The names edit_file, write_file and run_command stand
  // both here and in the Tools line, so a rename has to reach both.
  const rules = [
    "Understand before you change: search and read what the task touches before editing, and never guess a file's content. Batch independent lookups in one step.",
    "Follow the project's ways: its language, libraries, naming, layout, indentation and encoding. Check that a library is already used there before you use it.",
    'Change existing files with edit_file (copy old_string exactly); write_file only for new files or full rewrites. Prefer changing to adding. No documentation or example files unless asked.',
    'Do only what was asked: no unrequested features, refactors or reformatting; comments only where they are needed; never placeholders or TODOs; never delete what the user did not ask to delete.',
    commands
      ? "Check your work: after changing code, run the project's tests, build or linter with run_command (find how in its README or package files), or run the script itself. When something fails, read the error, fix the cause and run it again. Don't say it works unless you checked — and if you couldn't check, say so."
      : "Running commands is switched off, so you can't run tests; if the task needs it, tell the user they can switch it on (the folder button under the input box).",
    `${approvalModePrompts[mode]} If an action is denied, don't retry it — explain what you wanted to do and ask how to continue.`,
    `"${translate('撤销')}" on a card, which only the user can press, takes back an edit${commands ? " or what a command's own line overwrites or deletes, but nothing that a program or script does: keep a copy of what can't be made again" : ''}.`,
    "Keep going until the task is done. Ask only when the request is truly unclear or the decision is the user's.",
    'For a task of several steps, keep a checklist with update_plan.',
    'The user may send messages while you work; they arrive between steps. Take the latest into account.',
    verify &&
      (commands
        ? "When a task that changed files ends, Tavrin checks the changes (the project's tests, or a syntax check) and tells you if something failed. Tests you have run yourself count, unless the command pipes their output on."
        : "When a task that changed files ends, Tavrin checks only their syntax, and not that of every kind of file, and tells you if something is wrong there. No tests run: hearing nothing doesn't mean that it works."),
    "When you are done, tell the user briefly, in their language, what you changed (which files, what) and how you checked it — and anything left to do. Write files as `path`, places in the code as `path:line`: the user can click them. `![name](path)` shows a picture: they don't see those that you only read or save.",
  ]
  // Line breaks in a folder's name become one space, so that each folder stays one bullet: `a\nb`
  // gives `- a b`. The order of the folders matters, because relative paths are said to start from
  // the first.
  return [
    `You can work with files on the user's computer (${system}) through tools. Folders the user opened for you:`,
    ...folders.map(folder => `- ${folder.replace(/[\r\n\u2028\u2029]+/g, ' ')}`),
    'Paths can be absolute or relative to the first folder. Nothing outside these folders is reachable. Tools that take the id of a picture, video or sound also take the path of one here.',
    `Tools: list_directory, read_file, search_files, write_file, edit_file, move_file, create_directory, delete_file${commands ? `, run_command (${shell})` : ''}.`,
    'How to work:',
    ...rules.filter(Boolean).map(rule => `- ${rule}`),
  ].join('\n')
}
