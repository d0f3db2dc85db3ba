/*
 * Builds sample conversations about work in a folder: one with file steps and one with commands,
 * both run from the same home path. fileCall and commandCall put together the call and its card,
 * and the builders vary the outcome: done, failed, denied, undone, running or waiting for
 * approval. Diffs are written as plain text and turned into rows by diff, and one piece of test
 * output serves several commands.
 */
import type { Conversation, ToolPart } from '../../shared/chat/conversation'
import type { CommandMeta, DiffRow, FileChangeMeta, FileOperation } from '../../shared/workspace'
import { answer, chat, type Say, sent, text, tool } from './record'

const home = '/home/ding/thesis'
/**
 * A path long enough to strain a narrow card. The move further down uses it for both ends, so two
 * long paths have to fit in one step.
 */
const deep = `${home}/chapters/03-experiments/ablations/2025-03-joseph-form/results/covariance-after-10000-steps.md`

/**
 * The arguments carry the path as the model gave it, often relative, and the card carries the full
 * one. The two are passed separately and nothing here compares them, so a change to one has to be
 * made in the other. Without a path in meta the card has an empty one.
 */
function fileCall(
  name: string,
  args: object,
  op: FileOperation,
  meta: Partial<FileChangeMeta> = {},
  more: Partial<ToolPart> = {},
): ToolPart {
  return tool(name, args, { meta: { kind: 'fs', op, path: '', ...meta }, ...more })
}

/**
 * The first character of a line becomes the kind and the rest the text: '-    P' turns into '-'
 * and '    P'. The cast checks nothing, so every line must begin with a valid mark; an unchanged
 * line needs its leading space, and an empty line would give an empty kind.
 */
const diff = (text: string): DiffRow[] =>
  text.split('\n').map(line => ({ t: line.charAt(0) as DiffRow['t'], s: line.slice(1) }))

/** Every way in which a step with files can stand. */
export function fileChat(say: Say): Conversation {
  // Five rows: a place marker, one unchanged line, one removed and two added. The cards that use
  // it write added: 2 and removed: 1 by hand, so those numbers must change along with this text.
  const edit = diff(
    `@${say('…第 41 行起', '…from line 41')}\n     K = P @ H.T @ np.linalg.inv(S)\n-    P = (I - K @ H) @ P\n+    A = I - K @ H\n+    P = A @ P @ A.T + K @ R @ K.T`,
  )
  // Joining leaves no line break at the end, so diff returns exactly 60 rows, as the card's added:
  // 60 says.
  const long = diff(
    Array.from({ length: 60 }, (_, i) => `+${i + 1}. ${say('一行新的笔记', 'one more line of notes')}`).join('\n'),
  )
  // The first two calls of the last answer have args as raw JSON text that breaks off, as it does
  // while a model is still writing: one stops inside a path, the other inside 12,400 characters of
  // content. Neither can be parsed whole. The third waits for approval and shows its diff there,
  // without a card.
  return chat('files', say('文件步骤', 'Steps with files'), [
    sent(say('整理论文文件夹', 'Tidy up the thesis folder')),
    answer([
      fileCall('list_directory', {}, 'list', { path: home, count: 24 }),
      fileCall('read_file', { path: 'notes/kalman-notes.md' }, 'read', {
        path: `${home}/notes/kalman-notes.md`,
        count: 186,
      }),
      fileCall('read_file', { path: deep }, 'read', { path: deep, count: 12_480 }),
      fileCall('search_files', { query: 'np.linalg.inv' }, 'search', { path: home, count: 3 }),
      fileCall('edit_file', { path: 'src/filter.py' }, 'edit', {
        path: `${home}/src/filter.py`,
        diff: edit,
        added: 2,
        removed: 1,
        backup: 'a',
      }),
      fileCall('write_file', { path: 'notes/new.md' }, 'write', {
        path: `${home}/notes/new.md`,
        diff: long,
        added: 60,
        created: true,
      }),
      fileCall('edit_file', { path: 'src/old.py' }, 'edit', {
        path: `${home}/src/old.py`,
        diff: edit,
        added: 2,
        removed: 1,
        undone: true,
      }),
      fileCall('move_file', { from: 'a.md', to: 'notes/a.md' }, 'move', {
        path: `${home}/a.md`,
        to: `${home}/notes/a.md`,
      }),
      fileCall('move_file', { from: deep, to: deep }, 'move', { path: deep, to: deep }),
      fileCall('create_directory', { path: 'figures' }, 'mkdir', { path: `${home}/figures`, created: true }),
      fileCall('delete_file', { path: 'tmp.txt' }, 'delete', { path: `${home}/tmp.txt`, backup: 'b' }),
      fileCall(
        'edit_file',
        { path: 'src/filter.py' },
        'edit',
        { path: `${home}/src/filter.py`, error: say('没有找到要替换的文字', 'The text to replace was not found') },
        { status: 'error' },
      ),
      fileCall('delete_file', { path: 'src' }, 'delete', { path: `${home}/src` }, { status: 'denied' }),
    ]),
    sent(say('继续', 'Go on')),
    answer(
      [
        text(say('还有几处要改。', 'A few more places.')),
        tool('read_file', {}, { args: '{"path":"notes/kal', status: 'running' }),
        tool('write_file', {}, { args: `{"path":"notes/long.md","content":"${'x'.repeat(12_400)}`, status: 'running' }),
        tool(
          'write_file',
          { path: 'src/filter.py' },
          {
            status: 'waiting',
            approval: {
              risk: 'write',
              title: say('覆盖 thesis/src/filter.py', 'Overwrite thesis/src/filter.py'),
              diff: edit,
            },
          },
        ),
      ],
      { status: 'streaming', finishedAt: undefined },
    ),
  ])
}

