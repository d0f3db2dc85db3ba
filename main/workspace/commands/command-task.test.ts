/*
 * Runs real commands through a CommandTurn and checks what the model is told, what the task list
 * and the cards hold and which processes live on. A turn gathers tasks, notes, cards and live
 * output, and the expectations read these beside the result of run. What a background command
 * tells later comes by readTaskOutput or as a note, so such tests wait with until or task.ended
 * first. Tests that stub the environment put it back in onTestFinished, which also runs after a
 * failed expectation.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { lacks } from '../../../tests/lacks'
import { isRunning } from '../../../tests/program/processes'
import { openMainLog } from '../../shell/log'
import { endAllSessions } from '../../shell/processes/process-sessions'
import { CommandTurn, until } from './command.fixture'
import { readTaskOutput } from './shell-task'

/** Of a process that a command told us. */
const pidIn = (text: string | undefined) => Number(/pid (\d+)/.exec(text ?? '')?.[1])
/**
 * Looks without waiting. Tests that want to wait spread it and override block and timeoutMs;
 * nothing can abort its signal.
 */
const justLook = { block: false, timeoutMs: 0, signal: new AbortController().signal }

describe.skipIf(lacks.shell)('commands', () => {
  test('the model gets the exit code and the output', async () => {
    const turn = new CommandTurn()
    // The two streams may arrive in either order, so both pass, but each line has to be whole.
    expect(await turn.run('echo 好; echo bad >&2')).toMatchObject({
      ok: true,
      text: expect.stringMatching(/^退出码 0\n(好\nbad|bad\n好)\n$/),
      meta: { kind: 'cmd', exitCode: 0 },
    })
    // Any code but 0 makes the result not ok, and a remark stands in for empty output.
    expect(await turn.run('exit 3')).toMatchObject({ ok: false, text: '退出码 3\n（没有输出）' })
    // At the end of its input read fails with 1, which echo prints, while the command itself ends
    // with 0. With an input left open it would wait until its time is up.
    expect(await turn.run('read x; echo "got $?"')).toMatchObject({ text: '退出码 0\ngot 1\n' }) // nobody types
    // Sorted, as the order of the writers isn't fixed: tee gives a twice, echo gives b, and the
    // empty string follows the last line end.
    expect((await turn.run('echo a | tee /dev/stderr; echo b >/dev/stdout')).text.split('\n').sort()).toEqual(
      ['', 'a', 'a', 'b', '退出码 0'], // they are opened by name, as by a program that takes a file
    )
    expect(turn.tasks).toEqual([]) // short ones are never listed
    expect(turn.live).toContain('好')
  })

  test("the programs of the user's terminal are found, though a login shell may forget where they are", async () => {
    const folder = mkdtempSync(join(tmpdir(), 'programs-'))
    writeFileSync(join(folder, 'greet'), '#!/bin/sh\necho hello', { mode: 0o755 })
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
    onTestFinished(() => {
      vi.unstubAllEnvs()
      rmSync(folder, { recursive: true })
    })
    expect((await new CommandTurn().run('greet')).text).toBe('退出码 0\nhello\n')
  })

  test("on macOS the user's own programs come before the system's, though a login shell puts those first", async () => {
    const home = mkdtempSync(join(tmpdir(), 'home-'))
    for (const name of ['system', 'own']) {
      mkdirSync(join(home, name))
      writeFileSync(join(home, name, 'python'), `#!/bin/sh\necho ${name}`, { mode: 0o755 })
    }
    // The profile puts system first and the stubbed PATH puts own first, so the word that python
    // prints tells which order won.
    writeFileSync(join(home, '.bash_profile'), `PATH=${home}/system:${home}/own:$PATH`)
    vi.stubEnv('HOME', home)
    // Lets the macOS case run on other systems, too.
    vi.stubEnv('OSTYPE', 'darwin23')
    vi.stubEnv('PATH', `${home}/own:${home}/system:${process.env.PATH}`)
    onTestFinished(() => {
      vi.unstubAllEnvs()
      rmSync(home, { recursive: true })
    })
    expect((await new CommandTurn().run('python')).text).toBe('退出码 0\nown\n')
  })

  test.skipIf(lacks.git)('looking how a folder stands starts no program that it names itself', async () => {
    // Git would run the fsmonitor command during a status. It would leave a file named ran, which
    // ls would then print, so empty output proves that it never started.
    const make = 'cd "$(mktemp -d)" && git init -q && git config core.fsmonitor "touch ran; false"'
    expect((await new CommandTurn().run(`${make} && git status --short; ls`)).text).toBe('退出码 0\n（没有输出）')
  })

  test.skipIf(lacks.git)('git opens no editor, in which nobody could type', async () => {
    const commit = 'git -c user.name=Ada -c user.email=ada@lake.test commit -q --allow-empty'
    // An amend without a message opens an editor. Were it the one in EDITOR, false would fail, the
    // chain would stop and the log would print nothing.
    const make = `cd "$(mktemp -d)" && git init -q && export EDITOR=false && ${commit} -m first`
    expect((await new CommandTurn().run(`${make} && ${commit} --amend && git log --format=%s`)).text).toBe(
      '退出码 0\nfirst\n',
    )
  })

  test('nor does any other program, whatever editor the terminal has', async () => {
    const home = mkdtempSync(join(tmpdir(), 'home-'))
    // The profile is read after the command's environment is set up, so the expected true has to
    // be set later than that. As an editor, true ends at once and leaves the file as it is.
    writeFileSync(join(home, '.bash_profile'), 'export EDITOR=vi VISUAL=vi')
    vi.stubEnv('HOME', home)
    onTestFinished(() => {
      vi.unstubAllEnvs()
      rmSync(home, { recursive: true })
    })
    expect((await new CommandTurn().run('echo $EDITOR $VISUAL')).text).toBe('退出码 0\ntrue true\n')
  })

  test('a command that takes too long goes on in the background and tells of its end, in the log without its words', async () => {
    const turn = new CommandTurn()
    const logs = mkdtempSync(join(tmpdir(), 'log-'))
    onTestFinished(() => rmSync(logs, { recursive: true }))
    openMainLog(logs)
    // 0.6 s end before the sleep does, so the first answer holds "one" and not yet "two".
    const { ok, text, meta } = await turn.run('echo one; sleep 1; echo two; exit 2', { timeoutSec: 0.6 })
    expect([ok, text]).toEqual([true, expect.stringMatching(/^Still running after 0.6 s.*task b\w{8}\..*\none\n$/s)])
    expect(meta.bg).toMatchObject({ running: true, why: 'timeout' })
    const [task] = turn.tasks
    if (!task) throw new Error('not listed')
    // Only "two" is new here: the hand-over to the background counted "one" as read.
    expect(await readTaskOutput(task, { ...justLook, block: true, timeoutMs: 9000 })).toMatch(
      /ended with exit code 2\.\nNew output since you last looked:\ntwo\n$/,
    )
    expect(await readTaskOutput(task, justLook)).toMatch(/No new output\. Its last lines:\none\ntwo\n$/)
    // Code 2 makes it failed, not stopped, as nobody killed it.
    expect(turn.notes).toMatchObject([{ kind: 'failed', code: 2, text: expect.stringMatching(/exited with code 2/) }])
    expect(turn.cards.at(-1)).toMatchObject({ exitCode: 2, output: 'one\ntwo\n', bg: { running: false } })
    const logged = readFileSync(join(logs, 'main.log'), 'utf8')
    expect([logged.includes(task.id), logged.includes('echo')]).toEqual([true, false])
  })

  test('all of a long output can be read in pieces, of a short command as of one in the background', async () => {
    const turn = new CommandTurn()
    // The numbers with their line ends are 168,894 characters. That is far more than an answer or
    // a note shows, and takes five pieces of up to 40,000.
    const whole = Array.from({ length: 30_000 }, (_, i) => `${i + 1}\n`).join('')
    for (const background of [false, true]) {
      const { text } = await turn.run('seq 30000', { background })
      // The short command's task is still listed, because its answer left out a part of the
      // output.
      const task = turn.tasks.at(-1)
      if (!task) throw new Error('not kept')
      await task.ended
      // The note is there as soon as task.ended is: the background task attached its report to
      // that promise before this test did.
      const told = background ? turn.notes[0]?.text : text
      expect(told).toContain(`task_output ${task.id} with offset=`)
      let [read, offset] = ['', 0]
      while (offset < whole.length) {
        const piece = await readTaskOutput(task, { ...justLook, offset })
        // Takes off the heading, then splits off the closing remark, whose offset is where the
        // next piece begins. The last piece has no such remark, which ends the loop.
        const [lines = '', next] = piece.replace(/^.*\nIts output from .*:\n/, '').split(/\n\n\[… .* with offset=/)
        read += lines
        offset = next ? Number.parseInt(next, 10) : whole.length
      }
      // Compared as a boolean, so that a failure doesn't print both long texts.
      expect(read === whole).toBe(true)
    }
  })

  test('the user can send it away, and who stops it decides who is told', async () => {
    const turn = new CommandTurn()
    const running = turn.run('sleep 100')
    // There is a detach only while the turn waits for the command.
    await until(() => turn.tasks[0]?.detach)
    turn.tasks[0]?.detach?.()
    expect((await running).text).toMatch(/^The user sent it to the background/)
    await turn.run('sleep 100', { background: true })
    const [first, second] = turn.tasks
    // Has to be set before the stop, since the report reads it once the process has ended.
    Object.assign(first ?? {}, { stoppedBy: 'user' })
    Object.assign(second ?? {}, { stoppedBy: 'model' })
    first?.stop()
    second?.stop()
    await Promise.all([first?.ended, second?.ended])
    await until(() => turn.notes.length)
    // Exactly one note: the model needs no word of what it stopped itself.
    expect(turn.notes).toMatchObject([{ kind: 'stopped', text: expect.stringContaining('was stopped by the user') }])
  })

  test('one that ends with an exit code was not stopped, also when it has ended something itself', async () => {
    const turn = new CommandTurn()
    await turn.run('sleep 100; exit 0', { background: true, cwd: tmpdir() })
    // The shell passes on the code of the sleep it killed: 128 + 15 for SIGTERM is 143. A code,
    // however high, means that the shell itself ended normally.
    const { text } = await turn.run('sleep 100 & kill $!; wait $!', { background: true })
    expect(text).toContain(`\n${turn.tasks[0]?.id}: sleep 100; exit 0 (in ${tmpdir()})`)
    await until(() => turn.notes.length)
    expect(turn.notes).toMatchObject([{ kind: 'failed', code: 143, text: expect.stringContaining('exited with code') }])
    turn.tasks[0]?.stop()
  })

  test('with the turn everything ends that a command in the foreground has started', async () => {
    const turn = new CommandTurn()
    // The dollar signs are escaped so that the inner bash fills in its own pid, not the outer
    // shell its own. A kill of the first group alone would miss it.
    const running = turn.run('timeout 100 bash -c "echo pid \\$\\$; sleep 100; true"') // makes a group of its own
    await until(() => turn.live)
    const child = pidIn(turn.live)
    expect(isRunning(child)).toBe(true)
    turn.stop.abort()
    expect(await running).toMatchObject({ ok: false, text: expect.stringMatching(/^被终止/) })
    await until(() => !isRunning(child))
    // The signal is aborted already, so the call rejects before any process starts.
    await expect(turn.run('sleep 100')).rejects.toThrow('aborted')
  })

  test('a server that a command leaves behind serves the next ones and ends with the program', async () => {
    // The sleep holds none of the command's output open, so the command ends as usual and no
    // background task is made.
    const { text } = await new CommandTurn().run('sleep 100 >/dev/null 2>&1 & echo pid $!')
    const child = pidIn(text)
    expect(isRunning(child)).toBe(true)
    await endAllSessions()
    await until(() => !isRunning(child))
  })

  test('a server that still writes where its command did is not waited for', async () => {
    const turn = new CommandTurn()
    // Here the sleep keeps the output open after the shell has ended with 3. That code still makes
    // the result not ok, though something runs on.
    const { ok, text } = await turn.run('sleep 100 & echo pid $!; exit 3')
    expect([ok, text]).toEqual([false, expect.stringMatching(/^The command has ended with exit code 3, /)])
    expect(isRunning(pidIn(text))).toBe(true)
    turn.tasks[0]?.stop()
    await until(() => !isRunning(pidIn(text)))
  })

  test('a command that prints for ever takes neither memory nor time', async () => {
    const turn = new CommandTurn()
    await turn.run('yes', { background: true })
    const [task] = turn.tasks
    if (!task) throw new Error('not listed')
    // Measuring starts when much output is there already, so that the growth counted below is not
    // that of the first fill.
    await until(() => task.written() > 3_000_000)
    const { heapUsed } = process.memoryUsage()
    const { user } = process.cpuUsage()
    await new Promise(resolve => setTimeout(resolve, 1000))
    // In microseconds: at most half a second of work in the second waited.
    expect(process.cpuUsage().user - user).toBeLessThan(500_000)
    expect(process.memoryUsage().heapUsed - heapUsed).toBeLessThan(50_000_000)
    task.stop()
    await task.ended
    expect(await readTaskOutput(task, justLook)).toMatch(/stopped\..*（省略 \d+ 字）….*\ny\ny\n.*y\n$/s)
  })
})

test.runIf(process.platform === 'win32')(
  'on Windows, commands find neither the programs of our own packages nor the modules of another PowerShell',
  async () => {
    const path = process.env.PATH ?? ''
    // The folder of packages stands first and has to go; what comes after it has to stay in its
    // order.
    vi.stubEnv('PATH', `C:\\tavrin\\node_modules\\.bin;${path};C:\\tools`)
    onTestFinished(() => void vi.unstubAllEnvs())
    const { text } = await new CommandTurn().run('echo %PATH%', { cwd: tmpdir() }) // see tests/windows/powershell.c
    expect(text).toContain(`${path};C:\\tools`)
    expect(text).not.toContain('node_modules')
  },
)
