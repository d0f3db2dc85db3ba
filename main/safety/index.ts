/**
 * The guard: whether a command line may run without a question to the user, and where it writes.
 *
 * Nothing runs for that. The line is followed as its shell would go, through all folders in which it may stand by then,
 * to all files that a word may mean. What only comes out when it runs may be anything. A line asks when it runs a
 * program that has no row here, or tells one to delete, publish or send; when it leads out of the open folders, or to
 * keys; when it writes what other programs run by themselves; and whenever it can't be read for sure.
 *
 * Take `cd src && cat *.txt > all.md && rm old.txt`:
 * 1. `read-line.ts` has the shell's grammar. With `bash.ts` or `powershell.ts` it makes the text into steps
 *    (`script.ts`): three commands, of which each runs only if the one before it has succeeded.
 * 2. `judge.ts` follows the steps and works out their words. `line.ts` keeps what is known on the way, and has the
 *    rules for paths: after `cd` the shell stands in `src`; `all.md` lies inside and may be written.
 * 3. `runner.ts` judges each program by its row in `programs.ts` and what it gets. `cat` only shows files, and none of
 *    these may hold keys. `rm` has no row: the line asks. The rest is followed all the same, for what it writes.
 * 4. `judge-command.ts` gives the verdict: not safe, it asks for `rm old.txt`, and `all.md` and `old.txt` will change.
 *
 * Scripts of the project are known to the user: in them only what is seen to be lost counts (`losses.ts`). Those that
 * the chat has written are read as well (`own-code.ts`).
 */
export { engines } from './engines'
export { holdsKeys, keyStart } from './holds-keys'
export { getReadyForCommands, judgeCommand, type Verdict } from './judge-command'
export type { Written } from './line'
export { ownCodeOf } from './own-code'
export { mayHoldSecrets } from './paths'
export { partsOfChain } from './powershell'
export { isOwnRepository, programsOf } from './repository'
export { isRunByOthers, placesOfCopy, steersLaterChats } from './run-by-others'
export { runGit } from './run-git'
