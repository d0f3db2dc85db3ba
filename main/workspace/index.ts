export { type Approver, approveAction } from './approve-action'
export { approverOf, type SlidesHelp } from './call-context'
export { pieceOf } from './commands/command-output'
export { readTaskOutput, type ShellTask, type Stopper, type TaskRegistry } from './commands/shell-task'
export { newTaskId } from './commands/task-id'
export { NeedsLeave, type Reader, readForModel } from './disk/guarded-file'
export { lineDiff } from './files/edit/line-diff'
export { abandonWorktree } from './git/abandon-worktree'
export {
  createWorktree,
  enterWorktree,
  settleWorktree,
  worktreeNote,
  worktreePath,
} from './git/worktrees'
export { FilesOfChats } from './own-files'
export { setup } from './setup'
export { monitorTools, workspaceTools } from './tools'
export { backupFile, backupsIn } from './undo/backups'
