/*
 * Gives a test a real folder on disk and runs file tools in it through runFileTool. The context
 * answers the tools' callbacks itself and keeps what was asked and trashed, so a test can check
 * both afterwards. It has to be constructed while a test runs, because its removal is registered
 * with onTestFinished.
 */
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { ApprovalRequest, ToolResult } from '../../shared/tools/tool'
import type { FileChangeMeta } from '../../shared/workspace'
import type { FileToolContext } from './file-tool'
import { runFileTool } from './files/run-file-tool'

/** An open folder with files in it, and a user who says yes. */
export class Workspace {
  /**
   * The temp directory can itself be a symlink, as on macOS, so it is resolved before other paths
   * are built on it.
   */
  readonly base = realpathSync(mkdtempSync(join(tmpdir(), 'workspace-')))
  readonly root = join(this.base, 'project')
  readonly trashed: string[] = []
  readonly asked: ApprovalRequest[] = []
  /** What the user says, and does meanwhile. */
  answer: () => boolean = () => true
  readonly context: FileToolContext = {
    roots: [this.root],
    free: [],
    commands: false,
    mode: 'ask',
    signal: new AbortController().signal,
    backupDir: join(this.base, 'backups'),
    // The question is recorded before `answer` runs, so `answer` can already look at it or change
    // files.
    approve: async question => {
      this.asked.push(question)
      return this.answer()
    },
    fileOfChat: async () => null,
    extract: async path => `text of ${basename(path)}`,
    trash: async path => {
      this.trashed.push(path)
      mkdirSync(join(this.base, 'trash'), { recursive: true })
      // Numbered names keep two trashed files with the same basename apart: the first becomes
      // trash/1, the second trash/2.
      renameSync(path, join(this.base, 'trash', `${this.trashed.length}`))
    },
  }

  constructor(files: Record<string, string | Uint8Array> = {}) {
    mkdirSync(this.root)
    for (const [name, content] of Object.entries(files)) this.write(name, content)
    onTestFinished(() => rmSync(this.base, { recursive: true, force: true }))
  }

  path(name: string): string {
    return join(this.root, name)
  }

  write(name: string, content: string | Uint8Array): void {
    mkdirSync(dirname(this.path(name)), { recursive: true })
    writeFileSync(this.path(name), content)
  }

  read(name: string): string {
    return readFileSync(this.path(name), 'utf8')
  }

  async run(tool: string, args: Record<string, unknown>): Promise<ToolResult & { meta: FileChangeMeta }> {
    return (await runFileTool(tool, args, this.context)) as ToolResult & { meta: FileChangeMeta }
  }
}
