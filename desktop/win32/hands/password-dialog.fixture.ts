/*
 * Shows Windows' own password dialog from a thread that answers calls, so that a test can work the
 * dialog meanwhile.
 */
import { library } from '../calls/library'
import { answer } from '../threads/answering'

const CredUIPromptForCredentialsW = library('credui.dll')<(...values: unknown[]) => number>(
  'uint32 CredUIPromptForCredentialsW(void *look, str16 target, void *context, uint32 error, _Inout_ uint8 *user, uint32 userSize, _Inout_ uint8 *password, uint32 passwordSize, _Inout_ int32 *save, uint32 flags)',
)
const [alwaysAsk, keepNothing] = [0x80, 0x2]

const jobs = {
  /** Windows' own question for a password. */
  askPassword(target: string): number {
    // 512 bytes hold 256 UTF-16 characters, and the sizes passed below count characters, not
    // bytes.
    const [user, password] = [Buffer.alloc(512), Buffer.alloc(512)]
    const flags = alwaysAsk | keepNothing | 0x40000
    return CredUIPromptForCredentialsW(null, target, null, 0, user, 256, password, 256, [0], flags)
  },
}
export type PasswordJobs = typeof jobs

answer(jobs)