/**
 * The command is read from the merged card, so it reaches the arguments even when more clears the
 * card with meta: undefined, as the last two calls do. A name in more replaces run_command, which
 * is how the monitor steps are made.
 */
function commandCall(meta: Partial<CommandMeta>, more: Partial<ToolPart> = {}): ToolPart {
  const full: CommandMeta = { kind: 'cmd', command: 'make test', cwd: home, ...meta }
  return tool(more.name ?? 'run_command', { command: full.command }, { meta: full, ...more })
}

/**
 * The text begins right after the backtick and ends with a line break, so repeat(4) stacks whole
 * copies without gluing lines together. The 14 collected items match the 14 marks in the row of
 * results.
 */
const pytest = `============================= test session starts ==============================
platform linux -- Python 3.12.3, pytest-8.2.0
collected 14 items

tests/test_filter.py ..........F...                                      [100%]

=================================== FAILURES ===================================
>       assert error < 0.3
E       assert 0.31 < 0.3
`

/** Commands and what is watched, in the foreground, in the background and after their end. */
export function commandChat(say: Say): Conversation {
  // The const on why keeps the literal 'asked'; as a plain string it would not fit a type that
  // lists the allowed reasons.
  const task = { id: 'sh-4f2a', running: true, startedAt: 0, why: 'asked' as const }
  // Same task with the same id, so it reads as the later state of one process. The spread comes
  // first so that running: false wins.
  const ended = { ...task, running: false, endedAt: 1 }
  const tests = say('跑一遍测试', 'Run the tests')
  // Pairs that are easy to mix up stand side by side: success with output and with an empty
  // string, a failure by exit code and one by an error without a code, a task that still runs and
  // one that was stopped and has null as its exit code. The running call has no card, so its
  // output is passed on the part itself.
  return chat('commands', say('命令步骤', 'Steps with commands'), [
    sent(say('跑测试', 'Run the tests')),
    answer([
      commandCall({ exitCode: 0, output: '14 passed in 0.42s\n' }),
      commandCall({ exitCode: 2, output: pytest, description: tests }, { status: 'error' }),
      commandCall({ exitCode: 0, output: '' }),
      commandCall({
        command: 'python -m http.server 8000 --directory build/html --bind 127.0.0.1 > /dev/null 2>&1',
        bg: task,
      }),
      commandCall({ bg: { ...ended, stopped: true }, exitCode: null, output: 'Serving on 8000\n' }),
      commandCall({ error: say('没有开启运行命令', 'Commands are off') }, { status: 'error' }),
      commandCall({}, { status: 'denied' }),
      commandCall(
        {
          command: 'tail -f train.log | grep loss',
          bg: task,
          monitor: { events: 12 },
          output: 'loss 0.31\nloss 0.29\n',
        },
        { name: 'monitor' },
      ),
      commandCall(
        { command: 'wss://example.org/feed', bg: ended, monitor: { events: 3, expired: true } },
        { name: 'monitor' },
      ),
    ]),
    sent(say('再来一次', 'Once more')),
    answer(
      [
        commandCall({}, { status: 'running', meta: undefined, output: pytest.repeat(4) }),
        commandCall(
          {},
          {
            status: 'waiting',
            meta: undefined,
            approval: { risk: 'command', title: 'make test', detail: 'make test && make figures', cwd: '~/thesis' },
          },
        ),
      ],
      { status: 'streaming', finishedAt: undefined },
    ),
  ])
}
