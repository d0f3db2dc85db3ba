/*
 * Declares the file tools as data for the model: a name, a description, the arguments and, as the
 * last array, those a call must give. Nothing here touches a disk. The descriptions also steer the
 * model from one tool to another, as from `write_file` to `edit_file`, and they name those tools
 * and arguments in plain strings, which no type check follows when something is renamed.
 * `read_file` is declared twice, in the list and alone for chats without a folder, so the name by
 * itself does not tell which description the model was given.
 */
import type { FunctionTool } from '../../../shared/tools/tool'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'

/**
 * Each helper describes one argument by its text; `choice` takes the allowed values first.
 * `text()` without words leaves an argument to its name, as `path` in `edit_file`. Ranges and
 * defaults stand only in the words: `depth` says 1-3 and default 1, but `integer` gets no numbers
 * to enforce, so a change to such a limit has to be made here and where the call is carried out.
 * An argument missing from the last array may be left out: `write_file` demands `path` alone,
 * because `file` can take the place of `content`, and `list_directory` has no such array, so it
 * can be called with nothing.
 */
const { text, integer, flag, choice } = toolArgument

/** What the model reads about the file tools, in the order in which it gets them. */
export const fileToolDefs: FunctionTool[] = [
  functionTool(
    'list_directory',
    'List the files (with size and date) and folders of a directory inside the folders the user opened. Use it to get your bearings in an unknown project (depth 2 or 3 shows a tree). To find a file by name or a piece of text, search_files is quicker than listing folder after folder.',
    {
      path: text('Directory path (absolute, or relative to the first authorised folder). Defaults to that folder.'),
      depth: integer('How many levels to list (1-3). Default 1.'),
    },
  ),
  functionTool(
    'read_file',
    'Read a file. Text and code come back as they are, under a header with the number of lines in the file and which of them these are; PDF, Word, Excel and PowerPoint files are converted to text, pictures are shown. Read a file before you change it, and read what the task touches instead of guessing. In a long file, find the part with search_files first, then read those lines with offset and limit. When you need several files, ask for them together in one step.',
    {
      path: text('File path.'),
      offset: integer('First line to read (1-based). Optional.'),
      limit: integer('Number of lines to read. Optional (default up to 2000).'),
    },
    ['path'],
  ),
  functionTool(
    'search_files',
    'Find files by name, or the lines of texts and documents that contain a text (case-insensitive). This is how to look things up: where a function is defined, what calls it. Use it instead of run_command with grep, find, dir or findstr. Searches that do not depend on each other can go in one step.',
    {
      query: text('Text to look for (case-insensitive). For names, * and ? wildcards work.'),
      path: text('Directory to search in. Defaults to all authorised folders.'),
      mode: choice(['name', 'content', 'both'], 'Search file names, file contents, or both (default).'),
    },
    ['query'],
  ),
  functionTool(
    'write_file',
    'Create a file, or replace one with entirely new content. Missing parent folders are made. For a file that exists, read it first and prefer edit_file: rewriting content you have not read loses it. Create no files that the task does not need: no extra README, notes or examples.',
    {
      path: text(),
      content: text('The full new content of the file.'),
      file: text(
        'Instead of content, to save a copy as it is: the id of a deck or picture of this chat (d1, i1), or a path.',
      ),
    },
    ['path'],
  ),
  functionTool(
    'edit_file',
    'Replace one exact piece of text in a file: the usual way to change code. Read the file first. old_string must be copied exactly as read_file showed it (spaces, tabs, quotes, line breaks) and must occur only once: include a line or two around it, or set replace_all to change every occurrence (for renaming). Keep the indentation and style of the file.',
    {
      path: text(),
      old_string: text('Exact text to replace.'),
      new_string: text('Replacement text.'),
      replace_all: flag('Replace every occurrence. Default false.'),
    },
    ['path', 'old_string', 'new_string'],
  ),
  functionTool(
    'move_file',
    'Move or rename a file or folder. Missing parent folders are made.',
    { from: text('Current path.'), to: text('New path.') },
    ['from', 'to'],
  ),
  functionTool('create_directory', 'Create a folder.', { path: text('Folder path.') }, ['path']),
  functionTool(
    'delete_file',
    'Move a file or folder to the recycle bin. Only when the user asked for it.',
    { path: text('Path to delete.') },
    ['path'],
  ),
]

/** Where no folder is open. */
export const sentFileToolDef = functionTool(
  'read_file',
  'Read a file that the user sent earlier in this chat and that is no longer before you, or read on where their message has only its beginning. Pictures are shown. Of a text, the answer tells how many lines there are, and which of them these are.',
  {
    path: text("The file's name."),
    offset: integer('First line to read (1-based).'),
    limit: integer('Number of lines to read. Optional (default up to 2000).'),
  },
  ['path'],
)
